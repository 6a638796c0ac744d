#pragma once

#include <memory>

#include "tests/Scene.h"
#include "vorl/ManualTime.h"
#include "vorl/attrlog/MemoryLink.h"

namespace Host {

/// Two switches on one settable clock, with a link between them that carries the real stream.
class Pair {
 public:
  Pair();
  ~Pair();

  /// Whatever is done next happens on that switch.
  Switch& operator[](int side);
  /// Writes a line of a trace or a log, with the switch that speaks.
  static void tell(Vorl::String8 const& name, int level, Vorl::String8 const& text);

  /// What is changed here is there once it is applied.
  Setup& setup(int side) { return sides_[side].setup; }
  void apply(int side);
  /// A new switch in the place of one that fails: nothing is left of that.
  void replace(int side);

  /// A new connection, which takes the place of an earlier one.
  void join();
  void cut();
  Vorl::NboAttrLog::MemoryLink& link() { return link_; }

  Vorl::Seconds now() const { return time_.now(); }
  /// Lets both switches work for that long.
  void run(Vorl::Seconds duration = 1.0);

 private:
  /// Each is a process of its own.
  struct Side {
    Setup setup;
    Vorl::Ptr<Vorl::ActivityConfig> activities;
    std::unique_ptr<Switch> on;
    std::vector<Scene::Agent> agents;
  };

  void enter(int side);
  void remove(int side);
  void takeTurn(int side);

  Vorl::ManualTime time_;
  Side sides_[2];
  Vorl::NboAttrLog::MemoryLink link_;
};

}  // namespace Host
