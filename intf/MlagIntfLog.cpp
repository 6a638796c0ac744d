/*
 * Turns a change of an MLAG interface's link state into messages for the operator. The handles fix
 * each message's name, severity and text, and log chooses among them by comparing the former state
 * with the new one. Joining or leaving an MLAG is reported apart from becoming active or inactive,
 * so one change can give two messages.
 */
#include "intf/MlagIntfLog.h"

#include "vorl/Log.h"

namespace Mlag::Agent {

namespace {

using Vorl::LogHandle;

constexpr Vorl::LogSeverity warning = 4;
constexpr Vorl::LogSeverity information = 6;

// The placeholders are filled in the order of the arguments given to Vorl::log below: interface,
// id, peer interface. A text with another order needs its call changed too.
LogHandle const established("MLAG_INTF_ESTABLISHED", information,
                            "Interface %s is in MLAG %s with peer interface %s.",
                            "Both peers added an enabled local interface to the same MLAG.",
                            Vorl::NoActionRequired, 0.0, 1.0, 0);

LogHandle const unestablished("MLAG_INTF_UNESTABLISHED", information, "Interface %s is no longer in MLAG %s.",
                              "A local interface is no longer part of an MLAG. Either it or its counterpart "
                              "on the peer was either disabled or removed from the MLAG.",
                              Vorl::NoActionRequired, 0.0, 1.0, 0);

LogHandle const inactiveLocal("MLAG_INTF_INACTIVE_LOCAL", warning,
                              "Local interface %s is link down. MLAG %s is inactive.",
                              "The local interface that is assigned to an MLAG is link down. The peer must "
                              "handle all of the traffic on that link until the MLAG is active. ",
                              "Ensure that the local interface comes up.", 0.0, 1.0, 0);

LogHandle const inactivePeer("MLAG_INTF_INACTIVE_PEER", warning,
                             "Interface %s is link down on the MLAG peer. MLAG %s is inactive.",
                             "The peer interface that is assigned to an MLAG is down. This chassis must "
                             "handle all of the traffic on the link until the MLAG is active. ",
                             "Ensure that the peer interface comes up.", 0.0, 1.0, 0);

// Names only the id, since the peer's entry isn't read during a failover and there is no interface
// name to give.
LogHandle const inactivePeerLinkDown("MLAG_INTF_INACTIVE_PEER_LINK_DOWN", warning,
                                     "The MLAG peer is down. MLAG %s became inactive.",
                                     "This chassis must handle all of the traffic on the link until the MLAG "
                                     "peer is up. ",
                                     "Ensure that the MLAG peer resumes operation.", 0.0, 1.0, 0);

LogHandle const active("MLAG_INTF_ACTIVE", information,
                       "Local interface %s and peer interface %s are link up.  MLAG %s is active.",
                       "Both local and peer interfaces assigned to an MLAG are link up.",
                       Vorl::NoActionRequired, 0.0, 1.0, 0);

// Relies on the order of the enumerators: the states above configured are those in which the
// interface counts as part of its MLAG.
bool isEstablished(MlagLinkStatus state) { return state > MlagLinkStatus::configured; }

// The local link takes precedence: if it is down during a failover, the message is about the local
// interface and not about the peer.
void logInactive(MlagIntfChange const& change) {
  if (!change.isLinkUp) return Vorl::log(inactiveLocal, change.intfId, change.mlag);
  if (change.isFailover) return Vorl::log(inactivePeerLinkDown, change.mlag);
  Vorl::log(inactivePeer, change.peerIntfName, change.mlag);
}

}  // namespace

// From configured to active gives established and then active; from active to inactive gives only
// the reason for inactive; from active to configured gives only unestablished; from disabled to
// configured gives nothing.
void log(MlagIntfChange const& change) {
  if (change.from == change.to) return;
  if (isEstablished(change.from) && !isEstablished(change.to)) {
    // The former id is the one that was left. The present one may be empty or already a different
    // one.
    Vorl::log(unestablished, change.intfId, change.formerMlag);
  }
  if (isEstablished(change.to) && !isEstablished(change.from)) {
    Vorl::log(established, change.intfId, change.mlag, change.peerIntfName);
  }
  if (change.to == MlagLinkStatus::active) {
    Vorl::log(active, change.intfId, change.peerIntfName, change.mlag);
  }
  if (change.to == MlagLinkStatus::inactive) logInactive(change);
}

}  // namespace Mlag::Agent
