#pragma once

#include <variant>

#include "igmp/Igmp.model.h"

namespace Mlag::Agent {

/// Walks the keys of whichever collection it was made from: a change set's, the local status's or the peer's.
template <class K, class... Iterators>
class SuperIterator {
 public:
  template <class Iterator>
  requires(std::same_as<Iterator, Iterators> || ...) SuperIterator(Iterator const& at) : at_(at) {}

  explicit operator bool() const {
    return std::visit([](auto const& at) { return bool(at); }, at_);
  }
  K key() const {
    return std::visit([](auto const& at) -> K { return at.key(); }, at_);
  }
  SuperIterator& operator++() {
    std::visit([](auto& at) { ++at; }, at_);
    return *this;
  }

 protected:
  std::variant<Iterators...> at_;
};

using EthGroupSuperIteratorConst =
    SuperIterator<Obrit::EthAddr, VlanStatusChange::EthGroupChangeIteratorConst,
                  ::Bridging::IgmpSnooping::SyncVlanStatus::EthGroupIteratorConst,
                  MlagP2p::IgmpSnooping::SyncVlanStatus::EthGroupIteratorConst>;

struct VlanStatusSuperIteratorConst
    : SuperIterator<::Bridging::VlanId, ChangeSet::VlanStatusChangeIteratorConst,
                    ::Bridging::IgmpSnooping::SyncStatus::VlanStatusIteratorConst,
                    MlagP2p::IgmpSnooping::Status::VlanStatusIteratorConst> {
  using SuperIterator::SuperIterator;

  /// The groups that the same collection has for the VLAN, from one on.
  EthGroupSuperIteratorConst ethGroupIteratorConst(Obrit::EthAddr const& from = {}) const {
    return std::visit(
        [&](auto const& at) -> EthGroupSuperIteratorConst {
          auto const vlan = at.value();
          if constexpr (requires { vlan->ethGroupChangeIterator(from); }) {
            return vlan->ethGroupChangeIterator(from);
          } else {
            return vlan->ethGroupIterator(from);
          }
        },
        at_);
  }
};

}  // namespace Mlag::Agent
