// Two switches as they run: each is a process of its own that may be killed at any moment, and what joins
// them stalls, breaks, and alters what it carries. Beside them run two others that get the same commands and
// are spared all that. In the end each tells what its counterpart tells, and holds what that holds.
//
//   PROCESS_SECONDS=120 pair_test --gtest_filter=*Process*     tries as many seeds as fit into that time
//   PROCESS_SEED=7 pair_test --gtest_filter=*Process*          repeats one

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <map>
#include <optional>
#include <regex>
#include <set>
#include <span>
#include <thread>

#include "host/PeerSocket.h"
#include "tests/Random.h"
#include "tests/Same.h"
#include "tests/Seeds.h"
#include "vorl/Now.h"
#include "vorl/TemporaryDirectory.h"

namespace Host {

namespace {

using Vorl::Seconds;
using Vorl::String8;

void pause() { std::this_thread::sleep_for(std::chrono::milliseconds(2)); }

/// A switch, with its operator at the console.
class Process {
 public:
  /// Waits for the call of its peer.
  explicit Process(String8 const& address) : Process(address, 0) { port_ = std::stoi(line()); }
  /// Calls its peer at a port.
  Process(String8 const& address, U16 peer) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends)) throw std::runtime_error("no console");
    console_ = ends[0];
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, ends[1], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
    std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("mlag-host");
    std::string words[] = {program, address, std::to_string(peer)};
    char* const arguments[] = {words[0].data(), words[1].data(), words[2].data(), nullptr};
    int const error = posix_spawn(&id_, program.c_str(), &files, nullptr, arguments, environ);
    posix_spawn_file_actions_destroy(&files);
    close(ends[1]);
    if (error) throw std::runtime_error("no process");
    timeval const patience = {60, 0};
    setsockopt(console_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
  }
  Process(Process const&) = delete;
  ~Process() {
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
    close(console_);
  }

  U16 port() const { return port_; }

  /// The lines of the answer.
  std::vector<String8> tell(String8 const& command) {
    send(console_, (command + "\n").c_str(), command.size() + 1, MSG_NOSIGNAL);
    std::vector<String8> lines;
    for (;;) {
      auto const next = line();
      if (next == ".") return lines;
      if (next == "?") throw std::runtime_error(command + " is refused");
      lines.push_back(next);
    }
  }

  void stop() { kill(id_, SIGSTOP); }
  void goOn() { kill(id_, SIGCONT); }
  /// Whether it ends as it should when its operator leaves.
  bool end() {
    shutdown(console_, SHUT_WR);
    int status = -1;
    waitpid(id_, &status, 0);
    return status == 0;
  }

 private:
  String8 line() {
    auto end = read_.find('\n');
    for (char buffer[4096]; end == String8::npos; end = read_.find('\n')) {
      auto const size = recv(console_, buffer, sizeof buffer, 0);
      if (size < 0 && errno == EINTR) continue;  // this process was stopped for a while
      if (size <= 0) throw std::runtime_error(size ? "a switch doesn't answer" : "a switch has died");
      read_.append(buffer, size);
    }
    String8 const line = read_.substr(0, end);
    read_.erase(0, end + 1);
    return line;
  }

  pid_t id_ = 0;
  int console_;
  U16 port_ = 0;
  String8 read_;
};

/// Joins two switches, as badly as a story wants it.
class Cable {
 public:
  /// What becomes of the bytes that one side sends.
  enum Way { carried, held, altered };

  explicit Cable(U32 seed) : random_(seed) {}

  /// Where the right switch calls, and where the left one waits.
  U16 port() const { return right_.port(); }
  void leftIs(U16 port) { left_.emplace(port); }

  void wayIs(int side, Way way) { ways_[side] = way; }
  void cut() {
    for (int const side : {0, 1}) ends_[side].reset(), waiting_[side].clear();
  }

