/*
 * Holds the parts of the member functions that need no template: tying a child to its owner,
 * untying it, and building the texts of two refusals. Both attach and detach tell entities from
 * other objects by the runtime type.
 */
#include "vorl/Members.h"

namespace Vorl {

namespace {

Entity* asEntity(PtrInterface& object) {
  return object.fwkType().isA(Entity::vorlType) ? static_cast<Entity*>(&object) : nullptr;
}

}  // namespace

void attach(PtrInterface& owner, Attribute const& attribute, PtrInterface& child) {
  auto* const entity = asEntity(child);
  if (!entity) return;
  // The attribute id is set even when the owner is no entity and no parent follows.
  entity->parentAttrIdIs(attribute.id);
  if (auto* const parent = asEntity(owner)) entity->parentIs(parent);
}

void detach(PtrInterface& child) {
  auto* const entity = asEntity(child);
  entity ? entity->parentIs(nullptr) : child.hasNotificationActiveIs(false);
}

void Difference::refuse(PtrInterface const& held) const {
  String8 what = "pointer interface";
  if (held.fwkType().isA(Entity::vorlType)) {
    what = "entity with name " + valueToStrep(static_cast<Entity const&>(held).name());
  }
  // With _a held as 1 and asked for as 2, the text names 2 as the different value and 1 as the
  // current one.
  throw NameInUseException("Reinstantiating the " + what + " where constructor parameter attribute _" +
                           parameter_ + " has a different value of " + asked_ +
                           " than the current value of " + held_ + " not allowed");
}

void refuseNull(PtrInterface const& owner, Attribute const& attribute) {
  String8 const name = attribute.name;
  throwRangeException("null _" + name + " parameter to mutator for " + owner.fwkType().qualifiedName +
                      "::" + name + " not allowed\"");
}

}  // namespace Vorl
