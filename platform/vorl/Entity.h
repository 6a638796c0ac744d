#pragma once

#include "vorl/Notifiee.h"
#include "vorl/Type.h"

namespace Vorl {

/// An object of the data model: it has a name or a key, stands in a tree and tells its watchers of every
/// change.
class Entity : public PtrInterface {
 public:
  class NotifieeConst;

  /// Empty for an entity that has a key of its own.
  Name const& name() const { return name_; }
  Name const& vorlKey() const { return name(); }

  /// The parent does not count as a reference; it takes leave of its children before it goes.
  Entity* parent() const { return parent_; }
  AttributeId parentAttrId() const { return parentAttrId_; }
  void parentAttrIdIs(AttributeId parentAttrId) { parentAttrId_ = parentAttrId; }
  void parentIs(Entity* parent) { parent_ = parent; }

  /// The names from the root on, with a slash before each.
  String8 fullName() const;

  VorlType const& fwkType() const override { return vorlType; }
  static VorlType const& _fwkType() { return vorlType; }
  static VorlType const vorlType;
  static Entity const& vorlMissing();

 protected:
  explicit Entity(Name const& name = {}) : name_(name) {}

 private:
  Name name_;
  Entity* parent_ = nullptr;
  AttributeId parentAttrId_ = 0;
};

class Entity::NotifieeConst : public PtrInterface::NotifieeConst {
 public:
  using PtrInterface::NotifieeConst::NotifieeConst;

  VorlType const& vorlNotifierType() const override { return Entity::vorlType; }
  /// The notifier's, or empty.
  Name name() const { return vorlNotifier() ? static_cast<Entity const*>(vorlNotifier())->name() : Name(); }

 protected:
  NotifieeConst() = default;
};

/// For traces: which object a pointer stands for.
String8 valueToStrep(PtrInterface const* object);
template <class T>
String8 valueToStrep(Ptr<T> const& object) {
  return valueToStrep(static_cast<PtrInterface const*>(object.get()));
}
template <class T>
std::ostream& operator<<(std::ostream& stream, Ptr<T> const& object) {
  return stream << valueToStrep(object);
}

}  // namespace Vorl
