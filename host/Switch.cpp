#include "host/Switch.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "Host/Greeting.h"
#include "Mlag/ProtoStatus.h"
#include "Mlag/Status.h"
#include "MlagP2p/Status.h"
#include "Vorl/Dir.h"
#include "host/Policy.h"
#include "vorl/Now.h"

namespace Host {

using Vorl::Generic;
using Vorl::GenericIf;
using Vorl::String8;

namespace {

/// The peer chooses names and types: a tree counts only when one fits the other.
Switch::Object treeOf(Vorl::Ptr<Vorl::Dir> const& peerRoot, String8 const& type) {
  auto const tree = peerRoot ? peerRoot->entityPtr(type) : nullptr;
  return tree && tree->fwkType().qualifiedName == type ? tree : nullptr;
}

}  // namespace

void Switch::loadAgent() {
  auto const library = std::filesystem::read_symlink("/proc/self/exe").replace_filename("libMlagAgent.so");
  if (!dlopen(library.c_str(), RTLD_NOW)) throw std::runtime_error(dlerror());
}

Switch::Switch(Obrit::EthAddr const& address, U32 mlagVersion)
    : address_(address), mlagVersion_(mlagVersion), interfaces_(*this) {
  enabledIs(true);
}

void Switch::startStream() {
  Vorl::Ptr<Greeting> const greeting = static_cast<Greeting*>(published("Host::Greeting").get());
  greeting->addressIs(address_);
  greeting->mlagVersionIs(mlagVersion_);
  greeting->monotonicStartIs(Vorl::utcNow() - Vorl::now());

  std::vector<String8> types;
  for (auto const& [type, tree] : published_) types.push_back(type);
  stream_ = std::make_unique<Vorl::NboAttrLog::Stream>(types);
  for (auto const& [type, tree] : published_) stream_->publish(static_cast<Vorl::Entity*>(tree.get()));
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
  stream_->connectionDel();
  run();
  slots_.clear();
  follow(When::end);
  root_ = nullptr;
  forgetPeer();
}

void Switch::crash() {
  peer_ = Peer::away;
  peerRoot_ = nullptr;
  slots_.clear();
  root_ = nullptr;
  stream_ = nullptr;
  published_.clear();
}

Switch::Object Switch::local(String8 const& type, String8 const& name) {
  auto& entity = local_[{type, name}];
  if (!entity) entity = GenericIf::make(type, {{"name", name.empty() ? type : name}}).as<Object>();
  return entity;
}

Switch::Object Switch::published(String8 const& type) {
  auto& tree = published_[type];
  if (!tree) tree = GenericIf::make(type, {{"name", type}}).as<Object>();
  return tree;
}

Switch::Object Switch::mounted(String8 const& type) const { return treeOf(peerRoot_, type); }

Generic Switch::slot(String8 const& path) const {
  if (auto const found = slots_.find(path); found != slots_.end()) return found->second;
  auto const dot = path.rfind('.');
  if (dot == String8::npos) return GenericIf(root_).call(path);
  return GenericIf(slot(path.substr(0, dot)).as<Object>()).call(path.substr(dot + 1));
}

void Switch::follow(When when) {
  for (auto const& [moment, member, arguments] : policy) {
    if (moment != when) continue;
    Vorl::Arguments values;
    for (auto const& [name, source] : arguments) values.emplace_back(name, source(*this));
    auto const dot = member.find('.');
    auto const object = dot == String8::npos ? root_ : slot(member.substr(0, dot)).as<Object>();
    auto const held = GenericIf(object).call(member.substr(dot + 1), values).as<Object>();
    if (held) slots_[member.substr(0, member.size() - 2)] = held;  // the root gives it back for reading only
  }
}

void Switch::connectionIs(std::unique_ptr<Vorl::NboAttrLog::Connection> connection) {
  stream_->connectionDel();
  run();
  follow(When::connection);
  arriving_ = Vorl::dirFactory("peer");
  stream_->connectionIs(std::move(connection), arriving_);
  peer_ = Peer::arriving;
}

void Switch::run() {
  stream_->run();
  if (peer_ == Peer::arriving && stream_->isMounted()) meetPeer();
  if (peer_ != Peer::away && !stream_->isConnected()) losePeer();
}

void Switch::meetPeer() {
  auto const greeting = treeOf(arriving_, "Host::Greeting");
  if (!greeting) return stream_->connectionDel();
  peer_ = Peer::mounted;
  peerRoot_ = arriving_;
  auto const peer = static_cast<Greeting const*>(greeting.get());
  auto const protocol = local<Mlag::ProtoStatus>();
  protocol->mlagVersionIs(std::min(peer->mlagVersion(), mlagVersion_));
  protocol->peerMonotonicOffsetIs(Vorl::utcNow() - Vorl::now() - peer->monotonicStart());
  protocol->peerMonotonicOffsetValidIs(true);
  auto const status = local<Mlag::Status>();
  status->peerMacAddrIs(peer->address());
  status->systemIdIs(std::min(address_, peer->address()));

  follow(When::mount);
  status->failoverIs(false);
  status->mlagStateIs(address_ < peer->address() ? Mlag::MlagState::primary : Mlag::MlagState::secondary);
}

void Switch::losePeer() {
  auto const former = std::exchange(peer_, Peer::away);
  if (former == Peer::arriving) return follow(When::failure);
  // Nobody else is left to lead.
  auto const status = local<Mlag::Status>();
  status->failoverIs(true);
  status->mlagStateIs(Mlag::MlagState::primary);
  follow(When::loss);
}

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
  static_cast<MlagP2p::Status*>(published("MlagP2p::Status").get())->intfStatusDelAll();
}

}  // namespace Host