  void run(Seconds duration) {
    for (auto const end = Vorl::now() + duration; Vorl::now() < end; pause()) {
      if (!ends_[1]) join();
      for (int const side : {0, 1}) carry(side);
      if (std::ranges::any_of(ends_, [](auto const& end) { return !end || end->isLost(); })) cut();
    }
  }

 private:
  void join() {
    ends_[1] = right_.connection();
    if (ends_[1]) ends_[0] = left_->connection();
  }

  void carry(int from) {
    if (!ends_[0] || !ends_[1] || ways_[from] == held) return;
    auto& waiting = waiting_[from];
    char buffer[4096];
    while (waiting.size() < 64 * 1024) {
      auto const size = ends_[from]->receive(buffer, sizeof buffer);
      if (!size) break;
      if (ways_[from] == altered) alter({buffer, size});
      waiting.append(buffer, size);
    }
    waiting.erase(0, ends_[1 - from]->send(waiting));
  }

  /// Some bytes become others: now and then the frames themselves are lost, mostly what they say.
  void alter(std::span<char> bytes) {
    for (U32 count = 1 + random_.below(8); count; --count)
      bytes[random_.below(bytes.size())] = random_.below(256);
  }

  Random random_;  ///< of its own: how much it carries when is up to the processes
  PeerSocket const right_;
  std::optional<PeerSocket> left_;
  std::unique_ptr<Vorl::NboAttrLog::Connection> ends_[2];
  std::string waiting_[2];
  Way ways_[2] = {carried, carried};
};

using Lines = std::set<String8>;

/// What a switch tells its peer ("own"), and what it has of that ("peer"), but for what only history decides.
Lines trees(Process& on) {
  static std::regex const tree("(own|peer) .*"), time("(lastMoveTime|moves): [0-9.]+"),
      history(".*(monotonicStart|memberTime|counterUpdateTime|stable|stableCounter|stableCounterSynced) .*");
  Lines lines;
  for (auto const& line : on.tell("trees")) {
    if (!std::regex_match(line, tree) || std::regex_match(line, history)) continue;
    lines.insert(std::regex_replace(line, time, "$1"));
  }
  return lines;
}

/// What it tells of itself alone. Which port-channels are shared is up to both, and one computes the spanning
/// trees of both.
Lines own(Process& on) {
  static std::regex const both("peer .*|own MlagP2p::(Lag|Stp)::.*");
  auto lines = trees(on);
  std::erase_if(lines, [](auto const& line) { return std::regex_match(line, both); });
  return lines;
}

constexpr char const* addresses[] = {"02:00:00:00:00:01", "02:00:00:00:00:02"};
std::vector<String8> const commands[] = {
    {"port-channel Port-Channel1 10 Ethernet1 Ethernet2", "port-channel Port-Channel2 20 Ethernet3",
     "bridge Ethernet8", "host 02:00:00:00:aa:01 Port-Channel1", "group 01:00:5e:01:01:01 Ethernet8"},
    {"port-channel Port-Channel7 10 Ethernet5", "port-channel Port-Channel2 30 Ethernet1 Ethernet3",
     "bridge Ethernet8", "host 02:00:00:00:aa:02 Ethernet8", "group 01:00:5e:01:01:01 Port-Channel7"}};

class Story {
 public:
  explicit Story(U32 seed) : random_(seed), cable_(seed) {
    spared_[0].emplace(addresses[0]);
    spared_[1].emplace(addresses[1], spared_[0]->port());
    for (int const side : {0, 1}) {
      start(side);
      configure(*spared_[side], side);
    }
    // Before that they would agree with switches that can't meet.
    spared_[0]->tell("await primary");
    spared_[1]->tell("await secondary");
  }

  void happen() {
    int const side = random_.below(2);
    std::function<void()> const events[] = {
        [&] { change(side); },
        [&] { change(side); },
        [&] { start(side); },
        [&] { start(0), start(1); },
        [&] { cable_.cut(); },
        [&] { cable_.wayIs(side, Cable::held); },
        [&] { cable_.wayIs(side, Cable::carried); },
        [&] { sleep(side); },
        [&] { alter(side); },
    };
    random_.oneOf(events)();
    cable_.run(0.1 * random_.below(4));
  }

