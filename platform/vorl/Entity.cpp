/*
 * Describes Entity to the type system and writes entities as text for paths and traces. A path is
 * built by recursion through the parents up to the root.
 */
#include "vorl/Entity.h"

#include "vorl/Tables.h"

namespace Vorl {

constexpr Form forms[] = {formRow<&Entity::name>("name", "")};
constinit VorlType const Entity::vorlType = {.name = "Entity",
                                             .qualifiedName = "Vorl::Entity",
                                             .kind = VorlType::Kind::entity,
                                             .base = &PtrInterface::vorlType,
                                             .first = 258,
                                             .forms = forms};

Entity const& Entity::vorlMissing() {
  static auto const& missing = *new Entity();
  return missing;
}

// An entity "b" under a root "a" gives "/a/b"; a root without a name gives "/", and its child "b"
// then "//b".
String8 Entity::fullName() const { return (parent_ ? parent_->fullName() : String8()) + "/" + name(); }

String8 valueToStrep(PtrInterface const* object) {
  if (!object) return "None";
  String8 const type = object->fwkType().qualifiedName;
  // Objects that are no entities have no path, and the cast below is valid only after this check.
  if (!object->fwkType().isA(Entity::vorlType)) return type;
  return type + "(" + valueToStrep(static_cast<Entity const*>(object)->fullName()) + ")";
}

}  // namespace Vorl
