#include "vorl/Type.h"

#include <map>

namespace Vorl {

namespace {

std::map<std::string_view, VorlType const*>& registry() {
  static std::map<std::string_view, VorlType const*> types;
  return types;
}

}  // namespace

bool VorlType::isA(VorlType const& other) const {
  for (auto const* type = this; type; type = type->base) {
    if (type == &other) return true;
  }
  return false;
}

Attribute const* VorlType::attribute(AttributeId id) const {
  if (id < first) return base ? base->attribute(id) : nullptr;
  std::size_t const at = id - first;
  return at < attributes.size() ? &attributes[at] : nullptr;
}

VorlType const* VorlType::find(String8 const& qualifiedName) {
  auto const found = registry().find(qualifiedName);
  return found == registry().end() ? nullptr : found->second;
}

std::vector<VorlType const*> VorlType::all() {
  std::vector<VorlType const*> types;
  for (auto const& [name, type] : registry()) types.push_back(type);
  return types;
}

Registration::Registration(std::span<VorlType const* const> types) {
  for (auto const* type : types) registry().emplace(type->qualifiedName, type);
}

}  // namespace Vorl
