#pragma once

#include "vorl/String8.h"
#include "vorl/Types.h"

namespace Vorl::NboAttrLog {

/// Carries bytes to the peer and back, in order, and never waits for either.
class Connection {
 public:
  virtual ~Connection() = default;

  /// Takes as many bytes as there is room for and returns their number.
  virtual std::size_t send(std::string_view bytes) = 0;
  /// Fills a buffer with what has arrived and returns its size.
  virtual std::size_t receive(char* buffer, std::size_t size) = 0;
  /// Once lost, a connection stays so.
  virtual bool isLost() const = 0;

  /// Tells this connection from others.
  virtual Name name() const = 0;
  /// For the host's loop to wait on; 0 or more.
  virtual S32 socketId() const = 0;
};

}  // namespace Vorl::NboAttrLog
