// A switch in a process of its own. It takes commands from the standard input, a line each, and ends the
// answer to each with a line of one dot, or of a question mark when it says what is wrong.
//
//   mlag-host ADDRESS         waits for the peer's call, and says first at which port
//   mlag-host ADDRESS PORT    calls the peer there

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <iostream>
#include <stdexcept>

#include "host/Console.h"
#include "host/PeerSocket.h"
#include "host/SpanningTree.h"
#include "models/Stp.model.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Log.h"
#include "vorl/Now.h"
#include "vorl/TemporaryDirectory.h"

namespace {

using Vorl::Seconds;
using Vorl::String8;

constexpr Seconds patience = 10.0;

class Process {
 public:
  Process(String8 const& address, U16 port)
      : switch_(Vorl::fromPlainText<Obrit::EthAddr>(address)),
        peer_(port),
        spanningTree_(switch_),
        console_(switch_, std::cout, [this](bool isWanted) { peerIs(isWanted); }) {
    switch_.local<Stp::Config>()->stableFileNameIs(files_.file("stable"));
    if (!port) std::cout << peer_.port() << std::endl;
  }

  /// Until the input ends.
  void run() {
    while (isOpen_ || !isAnswered()) {
      read();
      Vorl::activityManager().run();
      connect();
      switch_.run();
      runSpanningTree();
      Host::keepHosts(switch_, console_.hosts());
      answer();
    }
  }

 private:
  void peerIs(bool isWanted) {
    isPeerWanted_ = isWanted;
    if (!isWanted) switch_.stream().connectionDel();
  }

  /// What keeps the stable file from being made or removed is said once.
  void runSpanningTree() {
    String8 failure;
    try {
      spanningTree_.run({});
    } catch (Vorl::ErrnoException const& exception) {
      failure = exception.what();
    }
    if (failure != failure_ && !failure.empty()) std::cerr << "stable file: " << failure << std::endl;
    failure_ = failure;
  }

  bool isAnswered() const { return input_.find('\n') == String8::npos; }

  /// Waits until there is something to do, but no longer than the peer may be kept waiting for a connection.
  void read() {
    auto const idle = std::clamp(Vorl::activityManager().timeNext() - Vorl::now(), 0.0, 0.05);
    bool const isConnected = switch_.stream().isConnected();
    short const events = switch_.stream().wantsToWrite() ? POLLIN | POLLOUT : POLLIN;
    pollfd ready[] = {{isOpen_ ? STDIN_FILENO : -1, POLLIN, 0}, {isConnected ? socket_ : -1, events, 0}};
    poll(ready, 2, int(idle * 1000));
    if (!ready[0].revents) return;
    char buffer[1024];
    auto const size = ::read(STDIN_FILENO, buffer, sizeof buffer);
    if (size > 0) input_.append(buffer, size);
    isOpen_ = size > 0;
  }

  void connect() {
    auto const& stream = switch_.stream();
    // Whoever calls and says nothing gives way to the next.
    bool const isTaken = peer_.isListening() ? stream.isMounted() : stream.isConnected();
    if (!isPeerWanted_ || isTaken) return;
    auto connection = peer_.connection();
    if (!connection) return;
    socket_ = connection->socketId();
    switch_.connectionIs(std::move(connection));
  }

  void answer() {
    while (!isAnswered()) {
      auto const line = input_.substr(0, input_.find('\n'));
      char const* end = ".";
      try {
        if (!console_.run(line)) {
          if (Vorl::now() < answered_ + patience) return;
          throw std::runtime_error("waited in vain");
        }
      } catch (std::exception const& exception) {
        std::cout << exception.what() << "\n";
        end = "?";
      }
      input_.erase(0, line.size() + 1);
      answered_ = Vorl::now();
      std::cout << end << std::endl;
    }
    answered_ = Vorl::now();
  }

  Host::Switch switch_;
  Host::PeerSocket peer_;
  Vorl::TemporaryDirectory const files_;
  Host::SpanningTree spanningTree_;
  Host::Console console_;
  String8 failure_;
  bool isPeerWanted_ = true;
  int socket_ = -1;
  String8 input_;
  bool isOpen_ = true;
  Seconds answered_ = Vorl::now();  ///< when nothing was left to do
};

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) {
    std::cerr << "usage: mlag-host ADDRESS [PORT]\n";
    return 1;
  }
  try {
    Vorl::LogHandle::targetIs([](String8 const& name, int, String8 const& text) {
      std::cout << name << ": " << Vorl::printable(text) << "\n";
    });
    Host::Switch::loadAgent();
    Process(arguments[1], count > 2 ? Vorl::fromPlainText<U16>(arguments[2]) : 0).run();
  } catch (std::exception const& exception) {
    std::cerr << exception.what() << "\n";
    return 1;
  }
  return 0;
}
