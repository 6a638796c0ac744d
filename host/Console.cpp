#include "host/Console.h"

#include <sstream>
#include <stdexcept>

#include "Interface/EthLagIntfConfig.h"
#include "Lag/Config.h"
#include "Lag/EthPhyIntfLagConfig.h"
#include "Mlag/Config.h"
#include "Mlag/Status.h"
#include "vorl/Contents.h"
#include "vorl/Text.h"

namespace Host {

using Vorl::String8;

bool Console::run(String8 const& line) {
  std::istringstream words(line);
  String8 command, first, second;
  words >> command;
  if (command == "port-channel") {
    addLag(words);
  } else if (command == "show") {
    show();
  } else if (command == "trees") {
    trees();
  } else if (command == "peer" && words >> first) {
    peering_(first == "on");
  } else if (command == "link" && words >> first >> second) {
    on_.interfaces().linkIs(first, second == "up");
  } else if (command == "await" && words >> first >> second) {
    return isMlag(first, second);
  } else if (!command.empty()) {
    throw std::invalid_argument("no such command");
  }
  return true;
}

void Console::addLag(std::istream& arguments) {
  String8 lag, mlag;
  arguments >> lag >> mlag;
  auto& interfaces = on_.interfaces();
  interfaces.addLag(lag);
  for (String8 port; arguments >> port;) {
    interfaces.addPort(port);
    interfaces.linkIs(port, true);
    interfaces.lagIs(port, lag);
  }
  interfaces.mlagIs(lag, mlag);
}

bool Console::isMlag(String8 const& mlag, String8 const& state) const {
  auto const config = on_.local<Mlag::Config>();
  for (auto const& [lag, id] : config->intfConfigIterator()) {
    if (id == mlag) return stringValue(on_.local<Mlag::Status>()->intfStatus(lag).mlagLinkStatus()) == state;
  }
  return false;
}

void Console::show() const {
  auto const status = on_.local<Mlag::Status>();
  out_ << status->mlagState() << (status->failover() ? ", the peer is away\n" : "\n");
  for (auto const& [lag, record] : status->intfStatusIterator()) {
    out_ << "MLAG " << on_.local<Mlag::Config>()->intfConfig(lag) << " " << record.mlagLinkStatus() << ": "
         << lag << " here, " << record.peerIntfName() << " there, members";
    for (auto const& port : members(lag)) out_ << " " << port;
    out_ << "\n";
  }
}

void Console::trees() const {
  auto const tell = [&](char const* whose, String8 const& place, Switch::Object const& tree) {
    for (auto const& [member, text] : Vorl::contentsOf(tree)) {
      out_ << whose << " " << place << " " << Vorl::printable(member) << " " << Vorl::printable(text) << "\n";
    }
  };
  for (auto const& [place, tree] : on_.published()) {
    tell("own", place, tree);
    tell("peer", place, on_.mounted(tree->fwkType().qualifiedName, place));
  }
}

std::set<String8> Console::members(Obrit::IntfId lag) const {
  std::set<String8> members;
  for (auto const& [port, config] : on_.local<Lag::Config>()->phyIntfIterator()) {
    if (config->lag() && config->lag()->intfId() == lag) members.insert(port.stringValue());
  }
  return members;
}

}  // namespace Host
