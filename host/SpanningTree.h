#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>

#include "host/Switch.h"

namespace Stp {
class Status;
namespace Input {
class Config;
}
}  // namespace Stp

namespace Host {

/// How spanning tree is configured: by an operator, by what the peer tells, or by both.
struct StpConfig {
  using Costs = std::map<Vorl::String8, U32>;  ///< by port
  struct Instance {
    U16 id = 0;
    Costs costs{};
    bool operator==(Instance const&) const = default;
  };
  struct Set {
    Costs costs{};
    std::map<Vorl::String8, Instance> instances{};
    bool operator==(Set const&) const = default;
  };
  std::map<Vorl::String8, bool> ports{};  ///< and whether they lead to bridges only
  std::map<Vorl::String8, Set> sets{};
  bool operator==(StpConfig const&) const = default;

  using Naming = std::function<Vorl::String8(Vorl::String8 const& port)>;
  /// Gives each port another name, or takes it out if that is empty.
  void rename(Naming const& nameOf);

  /// Adds what another one says of other ports.
  void add(StpConfig const& other);

  static StpConfig of(Vorl::Ptr<Stp::Input::Config> const& config);
  /// Has an entity hold this and no more.
  void applyTo(Vorl::Ptr<Stp::Input::Config> const& config) const;

  /// What the switch that leads makes of it, by a rule simple enough to foretell it: the cheapest port leads
  /// to the root, and others that lead to bridges are blocked. The names are those under which the status has
  /// the ports.
  void decide(Vorl::Ptr<Stp::Status> const& status, Naming const& nameOf) const;
};

/// For whose ports a switch computes.
enum class Lead { nobody, itself, both };
Lead leadOf(Switch& on);

/// Stands for the spanning-tree agent of a switch, which is a process of its own.
class SpanningTree {
 public:
  explicit SpanningTree(Switch& on);

  /// Does what there is to do since the last time, but leaves some ports disabled.
  void run(std::set<Vorl::String8> const& disabled);

 private:
  Switch& on_;
  std::optional<StpConfig> decided_;
};

}  // namespace Host
