#pragma once

#include <any>
#include <map>
#include <memory>
#include <typeindex>

#include "Interface/IntfForwardingModel.h"
#include "host/Switch.h"

namespace Host {

/// How a switch is configured and cabled.
struct Setup {
  using ForwardingModel = Interface::IntfForwardingModel;

  struct Port {
    bool isUp = false;
    Vorl::String8 lag;  ///< empty when in none
    ForwardingModel model = ForwardingModel::bridged;
  };
  struct Lag {
    Vorl::String8 mlag;
    bool isEnabled = true;
    ForwardingModel model = ForwardingModel::bridged;
  };

  Vorl::String8 address;
  U32 mlagVersion = Switch::newestVersion;
  bool isLater = false;  ///< of a release that tells its peer more than this one does
  std::map<Vorl::String8, Port> ports{};
  std::map<Vorl::String8, Lag> lags{};

  /// What a subsystem adds, in a type of its own.
  template <class T>
  T& of() {
    auto& part = parts[typeid(T)];
    if (!part.has_value()) part = T();
    return *std::any_cast<T>(&part);
  }
  template <class T>
  T const& of() const {
    static T const untouched;
    auto const part = parts.find(typeid(T));
    return part == parts.end() ? untouched : *std::any_cast<T>(&part->second);
  }
  std::map<std::type_index, std::any> parts{};

  // A peer that is lost is described as it was then, without its ports.
  bool isAway = false;
  Vorl::Seconds awayFor = 0;
  std::shared_ptr<Setup const> left{};  ///< how the switch that lost it was set up
  std::shared_ptr<Setup const> lost{};  ///< the peer itself, with its ports

  /// The port-channel with an MLAG id; empty when there is none.
  Vorl::String8 lagOf(Vorl::String8 const& mlag) const;
  /// Whether a port-channel has a member that is up.
  bool isUp(Vorl::String8 const& lag) const;
};

/// The peer's port-channel with the MLAG id of one of mine; empty when there is none.
Vorl::String8 partnerOf(Setup const& mine, Vorl::String8 const& lag, Setup const& peers);
/// Whether one of mine is one link aggregation with the peer's, or was when that was lost.
bool isEstablished(Setup const& mine, Vorl::String8 const& lag, Setup const& peers);

/// Whether it has a bridged interface of that name.
bool isBridged(Setup const& mine, Vorl::String8 const& intf);
/// Whether it has one that it doesn't share with the peer.
bool isBridgedAlone(Setup const& mine, Vorl::String8 const& intf, Setup const& peers);

// Names to choose from
inline constexpr char const* portNames[] = {"Ethernet1", "Ethernet2", "Ethernet3",
                                            "Ethernet4", "Ethernet5", "Ethernet6"};
inline constexpr char const* lagNames[] = {"Port-Channel1", "Port-Channel2", "Port-Channel3"};
inline constexpr char const *peerLink = "Port-Channel1000", *cpu = "Cpu";

}  // namespace Host
