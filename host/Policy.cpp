/*
 * Builds the argument sources of the policy tables: a name paired with a function that fetches the
 * value from a switch when called. Tables can thus be built before there is a switch, and a lookup
 * finds what is there at that moment.
 */
#include "host/Policy.h"

#include "models/Interface.model.h"
#include "vorl/ActivityConfig.h"

namespace Host {

using Vorl::Generic;
using Vorl::String8;

namespace {

// "Lag::Input::Status" and "lag" give "Lag::Input::Status lag"; an empty second part adds no
// blank.
String8 joined(String8 first, String8 const& second) {
  if (!second.empty()) first += " " + second;
  return first;
}

}  // namespace

Source value(String8 const& text) {
  // Captures by copy, here and below: the parameters refer to strings that may be gone when the
  // function runs.
  return {text, [=](Switch&) { return Generic(text); }};
}
Source local(String8 const& type, String8 const& name) {
  return {joined(type, name), [=](Switch& on) { return Generic(on.local(type, name)); }};
}
Source published(String8 const& type, String8 const& place) {
  return {joined("published", type), [=](Switch& on) { return Generic(on.published(type, place)); }};
}
Source mounted(String8 const& type, String8 const& place) {
  return {joined("mounted", type), [=](Switch& on) { return Generic(on.mounted(type, place)); }};
}
Source slot(String8 const& path) {
  return {path, [=](Switch& on) { return on.slot(path); }};
}
Source made(String8 const& type) {
  return {type, [=](Switch&) { return Vorl::GenericIf::make(type, {{"name", type}}); }};
}

Generic nothing(Switch&) { return {}; }
Generic clock(Switch&) { return Vorl::activityManager().clock(); }
Generic root(Switch& on) { return on.root(); }
Generic peerLinkStatus(Switch& on) {
  return on.local<Interface::EthIntfStatusDir>()->intfStatus(Interfaces::peerLink());
}

}  // namespace Host
