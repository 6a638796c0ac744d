#pragma once

#include <random>

#include "vorl/Contents.h"
#include "vorl/Entity.h"
#include "vorl/attrlog/Carrier.h"

namespace Vorl::NboAttrLog {

/// Makes and changes entities of whatever streamed type at random, through their ordinary members.
class Gardener {
 public:
  explicit Gardener(U32 seed) : random_(seed) {}

  U32 upTo(U32 last) { return std::uniform_int_distribution<U32>(0, last)(random_); }

  static std::vector<VorlType const*> types() {
    auto types = VorlType::all();
    std::erase_if(types, [](auto const* type) { return !type->maker; });
    return types;
  }

  /// An entity of that name. Null for types that have another key.
  Ptr<Entity> make(VorlType const& type, Name const& name) {
    String8 bytes;
    Out out(bytes);
    out << name;
    bytes.resize(100);
    In in(bytes);
    try {
      auto const made = type.maker->make(in);
      Ptr<Entity> const entity = static_cast<Entity*>(made.get());
      return entity->name() == name ? entity : nullptr;
    } catch (RangeException const&) {
      return nullptr;
    }
  }

  /// Sets an attribute to something, or an entry of a collection.
  void set(PtrInterface& entity, Attribute const& attribute) {
    auto const& carrier = *attribute.carrier;
    if (carrier.refer) return carrier.refer(entity, any(entity, *attribute.holds).get());
    for (;;) {
      auto const bytes = something();
      In in(bytes), key(bytes), again(bytes);
      try {
        carrier.set(entity, in);
        return;
      } catch (RangeException const&) {
      } catch (NameInUseException const&) {
        carrier.remove(entity, key);
        carrier.set(entity, again);
        return;
      }
    }
  }

  /// Changes, adds or removes something of an entity or of one below it.
  void work(PtrInterface& entity) {
    auto const child = any(entity, Entity::vorlType);
    if (child && upTo(3)) return work(*child);
    std::vector<Attribute const*> attributes;
    entity.fwkType().forEachAttribute([&](Attribute const& attribute) {
      if (attribute.carrier) attributes.push_back(&attribute);
    });
    auto const& attribute = *attributes[upTo(attributes.size() - 1)];
    if (!attribute.carrier->remove || upTo(2)) return set(entity, attribute);
    std::string key;
    auto const next = attribute.carrier->next;
    while (next && next(attribute.field(entity), key) && upTo(3)) {
    }
    In in(key);
    if (!next || !key.empty()) attribute.carrier->remove(entity, in);
  }

  /// Has every reference name something that is there, or nothing.
  void settle(PtrInterface& entity) {
    entity.fwkType().forEachAttribute([&](Attribute const& attribute) {
      if (attribute.kind == Attribute::Kind::reference) set(entity, attribute);
      if (!attribute.isOwner()) return;
      attribute.walk(attribute.field(entity),
                     [&](void const*, void const*, PtrInterface* object) { settle(*object); });
    });
  }

  /// One of the entities of that type that stand in the collections of another, or null.
  Ptr<PtrInterface> any(PtrInterface& entity, VorlType const& type) {
    std::vector<PtrInterface*> found = {nullptr};
    entity.fwkType().forEachAttribute([&](Attribute const& attribute) {
      if (!attribute.isOwner()) return;
      attribute.walk(attribute.field(entity), [&](void const*, void const*, PtrInterface* object) {
        if (object->fwkType().isA(type)) found.push_back(object);
      });
    });
    return found[upTo(found.size() - 1)];
  }

 private:
  /// Reads as a small or a middling value of most types, and as a key that others have too.
  String8 something() {
    String8 bytes;
    Out out(bytes);
    if (upTo(1)) out << String8("Ethernet" + std::to_string(upTo(3)));
    if (!upTo(30)) out << String8(std::string(upTo(60000), 'x'));
    while (bytes.size() < 200) bytes += static_cast<char>(upTo(3) ? 0 : upTo(2));
    return bytes;
  }

  std::mt19937 random_;
};

}  // namespace Vorl::NboAttrLog
