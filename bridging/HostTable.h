#pragma once

#include <optional>

#include "Brel/Bridging/Status.h"
#include "Mlag/Agent/PeerIntfHostEntryMap.h"
#include "Mlag/Agent/VlanStatus.h"
#include "Mlag/Config.h"
#include "Mlag/HostTable.h"
#include "intf/IntfNames.h"

namespace Mlag::Agent {

/// The most addresses that an environment variable allows a pass: 1 to 2147483646, in decimal, 0x or octal
/// form. Anything else gives 0, which is no limit.
S32 readEnvQuantum(char const* variable);

/// What the peer knows an interface by: "Mlag" and its MLAG id, or else its own name.
Vorl::String8 mlagIntfName(Vorl::Ptr<Mlag::Config const> const& mlagConfig, Obrit::IntfId intfId);

/// Whether an address was configured, here or at the peer, rather than learned.
bool isConfigured(Bridging::EntryType type);

bool isRemote(Bridging::EntryType type);
/// Whether the peer said so: it is not to hear of it again.
bool isFromPeer(Bridging::EntryType type);
/// What an entry of the peer's is here; nothing for a type that no switch publishes.
std::optional<Bridging::EntryType> typeFromPeer(Bridging::EntryType type);

/// Adds an address to those of an interface.
void doAddMacMapping(Vorl::Ptr<PeerIntfHostEntryMap> const& map, Obrit::EthAddr const& address, U16 vlan,
                     Obrit::IntfId intfId);
/// Takes it away. True when it was the last one of the interface.
bool doDelMacMapping(Vorl::Ptr<PeerIntfHostEntryMap> const& map, Obrit::EthAddr const& address, U16 vlan,
                     Obrit::IntfId intfId);

/// Keys come with any 16 bits for the VLAN.
bool isVlan(U16 vlan);
/// Whether the peer link is a port of the VLAN.
bool hasPeerLink(Vorl::Ptr<VlanStatus const> const& vlanStatus, U16 vlan);

/// What the forwarding database has for an address. An entry that is damaged is reported and counts as
/// missing.
Brel::Bridging::BrelFdbStatus fdbStatus(Vorl::Ptr<Brel::Bridging::Status const> const& status,
                                        Mlag::HostEntryKey const& key);

/// Has a table hold an address of a switch's own, which never moves.
void ownAddressIs(Mlag::HostTable& table, Mlag::HostEntryKey const& key, Vorl::String8 const& intf,
                  Bridging::EntryType type);

}  // namespace Mlag::Agent
