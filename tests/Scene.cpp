#include "tests/Scene.h"

namespace Host {

using Vorl::String8;

namespace {

/// Takes a member out of the text of a value: "{state: local, mlag: 10}".
void erase(String8& text, String8 const& member) {
  if (auto const at = text.find(", " + member + ": "); at != String8::npos) {
    text.erase(at, text.find_first_of(",}", at + 1) - at);
  }
}

}  // namespace

String8 entryOf(char const* member, String8 const& key) { return String8(member) + "[" + key + "]"; }

Expected::Trim without(std::vector<String8> const& names) {
  return [=](Vorl::Contents& found, Setup const&, Setup const&) {
    for (auto const& name : names) {
      std::erase_if(found,
                    [&](auto const& line) { return line.first == name || line.first.ends_with("." + name); });
      for (auto& [place, text] : found) erase(text, name);
    }
  };
}

}  // namespace Host
