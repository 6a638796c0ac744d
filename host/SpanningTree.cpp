/*
 * Decides the spanning tree of a switch from its configured costs, without exchanging anything
 * with its neighbours. `run` merges two input configs, writes the result to `Stp::Config`, and on
 * a switch that leads also derives port roles and states into `Stp::Status`. `StpConfig` is the
 * plain copy in between, which makes it cheap to see whether anything has changed. A counter marks
 * each new decision, and the status is called stable only when those that must follow have reached
 * that count.
 */
#include "host/SpanningTree.h"

#include <algorithm>

#include "models/Interface.model.h"
#include "models/Mlag.model.h"
#include "models/Stp.model.h"
#include "stp/Stable.h"
#include "vorl/Now.h"

namespace Host {

using Vorl::Ptr;
using Vorl::String8;

namespace {

using Stp::PortState;
using Role = Stp::MstiPortStatus::Role;

/// Takes away what is not wanted.
void keep(auto at, auto const& wanted, auto const& del) {
  // The entry is deleted before the iterator moves on, so this relies on iterators that survive
  // the deletion of their entry.
  for (; at; ++at) {
    if (!wanted.contains(at.key())) del(at);
  }
}

/// Has a tree of either kind hold the sets of a configuration. Instances come before their ports, and go
/// after them.
void writeSets(auto const& tree, StpConfig const& config, auto const& makeInstance, auto const& finishPort) {
  for (auto const& [name, wanted] : config.sets) {
    auto const set = tree->stpiConfigIs(name);
    // Before the loop below, which looks the instances up by name.
    for (auto const& [name, instance] : wanted.instances) makeInstance(set, name, instance.id);
    for (auto const& [port, cost] : wanted.costs) set->stpiPortConfigIs(port)->extPathCostIs(cost);
    for (auto const& [name, instance] : wanted.instances) {
      auto const held = set->mstiConfig(name);
      for (auto const& [port, cost] : instance.costs) {
        auto const entry = held->mstiPortConfigIs(port);
        entry->intPathCostIs(cost);
        finishPort(port, entry);
      }
      keep(held->mstiPortConfigIterator(), instance.costs,
           [&](auto const& at) { held->mstiPortConfigDel(at); });
    }
    // Ports of the set go before its instances, and those of the remaining instances have gone
    // already.
    keep(set->stpiPortConfigIterator(), wanted.costs, [&](auto const& at) { set->stpiPortConfigDel(at); });
    keep(set->mstiConfigIterator(), wanted.instances, [&](auto const& at) { set->mstiConfigDel(at); });
  }
  keep(tree->stpiConfigIterator(), config.sets, [&](auto const& at) { tree->stpiConfigDel(at); });
}

/// Takes away what is not configured any more.
void tidy(Ptr<Stp::Status> const& status, StpConfig const& config) {
  // Has to follow `decide` for the same config: the sets and instances are looked up without a
  // check, and `decide` is what creates them.
  for (auto const& [name, wanted] : config.sets) {
    auto const set = status->stpiStatus(name);
    for (auto const& [name, instance] : wanted.instances) {
      auto const held = set->mstiStatus(name);
      keep(held->mstiPortStatusIterator(), instance.costs,
           [&](auto const& at) { held->mstiPortStatusDel(at); });
    }
    keep(set->stpiPortStatusIterator(), wanted.costs, [&](auto const& at) { set->stpiPortStatusDel(at); });
    keep(set->mstiStatusIterator(), wanted.instances, [&](auto const& at) { set->mstiStatusDel(at); });
  }
  keep(status->stpiStatusIterator(), config.sets, [&](auto const& at) { status->stpiStatusDel(at); });
  for (auto const& flag : status->vlanMembershipDesiredIterator()) {
    if (!config.ports.contains(flag.key.stringValue())) status->vlanMembershipDesiredDel(flag.key);
  }
}

template <class Value>
void renameKeys(std::map<String8, Value>& map, StpConfig::Naming const& nameOf) {
  std::map<String8, Value> renamed;
  // A name that becomes empty is dropped: such keys gather in one entry, which is erased after the
  // loop. If two keys get the same other name, the later one in the order of the map wins.
  for (auto const& [key, value] : map) renamed[nameOf(key)] = value;
  renamed.erase("");
  map = std::move(renamed);
}

}  // namespace

// Changes port names only; sets and instances keep theirs.
void StpConfig::rename(Naming const& nameOf) {
  renameKeys(ports, nameOf);
  for (auto& [name, set] : sets) {
    renameKeys(set.costs, nameOf);
    for (auto& [name, instance] : set.instances) renameKeys(instance.costs, nameOf);
  }
}

void StpConfig::add(StpConfig const& other) {
  // `insert` leaves known keys alone, here and below, so this config wins over `other`: a port
  // that costs 10 here and 20 there stays at 10.
  ports.insert(other.ports.begin(), other.ports.end());
  for (auto const& [name, set] : other.sets) {
    auto& known = sets[name];
    known.costs.insert(set.costs.begin(), set.costs.end());
    for (auto const& [name, instance] : set.instances) {
      // Gives a new instance its id but no costs yet; a known one keeps its id, even if `other`
      // has a different one.
      auto& costs = known.instances.try_emplace(name, Instance{instance.id}).first->second.costs;
      costs.insert(instance.costs.begin(), instance.costs.end());
    }
  }
}

StpConfig StpConfig::of(Ptr<Stp::Input::Config> const& config) {
  StpConfig found;
  for (auto const& [name, port] : config->portConfigIterator()) found.ports[name] = port->networkPort();
  for (auto const& [name, set] : config->stpiConfigIterator()) {
    // Refers into `found`, so a set without ports or instances is kept as well.
    auto& [costs, instances] = found.sets[name];
    for (auto const& [port, entry] : set->stpiPortConfigIterator()) costs[port] = entry->extPathCost();
    for (auto const& [name, instance] : set->mstiConfigIterator()) {
      auto& [id, costs] = instances[name];
      id = instance->instanceId();
      for (auto const& [port, entry] : instance->mstiPortConfigIterator()) costs[port] = entry->intPathCost();
    }
  }
  return found;
}

void StpConfig::applyTo(Ptr<Stp::Input::Config> const& config) const {
  for (auto const& [name, isNetworkPort] : ports) config->portConfigIs(name)->networkPortIs(isNetworkPort);
  keep(config->portConfigIterator(), ports, [&](auto const& at) { config->portConfigDel(at); });
  // This kind of tree stores the id of an instance, so it is passed on, and its port entries need
  // nothing beyond the cost.
  writeSets(
      config, *this, [](auto const& set, auto const& name, U16 id) { set->mstiConfigAnew(name, id); },
      [](auto const&, auto const&) {});
}

void StpConfig::decide(Ptr<Stp::Status> const& status, Naming const& nameOf) const {
  for (auto const& [name, wanted] : sets) {
    auto const set = status->stpiStatusIs(name);
    for (auto const& [port, cost] : wanted.costs) {
      auto entry = set->stpiPortStatus(nameOf(port));
      // An entry that is there is kept, and with it the time it was made with.
      if (!entry) entry = set->stpiPortStatusIs(nameOf(port), Vorl::now());
      entry->operExtPathCostIs(cost);
      // A former primary's may have come no further than to what new ones are published with.
      entry->operPointToPointMacIs(false);
      entry->rateLimitEnabledIs(false);
    }
    for (auto const& [name, instance] : wanted.instances) {
      auto const held = set->mstiStatusAnew(name, instance.id);
      auto const less = [](auto const& one, auto const& other) { return one.second < other.second; };
      // The cheapest port leads to the root. With costs Ethernet1: 20, Ethernet2: 10 and
      // Ethernet3: 10 it is Ethernet2, as the first of equals wins. Ethernet3 becomes an alternate
      // and discards if it is a network port, and otherwise is designated and forwards, like
      // Ethernet1.
      auto const best = std::ranges::min_element(instance.costs, less);
      for (auto at = instance.costs.begin(); at != instance.costs.end(); ++at) {
        auto const port = held->mstiPortStatusAnew(nameOf(at->first), 1);
        port->operIntPathCostIs(at->second);
        // `contains` comes first because `at` throws for a port that has costs but no entry in
        // `ports`.
        bool const leadsToBridge = ports.contains(at->first) && ports.at(at->first);
        port->roleIs(at == best ? Role::root : leadsToBridge ? Role::alternate : Role::designated);
        port->stateIs(port->role() == Role::alternate ? PortState::discarding : PortState::forwarding);
      }
      // An instance without ports has no best one, and `end` must not be dereferenced.
      bool const isAny = best != instance.costs.end();
      held->lastTopologyChangePortIs(isAny ? best->first : "");
      held->rootPortIs(isAny ? held->mstiPortStatus(nameOf(best->first)) : nullptr);
    }
  }
  for (auto const& [port, isNetworkPort] : ports)
    status->vlanMembershipDesiredIs(nameOf(port), isNetworkPort);
}

// A secondary never leads, whatever its failover flag says. A primary leads both switches until
// failover is set; then it leads itself alone, as does a switch in any other state.
Lead leadOf(Switch& on) {
  auto const status = on.local<Mlag::Status>();
  if (status->mlagState() == Mlag::MlagState::secondary) return Lead::nobody;
  bool const isAlone = status->failover() || status->mlagState() != Mlag::MlagState::primary;
  return isAlone ? Lead::itself : Lead::both;
}

// Registers both followers up front, because `run` looks them up without a check.
SpanningTree::SpanningTree(Switch& on) : on_(on) {
  for (char const* const follower : {"stpTopo", "mlag"})
    on.local<Stp::Status>()->stableCounterSyncerIs(follower);
}

void SpanningTree::run(std::set<String8> const& disabled) {
  auto config = StpConfig::of(on_.local<Stp::Input::Config>());
  config.add(StpConfig::of(on_.local<Stp::Input::ExternalConfig>()));
  // The peer link is left out here, so it appears neither in the written config nor in the
  // decision.
  config.rename([](String8 const& port) { return port == Interfaces::peerLink().stringValue() ? "" : port; });
  writeSets(
      on_.local<Stp::Config>(), config,
      [](auto const& set, auto const& name, U16) { set->mstiConfigIs(name); },
      [&](auto const& port, auto const& entry) { entry->enabledIs(!disabled.contains(port)); });

  // What is routed has no part in a tree.
  auto const interfaces = on_.local<Interface::EthIntfStatusDir>();
  // Comes after the config is written, so routed ports are still in `Stp::Config`. A port without
  // a status counts as bridged.
  config.rename([&](String8 const& port) {
    auto const status = interfaces->intfStatus(port);
    return !status || status->forwardingModel() == Interface::IntfForwardingModel::bridged ? port : "";
  });

  auto const lead = leadOf(on_);
  auto const status = on_.local<Stp::Status>();
  if (lead == Lead::nobody) {
    // Forgetting the decision makes this switch decide afresh when it leads again, even if the
    // config is the same by then.
    decided_.reset();
  } else if (decided_ != config) {
    // Withdrawn before anything changes, so that nobody takes a half-written tree for a finished
    // one.
    status->stableIs(false);
    config.decide(status, std::identity());
    tidy(status, config);
    // Counts once more if the result is 0, so a wrapped counter skips that value.
    if (!status->stableCounterInc(1)) status->stableCounterInc(1);
    decided_ = std::move(config);
  }
  U32 const counter = status->stableCounter();
  status->stableCounterSyncer("stpTopo")->stableCounterSyncedIs(counter);
  if (lead == Lead::nobody) return;
  // With a peer to lead, "mlag" has to catch up first: at counter 8 and a synced value of 7 the
  // tree isn't stable yet. A later run with the same config leaves the counter at 8 and finds the
  // two equal, so `run` has to be called again after the peer has followed.
  bool const isStable =
      lead == Lead::itself || status->stableCounterSyncer("mlag")->stableCounterSynced() == counter;
  status->stableIs(isStable);
  auto const fileName = on_.local<Stp::Config>()->stableFileName();
  isStable ? Stp::createStableFile(fileName) : Stp::removeStableFile(fileName);
}

}  // namespace Host
