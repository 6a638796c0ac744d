/*
 * Drives one switch: it starts and ends the agent, publishes trees on a stream and takes the peer
 * from arriving to mounted to away. connectionIs() gives the stream a fresh directory to fill, and
 * run() notices when that is mounted or the connection is gone. meetPeer() and losePeer() then
 * write the status and hand the role to roleIs(). What the agent is told at each step stands in
 * the policy rows, which follow() carries out.
 */
#include "host/Switch.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "Vorl/Dir.h"
#include "host/Host.model.h"
#include "host/Policy.h"
#include "models/Bridging.model.h"
#include "models/Mlag.model.h"
#include "vorl/Now.h"

namespace Host {

using Vorl::Generic;
using Vorl::GenericIf;
using Vorl::String8;

namespace {

/// The directory of a tree, if it has one, and its name.
std::pair<String8, String8> split(String8 const& place) {
  // Only the first slash counts: "stp/txRxConfig" gives "stp" and "txRxConfig".
  auto const slash = place.find('/');
  if (slash == String8::npos) return {"", place};
  return {place.substr(0, slash), place.substr(slash + 1)};
}

/// The peer chooses names and types: what stands there counts only when it is of the type.
Switch::Object objectAt(Vorl::Ptr<Vorl::Dir> const& dir, String8 const& name, String8 const& type) {
  auto const found = dir ? dir->entityPtr(name) : nullptr;
  return found && found->fwkType().qualifiedName == type ? found : nullptr;
}

}  // namespace

void Switch::loadAgent() {
  auto const library = std::filesystem::read_symlink("/proc/self/exe").replace_filename("libMlagAgent.so");
  if (!dlopen(library.c_str(), RTLD_NOW)) throw std::runtime_error(dlerror());
}

Switch::Switch(Obrit::EthAddr const& address, U32 mlagVersion, Objects const& published)
    : address_(address), mlagVersion_(mlagVersion), published_(published), interfaces_(*this) {
  local<Bridging::Config>()->bridgeMacAddrIs(address);
  enabledIs(true);
}

void Switch::startStream() {
  auto const greeting = published<Greeting>();
  greeting->addressIs(address_);
  greeting->mlagVersionIs(mlagVersion_);
  // The UTC time at which now() stood at zero: at UTC 1000 with now() at 40 it is 960.
  greeting->monotonicStartIs(Vorl::utcNow() - Vorl::now());

  std::vector<String8> types;
  for (auto const& [place, tree] : published_) types.push_back(tree->fwkType().qualifiedName);
  stream_ = std::make_unique<Vorl::NboAttrLog::Stream>(types);
  for (auto const& [place, tree] : published_) {
    stream_->publish(static_cast<Vorl::Entity*>(tree.get()), split(place).first);
  }
}

Switch::~Switch() { enabledIs(false); }

void Switch::enabledIs(bool isEnabled) {
  if (isEnabled == bool(root_)) return;
  if (isEnabled) {
    root_ = GenericIf::make("Mlag::Agent::Root", {{"name", "agent"}}).as<Object>();
    follow(When::start);
    if (!stream_) startStream();
    return;
  }
  // The connection goes first and run() takes note of it, so that the rows for the loss still find
  // the agent. root_ stays until cleanup is through, since slots are read from it.
  stream_->connectionDel();
  run();
  follow(When::end);
  follow(When::cleanup);
  role_ = {};
  root_ = nullptr;
  forgetPeer();
}

// No rows are followed, and local_ stays. The published trees go along with the stream, as
// published() makes new ones only while there is none.
void Switch::crash() {
  peer_ = Peer::away;
  peerRoot_ = nullptr;
  role_ = {};
  root_ = nullptr;
  stream_ = nullptr;
  published_.clear();
}

Switch::Object Switch::local(String8 const& type, String8 const& name) {
  auto& entity = local_[{type, name}];
  if (!entity) entity = GenericIf::make(type, {{"name", name.empty() ? type : name}}).as<Object>();
  return entity;
}

Switch::Object Switch::published(String8 const& type, String8 const& place) {
  if (place.empty()) return published(type, type);
  // startStream() hands the trees over just once, so one made later would not be published.
  if (stream_ && !published_.contains(place)) {
    throw std::logic_error(type + " is published by no row of the start");
  }
  auto& tree = published_[place];
  if (!tree) tree = GenericIf::make(type, {{"name", split(place).second}}).as<Object>();
  return tree;
}

Switch::Object Switch::mounted(String8 const& type, String8 const& place) const {
  if (place.empty()) return mounted(type, type);
  if (!published_.contains(place)) throw std::logic_error("no switch publishes " + place);
  auto const [directory, name] = split(place);
  if (directory.empty()) return objectAt(peerRoot_, name, type);
  return objectAt(static_cast<Vorl::Dir*>(objectAt(peerRoot_, directory, "Vorl::Dir").get()), name, type);
}

Generic Switch::slot(String8 const& path) const {
  if (!root_) return {};
  auto const dot = path.rfind('.');
  if (dot == String8::npos) return GenericIf(root_).call(path);
  return GenericIf(slot(path.substr(0, dot)).as<Object>()).call(path.substr(dot + 1));
}

void Switch::follow(When when) {
  std::vector<Policy const*> policies;
  for (auto const& [subsystem, policy] : Share<Policy>::all()) policies.push_back(&policy);
  // What builds on other subsystems gives up its role before they do; the rows within a policy
  // keep their order.
  if (when == When::primaryGivenUp || when == When::secondaryGivenUp) std::ranges::reverse(policies);
  for (auto const* const policy : policies) {
    for (auto const& call : *policy) {
      if (call.when == when) follow(call);
    }
  }
}

/// A row that can't be followed is a mistake. The agent dies of it, or the rows that end it would fail in
/// turn and hide the first.
void Switch::follow(Call const& call) {
  try {
    Vorl::Arguments arguments;
    // Sources are read just before the call, so a row can use a slot that an earlier row has
    // filled.
    for (auto const& [name, source] : call.arguments) arguments.emplace_back(name, source.get(*this));
    auto const dot = call.member.find('.');
    auto const holder = dot == String8::npos ? call.of.get(*this) : slot(call.member.substr(0, dot));
    auto const object = holder.as<Object>();
    if (!object) throw std::logic_error("nothing is there");
    // Without a dot npos + 1 wraps to 0, and the whole member name is taken.
    GenericIf(object).call(call.member.substr(dot + 1), arguments);
  } catch (std::exception const& exception) {
    crash();
    throw std::logic_error("host policy, " + call.member + ": " + exception.what());
  }
}

void Switch::connectionIs(std::unique_ptr<Vorl::NboAttrLog::Connection> connection) {
  // The former peer is taken leave of, with its rows, before arriving_ and peer_ are set for the
  // new one.
  stream_->connectionDel();
  run();
  follow(When::connection);
  arriving_ = Vorl::dirFactory("peer");
  stream_->connectionIs(std::move(connection), arriving_);
  peer_ = Peer::arriving;
}

void Switch::run() {
  stream_->run();
  // A peer that mounts and breaks off within one call is met first and then lost. One that
  // meetPeer() turns away still counts as arriving, so losePeer() follows just the failure rows.
  if (peer_ == Peer::arriving && stream_->isMounted()) meetPeer();
  if (peer_ != Peer::away && !stream_->isConnected()) losePeer();
}

void Switch::meetPeer() {
  auto const greeting = objectAt(arriving_, "Host::Greeting", "Host::Greeting");
  auto const peer = static_cast<Greeting const*>(greeting.get());
  // Of two with one address none could lead.
  if (!peer || peer->address() == address_) return stream_->connectionDel();
  peer_ = Peer::mounted;
  peerRoot_ = arriving_;
  auto const protocol = local<Mlag::ProtoStatus>();
  protocol->mlagVersionIs(std::min(peer->mlagVersion(), mlagVersion_));
  // Own start less the peer's: 960 less 900 gives 60, which added to the local now() gives the
  // peer's.
  protocol->peerMonotonicOffsetIs(Vorl::utcNow() - Vorl::now() - peer->monotonicStart());
  protocol->peerMonotonicOffsetValidIs(true);
  auto const status = local<Mlag::Status>();
  status->peerMacAddrIs(peer->address());
  status->systemIdIs(std::min(address_, peer->address()));

  follow(When::mount);
  status->failoverIs(false);
  // Both sides compare the same two addresses, so they arrive at opposite roles.
  roleIs(address_ < peer->address() ? Mlag::MlagState::primary : Mlag::MlagState::secondary, When::joined);
}

void Switch::losePeer() {
  auto const former = std::exchange(peer_, Peer::away);
  // No mount rows were followed for a peer still arriving, so role and failover stay as they are.
  if (former == Peer::arriving) return follow(When::failure);
  peerRoot_ = nullptr;
  local<Mlag::Status>()->failoverIs(true);
  roleIs(Mlag::MlagState::primary, When::loss);  // nobody else is left to lead
}

// Gives up the old role before the status shows the new one, and takes the new one after the rows
// in between. A secondary that loses its peer goes through secondaryGivenUp, loss and
// primaryTaken; a primary through loss alone.
void Switch::roleIs(Mlag::MlagState role, When between) {
  using enum Mlag::MlagState;
  auto const former = std::exchange(role_, role);
  bool const isNew = role != former;
  if (isNew && former == primary) follow(When::primaryGivenUp);
  if (isNew && former == secondary) follow(When::secondaryGivenUp);
  local<Mlag::Status>()->mlagStateIs(role);
  follow(between);
  if (isNew) follow(role == primary ? When::primaryTaken : When::secondaryTaken);
}

// The state database outlives the agent, so the next start would otherwise find the old role and
// peer there.
void Switch::forgetPeer() {
  peerRoot_ = nullptr;
  auto const status = local<Mlag::Status>();
  status->mlagStateIs(Mlag::MlagState::v0);
  status->failoverIs(false);
  status->systemIdIs({});
  status->peerMacAddrIs({});
  status->intfStatusDelAll();
  auto const protocol = local<Mlag::ProtoStatus>();
  protocol->mlagVersionIs(0);
  protocol->peerMonotonicOffsetIs(0);
  protocol->peerMonotonicOffsetValidIs(false);
  protocol->mlagToRemoteIntfDelAll();
}

}  // namespace Host