  /// Both recover by themselves once nothing disturbs them any more.
  void settle() {
    carryAll();
    for (int const side : {0, 1}) compare(side, trees);
    for (auto* const processes : {sides_, spared_}) {
      for (int const side : {0, 1}) EXPECT_TRUE(processes[side]->end()) << addresses[side];
    }
  }

 private:
  void start(int side) {
    sides_[side].reset();
    if (side) {
      sides_[1].emplace(addresses[1], cable_.port());
    } else {
      sides_[0].emplace(addresses[0]);
      cable_.leftIs(sides_[0]->port());
    }
    configure(*sides_[side], side);
  }

  void configure(Process& on, int side) const {
    for (auto const& command : commands[side]) on.tell(command);
    for (auto const& [what, state] : changes_[side]) on.tell(what + " " + state);
  }

  void carryAll() {
    for (int const side : {0, 1}) cable_.wayIs(side, Cable::carried);
  }

  void change(int side) {
    String8 const links[] = {"link Ethernet1", "link Ethernet3", "link Ethernet8"}, states[] = {"up", "down"};
    auto const what = random_.oneOf(links);
    auto const& state = changes_[side][what] = random_.oneOf(states);
    for (auto* const on : {&*sides_[side], &*spared_[side]}) on->tell(what + " " + state);
  }

  void sleep(int side) {
    sides_[side]->stop();
    cable_.run(0.1 * random_.below(10));
    sides_[side]->goOn();
  }

  /// Whatever a switch hears from its peer, it says the same of itself.
  void alter(int side) {
    carryAll();
    compare(side, own);
    cable_.wayIs(1 - side, Cable::altered);
    if (random_.byChance()) cable_.cut();
    cable_.run(0.5);
    change(1 - side);
    cable_.run(0.2);
    compare(side, own);
    cable_.wayIs(1 - side, Cable::carried);
    cable_.cut();
  }

  /// Gives a switch time to say what the one says that was spared.
  void compare(int side, Lines (*lines)(Process&)) {
    Lines found, expected;
    for (auto const end = Vorl::now() + 30; Vorl::now() < end; cable_.run(0.1)) {
      found = lines(*sides_[side]);
      expected = lines(*spared_[side]);
      if (found == expected) return;
    }
    EXPECT_TRUE(isSame(found, expected)) << addresses[side];
  }

  Random random_;
  Cable cable_;
  std::optional<Process> sides_[2], spared_[2];
  std::map<String8, String8> changes_[2];
};

Seeds const seeds{.name = "PROCESS", .count = 6, .parts = 2};

}  // namespace

/// Where processes have their files: they can't remove them when they are killed.
struct ProcessFiles {
  ProcessFiles() { setenv("TMPDIR", files.file("").c_str(), 1); }
  ~ProcessFiles() { unsetenv("TMPDIR"); }

  Vorl::TemporaryDirectory const files;
};

struct ProcessTest : testing::TestWithParam<U32>, ProcessFiles {};

TEST_P(ProcessTest, theSwitchesRecover) {
  seeds.tell(GetParam(), [](U32 seed) {
    Story story(seed);
    for (int event = 0; event < 8 && !HasFailure(); ++event) story.happen();
    story.settle();
  });
}

TEST(Process, aSwitchGoesOnWithoutItsStableFile) {
  ProcessFiles const place;
  Process process("02:00:00:00:00:01");
  for (auto const& own : std::filesystem::directory_iterator(std::string(place.files.file(""))))
    std::filesystem::remove_all(own);
  for (int turn = 0; turn < 3; ++turn) process.tell("show");
  EXPECT_TRUE(process.end());
}

INSTANTIATE_TEST_SUITE_P(Processes, ProcessTest, testing::Range(0u, seeds.parts));

}  // namespace Host
