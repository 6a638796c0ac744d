#pragma once

#include <functional>

#include "host/Policy.h"
#include "tests/Random.h"
#include "tests/Setup.h"
#include "vorl/Contents.h"

namespace Host {

/// What one of two switches has to hold in one place once nothing moves any more, as it follows from how both
/// are set up.
struct Expected {
  using Trim = std::function<void(Vorl::Contents& found, Setup const& mine, Setup const& peers)>;

  Source place;
  Vorl::Contents (*contents)(Setup const& mine, Setup const& peers);
  /// Takes away from what is found there what only history decides.
  Trim trim = {};
  /// Whether other agents write there too: what they wrote stays when the agent ends.
  bool isShared = false;
};

/// Of a collection: "intf[Ethernet3]".
Vorl::String8 entryOf(char const* member, Vorl::String8 const& key);

/// For `trim`: members and parts of values, by name.
Expected::Trim without(std::vector<Vorl::String8> const& names);

/// What happens around the machines of a subsystem while two switches live through a story, and what must
/// come of it: its share in the random pair.
struct Scene {
  /// How both switches are set up in the beginning.
  void (*begin)(Setup& setup, int side) = nullptr;
  /// Has the state database say what the setup does, as the switch's other agents would. Called after every
  /// change, and for a new switch.
  void (*apply)(Setup const& setup, Switch& on) = nullptr;
  /// What an operator, a neighbour or a cable may do, each a single step.
  std::vector<void (*)(Setup& setup, Random& random)> changes = {};
  /// Each takes something off the switch. The setup is applied again in the same turn, so it is made anew.
  std::vector<void (*)(Switch& on, Random& random)> removals = {};
  /// Ends what nobody leaves as it is, before the switches are compared.
  void (*correct)(Setup& mine, Setup const& peers, Random& random) = nullptr;

  /// Makes another agent of the switch that works by itself: it is called once a turn while the switch lives.
  using Agent = std::function<void(Setup const& mine, Setup const& peers)>;
  Agent (*agent)(Switch& on) = nullptr;

  /// How long it takes after the last change until nothing moves any more.
  Vorl::Seconds quiet = 1.0;
  /// Changes on both switches that every comparison needs, one after the other, each once all is quiet.
  std::vector<void (*)(Setup& setup)> rounds = {};
  std::vector<Expected> expected = {};
};

}  // namespace Host
