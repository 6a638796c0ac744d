#pragma once

#include "vorl/attrlog/Connection.h"

namespace Vorl::NboAttrLog {

/// Over a stream socket that is connected, or about to be. It never blocks and starts no thread: the host's
/// loop waits until the socket can be read, or written while the stream wants that.
class SocketConnection : public Connection {
 public:
  /// Closes the socket in the end. The name tells the peer: "tcp:10.0.0.2:4432".
  SocketConnection(int socket, Name const& name);
  ~SocketConnection() override;

  std::size_t send(std::string_view bytes) override;
  std::size_t receive(char* buffer, std::size_t size) override;
  bool isLost() const override { return isLost_; }
  Name name() const override { return name_; }
  S32 socketId() const override { return socket_; }

 private:
  /// How many bytes a call moved: none when it would have had to wait.
  std::size_t moved(long result);

  int const socket_;
  Name const name_;
  bool isLost_ = false;
};

}  // namespace Vorl::NboAttrLog
