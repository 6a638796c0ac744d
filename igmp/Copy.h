#pragma once

#include <concepts>
#include <ostream>

#include "igmp/Igmp.model.h"

// Both machines have the same tree of reactors over trees of the same shape. Here `reactor` is one of either
// machine, and `copy` what stands for an entry on the other side.

namespace Mlag::Agent {

template <class T>
concept SnoopingMachine = std::derived_from<T, IgmpSnoopingSm>;

/// The reactor of the VLAN that one belongs to.
template <class Reactor>
auto& vlanOf(Reactor& reactor) {
  if constexpr (requires { reactor.vlanId(); }) {
    return reactor;
  } else {
    return vlanOf(*reactor.owner());
  }
}

/// Who traces: "KovraToP2pSm::VlanStatus(10)::" and on down.
template <class Reactor>
struct Origin {
  Reactor const& reactor;

  friend std::ostream& operator<<(std::ostream& out, Origin const& origin) {
    auto const& [reactor] = origin;
    if constexpr (SnoopingMachine<Reactor>) {
      return out << reactor.fwkType().name + std::size("IgmpSnooping") - 1 << "::";
    } else {
      return out << Origin<std::remove_reference_t<decltype(*reactor.owner())>>{*reactor.owner()}
                 << reactor.fwkType().name + std::size("Vorl") - 1 << "(" << reactor.notifier()->vorlKey()
                 << ")::";
    }
  }
};

template <class Reactor, class... Parts>
void trace(int level, Reactor const& reactor, Parts const&... parts) {
  Trace::MlagAgentIgmpSnooping(level, Origin<Reactor>{reactor}, parts...);
}

// The entry of a key below one of either tree. Without `isMade` null when there is none. Just one of these
// fits a parent and its key, or it doesn't compile.

auto childOf(auto const& parent, auto const& key, bool isMade) -> decltype(parent->vlanStatusIs(key)) {
  return isMade ? parent->vlanStatusIs(key) : parent->vlanStatus(key);
}
auto childOf(auto const& parent, auto const& key, bool isMade) -> decltype(parent->ethGroupIs(key)) {
  return isMade ? parent->ethGroupIs(key) : parent->ethGroup(key);
}
auto childOf(auto const& parent, auto const& key, bool isMade) -> decltype(parent->groupIntfIs(key)) {
  return isMade ? parent->groupIntfIs(key) : parent->groupIntf(key);
}
auto childOf(auto const& parent, auto const& key, bool isMade) -> decltype(parent->negStatusIs(key)) {
  return isMade ? parent->negStatusIs(key) : parent->negStatus(key);
}
auto childOf(auto const& parent, auto const& key, bool isMade) -> decltype(parent->intfStatusIs(key)) {
  return isMade ? parent->intfStatusIs(key) : parent->intfStatus(key);
}
auto childOf(auto const& parent, auto const& key, bool isMade) -> decltype(parent->repStatusIs(key)) {
  return isMade ? parent->repStatusIs(key) : parent->repStatus(key);
}

/// The copy of what a reactor serves, with all above it.
template <class Reactor>
auto copyOf(Reactor& reactor, bool isMade) {
  if constexpr (SnoopingMachine<Reactor>) {
    return reactor.igmpSnoopingStatusOut();
  } else {
    using Copy = decltype(childOf(copyOf(*reactor.owner(), isMade), reactor.notifier()->vorlKey(), isMade));
    auto const parent = copyOf(*reactor.owner(), isMade);
    return parent ? childOf(parent, reactor.notifier()->vorlKey(), isMade) : Copy();
  }
}

// Whole entries, with all below them. Nothing is taken away.

template <class Member, class Group>
void copyMember(Member const& member, Group const& group) {
  auto const copy = group->groupIntfIs(member->intfId());
  for (auto const& address : member->intfAddrIterator()) copy->intfAddrIs(address.key, true);
}

template <class Reporter, class Copy>
void copyMode(Reporter const& reporter, Copy const& copy) {
  auto const mode = reporter->mode();
  copy->modeIs({mode.value1(), mode.value2()});
}

template <class Reporter, class Intf>
void copyReporter(Reporter const& reporter, Intf const& intf) {
  auto const copy = intf->repStatusIs(reporter->reporter());
  copyMode(reporter, copy);
  for (auto const& [source, value] : reporter->srcIterator()) {
    Trace::MlagAgentIgmpSnooping(6, "adding src ", source);
    copy->srcIs(source, value);
  }
}

template <class Intf, class Group>
void copyIntf(Intf const& intf, Group const& group) {
  auto const copy = group->intfStatusIs(intf->intfId());
  for (auto const& reporter : intf->repStatusIterator()) copyReporter(reporter.value, copy);
}

// Single changes

/// Traces a change, and says whether it is to be copied now. Else the first review sees to it, or the VLAN is
/// gone.
template <class Reactor, class... Parts>
bool hears(Reactor& reactor, Parts const&... parts) {
  trace(4, reactor, parts...);
  auto const& vlan = vlanOf(reactor);
  auto& machine = *vlan.owner();
  return machine.initialized() && machine.igmpSnoopingStatusOut() && !machine.expiredVlan(vlan.vlanId());
}

/// What an interface has to do with a group came, changed or went. Then `del` gets the copy only if there is
/// one.
template <class Reactor, class Set, class Del>
void copyPart(Reactor& reactor, Obrit::IntfId intfId, bool isThere, Set const& set, Del const& del) {
  if (isThere) {
    if (vlanOf(reactor).owner()->okToSendInterface(intfId)) set(copyOf(reactor, true));
  } else if (auto const copy = copyOf(reactor, false)) {
    del(copy);
  }
}

/// A querier alone makes the VLAN of the output, too.
template <class Vlan>
void copyQuerier(Vlan& vlan, bool isThere, Obrit::IpAddr address, Obrit::IntfId intfId) {
  auto const out = vlan.owner()->igmpSnoopingStatusOut();
  if (!out) return;
  if (isThere) {
    out->vlanStatusIs(vlan.vlanId())->querierStatusIs(address)->intfIdIs(intfId);
  } else if (auto const copy = out->vlanStatus(vlan.vlanId())) {
    copy->querierStatusDel();
  }
}

}  // namespace Mlag::Agent
