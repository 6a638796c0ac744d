/*
 * Opens TCP connections over the loopback without waiting for them. Without a port the constructor
 * starts to listen, and `connection` accepts a caller; with one, `connection` calls that port. A
 * peer that isn't there yet gives an empty result, so callers try again later, whereas a failure
 * to set up a socket throws.
 */
#include "host/PeerSocket.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <system_error>

#include "vorl/attrlog/SocketConnection.h"

namespace Host {

namespace {

/// Processes that are started meanwhile must not hold it open.
constexpr int options = SOCK_NONBLOCK | SOCK_CLOEXEC;

sockaddr_in loopback(U16 port) {
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  return address;
}

int needed(int result) {
  if (result < 0) throw std::system_error(errno, std::generic_category(), "socket");
  return result;
}

}  // namespace

PeerSocket::PeerSocket(U16 port) : port_(port) {
  if (port) return;
  listener_ = needed(socket(AF_INET, SOCK_STREAM | options, 0));
  // Port 0 lets the system choose a free one; `getsockname` below tells which.
  sockaddr_in address = loopback(0);
  socklen_t size = sizeof address;
  needed(bind(listener_, reinterpret_cast<sockaddr*>(&address), size));
  needed(listen(listener_, SOMAXCONN));
  needed(getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size));
  port_ = ntohs(address.sin_port);
}

PeerSocket::~PeerSocket() {
  if (isListening()) close(listener_);
}

std::unique_ptr<Vorl::NboAttrLog::Connection> PeerSocket::connection() const {
  // The options are passed again because on Linux an accepted socket doesn't inherit them from the
  // listener.
  int const connected = isListening() ? accept4(listener_, nullptr, nullptr, options) : call();
  if (connected < 0) return {};
  return std::make_unique<Vorl::NboAttrLog::SocketConnection>(connected, "tcp:" + std::to_string(port_));
}

int PeerSocket::call() const {
  int const calling = needed(socket(AF_INET, SOCK_STREAM | options, 0));
  auto const address = loopback(port_);
  bool const isReached = connect(calling, reinterpret_cast<sockaddr const*>(&address), sizeof address) == 0;
  // A call that is still under way counts as a connection, since a non-blocking `connect` needn't
  // finish at once.
  if (isReached || errno == EINPROGRESS) return calling;
  close(calling);
  return -1;
}

}  // namespace Host
