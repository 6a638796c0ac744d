/*
 * Moves bytes over a stream socket without waiting and turns the outcome of each system call into
 * a byte count and one lasting flag for a lost connection. Both directions end in moved, which
 * reads errno and so has to follow the call directly.
 */
#include "vorl/attrlog/SocketConnection.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

namespace Vorl::NboAttrLog {

SocketConnection::SocketConnection(int socket, Name const& name) : socket_(socket), name_(name) {
  // Each turn is sent at once; sockets that know no delay refuse the option.
  int const isUndelayed = 1;
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &isUndelayed, sizeof isUndelayed);
}

SocketConnection::~SocketConnection() { close(socket_); }

std::size_t SocketConnection::send(std::string_view bytes) {
  if (bytes.empty() || isLost_) return 0;
  return moved(::send(socket_, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL));
}

std::size_t SocketConnection::receive(char* buffer, std::size_t size) {
  if (isLost_) return 0;
  auto const received = recv(socket_, buffer, size, MSG_DONTWAIT);
  // Zero bytes from a stream socket mean that the peer closed its side; moved alone would take it
  // for a harmless result.
  if (received == 0) isLost_ = true;
  return moved(received);
}

std::size_t SocketConnection::moved(long result) {
  if (result >= 0) return result;
  isLost_ = errno != EAGAIN && errno != EWOULDBLOCK && errno != EINTR;
  return 0;
}

}  // namespace Vorl::NboAttrLog
