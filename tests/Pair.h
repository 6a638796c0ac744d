#pragma once

#include <memory>

#include "tests/Setup.h"
#include "vorl/ManualTime.h"
#include "vorl/attrlog/MemoryLink.h"

namespace Host {

/// Two switches on one settable clock, with a link between them that carries the real stream.
class Pair {
 public:
  Pair();
  ~Pair();

  Switch& operator[](int side) { return *sides_[side]; }
  /// A new switch in the place of one that fails: nothing is left of that.
  void replace(int side, Setup const& setup);

  /// A new connection, which takes the place of an earlier one.
  void join();
  void cut();
  Vorl::NboAttrLog::MemoryLink& link() { return link_; }

  /// Lets both switches work for that long.
  void run(Vorl::Seconds duration = 1.0);

 private:
  Vorl::ManualTime time_;
  std::unique_ptr<Switch> sides_[2];
  Vorl::NboAttrLog::MemoryLink link_;
};

}  // namespace Host
