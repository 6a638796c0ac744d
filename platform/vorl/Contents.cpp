#include "vorl/Contents.h"

#include <utility>

#include "vorl/Entity.h"

namespace Vorl {

namespace {

void eraseAll(String8& text, std::string_view begin, std::string_view end) {
  for (std::size_t at; (at = text.find(begin)) != String8::npos;) {
    text.erase(at, text.find(end, at + begin.size()) + end.size() - at);
  }
}

/// The text form of a value without what is there for its reader only.
String8 bare(String8 text) {
  eraseAll(text, "Value('", "', ** ");
  for (std::size_t at; (at = text.find("})")) != String8::npos;) text.erase(at + 1, 1);
  std::erase(text, '\'');
  return text;
}

/// What a reference to an object tells: its name or the first of the values that it was made with.
String8 keyOf(PtrInterface& object) {
  String8 key;
  object.fwkType().forEachAttribute([&](Attribute const& attribute) {
    if (attribute.kind != Attribute::Kind::fixed || !key.empty()) return;
    key = bare(attribute.value->text(attribute.field(object)));
  });
  bool const isNamed = object.fwkType().isA(Entity::vorlType) && !static_cast<Entity&>(object).name().empty();
  return isNamed ? static_cast<Entity&>(object).name() : key;
}

/// Adds the members of an object. The key that it stands under is told by its place.
void add(Contents& contents, String8 const& place, String8 const& ownKey, PtrInterface& object) {
  auto const addMember = [&](Attribute const& attribute) {
    if (!attribute.walk) return;
    auto const addEntry = [&](void const* key, void const* value, PtrInterface* held) {
      auto const keyText = key ? bare(attribute.key->text(key)) : String8();
      auto const at = place + attribute.name + (key ? "[" + keyText + "]" : "");
      if (!held) {
        auto const text = bare(attribute.value->text(value));
        bool const isImplied = attribute.kind == Attribute::Kind::fixed && text == ownKey;
        bool const isAbsent = key ? text == "False" : attribute.value->isDefault(value);
        if (!isImplied && !isAbsent) contents[at] = text;
      } else if (attribute.isOwner()) {
        contents[at] = "";
        add(contents, at + ".", keyText, *held);
      } else {
        contents[at] = keyOf(*held);
      }
    };
    attribute.walk(attribute.field(object), addEntry);
  };
  object.fwkType().forEachAttribute(addMember);
}

}  // namespace

Contents contentsOf(Ptr<PtrInterface const> const& object) {
  Contents contents;
  auto* const top = const_cast<PtrInterface*>(object.get());
  if (top) add(contents, "", keyOf(*top), *top);
  return contents;
}

}  // namespace Vorl
