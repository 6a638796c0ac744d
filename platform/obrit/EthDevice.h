#pragma once

#include <vector>

#include "vorl/ActivityConfig.h"
#include "vorl/String8.h"

namespace Obrit {

class EthDevPam;

/// Stands for a network device of the kernel, which is there as long as this. It belongs to the process whose
/// activities run when it is made: two switches in one test have devices of one name.
class EthDevice {
 public:
  explicit EthDevice(Vorl::String8 const& name);
  EthDevice(EthDevice const&) = delete;
  ~EthDevice();

  /// Null when the process has none of that name.
  static EthDevice* find(Vorl::String8 const& name);

  /// A packet comes in, for whoever has access.
  void receive(Vorl::String8 const& packet);
  /// What went out, oldest first.
  std::vector<Vorl::String8> const& sent() const { return sent_; }

 private:
  friend EthDevPam;

  std::pair<Vorl::ActivityConfig const*, Vorl::String8> const place_;
  std::vector<Vorl::Weak<EthDevPam>> accesses_;
  std::vector<Vorl::String8> sent_;
};

}  // namespace Obrit
