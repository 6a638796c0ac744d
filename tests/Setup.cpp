/*
 * Answers questions about one setup, or two side by side, by looking port-channels up by MLAG id.
 */
#include "tests/Setup.h"

#include <algorithm>

namespace Host {

using Vorl::String8;

String8 Setup::lagOf(String8 const& mlag) const {
  for (auto const& [name, lag] : lags) {
    // Port-channels without an id never match each other, though their ids are equal.
    if (!mlag.empty() && lag.mlag == mlag) return name;
  }
  return "";
}

bool Setup::isUp(String8 const& lag) const {
  return std::ranges::any_of(ports,
                             [&](auto const& port) { return port.second.lag == lag && port.second.isUp; });
}

String8 partnerOf(Setup const& mine, String8 const& lag, Setup const& peers) {
  auto const found = mine.lags.find(lag);
  return found == mine.lags.end() ? "" : peers.lagOf(found->second.mlag);
}

bool isEstablished(Setup const& mine, String8 const& lag, Setup const& peers) {
  // A lost peer counts as a partner for whatever has an MLAG id. The port-channel must exist here,
  // as `at` throws otherwise.
  if (peers.isAway) return !mine.lags.at(lag).mlag.empty();
  auto const partner = partnerOf(mine, lag, peers);
  return !partner.empty() && (mine.lags.at(lag).isEnabled || peers.lags.at(partner).isEnabled);
}

bool isBridged(Setup const& mine, String8 const& intf) {
  auto const port = mine.ports.find(intf);
  if (port != mine.ports.end()) return port->second.model == Setup::ForwardingModel::bridged;
  auto const lag = mine.lags.find(intf);
  return lag != mine.lags.end() && lag->second.model == Setup::ForwardingModel::bridged;
}

bool isBridgedAlone(Setup const& mine, String8 const& intf, Setup const& peers) {
  // Physical ports aren't in `lags`, so they have no partner, and a bridged one is always alone.
  return isBridged(mine, intf) && partnerOf(mine, intf, peers).empty();
}

}  // namespace Host
