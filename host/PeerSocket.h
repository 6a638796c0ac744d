#pragma once

#include <memory>

#include "vorl/attrlog/Connection.h"

namespace Host {

/// Joins two processes over the loopback: one waits for the call of the other.
class PeerSocket {
 public:
  /// Calls a port, or without one waits for calls at a port of its own.
  explicit PeerSocket(U16 port = 0);
  ~PeerSocket();

  U16 port() const { return port_; }
  bool isListening() const { return listener_ >= 0; }
  /// A new connection, if there is one by now. It may still have to reach the peer.
  std::unique_ptr<Vorl::NboAttrLog::Connection> connection() const;

 private:
  int call() const;

  int listener_ = -1;
  U16 port_;
};

}  // namespace Host
