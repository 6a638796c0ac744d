#pragma once

#include <vector>

#include "vorl/Ptr.h"
#include "vorl/String8.h"

namespace Obrit {

class EthDevPam;

/// Stands for a network device of the kernel, which is there as long as this.
class EthDevice {
 public:
  explicit EthDevice(Vorl::String8 name);
  EthDevice(EthDevice const&) = delete;
  ~EthDevice();

  /// Null when there is none of that name.
  static EthDevice* find(Vorl::String8 const& name);

  /// A packet comes in, for whoever has access.
  void receive(Vorl::String8 const& packet);
  /// What went out, oldest first.
  std::vector<Vorl::String8> const& sent() const { return sent_; }

 private:
  friend EthDevPam;

  Vorl::String8 name_;
  std::vector<Vorl::Weak<EthDevPam>> accesses_;
  std::vector<Vorl::String8> sent_;
};

}  // namespace Obrit
