#pragma once

#include <iterator>
#include <tuple>

#include "vorl/Entity.h"
#include "vorl/Table.h"

// What the generated members of entities and machines do. Each function gets the object, the row of
// the member and its field, changes the field and announces the change.

namespace Vorl {

/// Walks a collection in its order, also from a key on. Holds the object that the collection belongs to, and
/// keeps its entry readable when that is removed. `Shown` is what it gives: the value, or a pointer that may
/// only read.
template <class K, class V, class Shown = V>
class Iterator {
 public:
  struct Item {
    K key;
    Shown value;
  };

  template <class... From>
  Iterator(PtrInterface const& owner, Table<K, V> const& table, From const&... from)
      : owner_(&owner), position_(table, from...) {}

  explicit operator bool() const { return bool(position_); }
  K key() const { return position_.key(); }
  Shown value() const { return position_.value(); }
  Item operator*() const { return {key(), value()}; }
  Iterator& operator++() {
    position_.advance();
    return *this;
  }

  Iterator begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return !*this; }

 private:
  Ptr<PtrInterface const> owner_;
  typename Table<K, V>::Position position_;
};

// a : V, a : ref T

template <class V>
void valueIs(PtrInterface const& owner, Attribute const& attribute, V& field, V const& value) {
  if (field == value) return;
  field = value;
  owner.vorlNotify(attribute);
}

template <class V>
V valueInc(PtrInterface const& owner, Attribute const& attribute, V& field, V step) {
  V const value = field + step;
  valueIs(owner, attribute, field, value);
  return value;
}

// a : V[K], a : ref T[K]

template <class K, class V>
void valuesIs(PtrInterface const& owner, Attribute const& attribute, Table<K, V>& values, K const& key,
              V const& value) {
  if (auto* const held = values.find(key)) {
    if (*held == value) return;
    *held = value;
  } else {
    values.insert(key, value);
  }
  owner.vorlNotify(attribute, &key);
}

/// A step of 0 makes the entry of an absent key, but nobody hears of it.
template <class K, class V>
V valuesInc(PtrInterface const& owner, Attribute const& attribute, Table<K, V>& values, K const& key,
            V step) {
  if (!values.find(key)) values.insert(key, V());
  V const value = *values.find(key) + step;
  valuesIs(owner, attribute, values, key, value);
  return value;
}

template <class K, class V>
V valuesDel(PtrInterface const& owner, Attribute const& attribute, Table<K, V>& values, K const& key) {
  U32 const before = values.size();
  V const removed = values.erase(key);
  if (values.size() != before) owner.vorlNotify(attribute, &key);
  return removed;
}

/// Removes whatever an owner's DelAll is asked for, entry by entry, each announced.
template <class K, class V, class Del>
void delAll(PtrInterface const& owner, Table<K, V> const& values, Del const& del) {
  Ptr<PtrInterface const> const self(&owner);
  for (typename Table<K, V>::Position position(values); position; position.advance()) del(position.key());
}

// a : T, a : T[K]: objects that are made and owned here

/// The first of the arguments that a held object was asked for with and not made from.
class Difference {
 public:
  template <class V>
  void test(char const* parameter, V const& asked, V const& held) {
    if (parameter_ || asked == held) return;
    parameter_ = parameter;
    asked_ = valueToStrep(asked);
    held_ = valueToStrep(held);
  }
  /// Of an argument that may be left out.
  template <class V>
  void testOptional(V const& asked, V const& held) {
    isOptional_ = isOptional_ || !(asked == held);
  }

  explicit operator bool() const { return parameter_; }
  bool isAny() const { return parameter_ || isOptional_; }
  [[noreturn]] void refuse(PtrInterface const& held) const;

 private:
  char const* parameter_ = nullptr;
  bool isOptional_ = false;
  String8 asked_, held_;
};

/// Hands a held machine the entity that it is to serve, which comes first among its arguments. It follows
/// that one at once.
template <class T, class... Arguments>
void serve(T& held, Arguments const&... arguments) {
  if constexpr (std::is_base_of_v<PtrInterface::NotifieeConst, T>) {
    held.notifierIs(std::get<0>(std::tie(arguments...)));
  }
}

/// Entities stand below the entity that owns them. Those of a machine have no parent.
void attach(PtrInterface& owner, Attribute const& attribute, PtrInterface& child);
/// Entities lose their parent, machines their notifications.
void detach(PtrInterface& child);

template <class T, class... Arguments>
Ptr<T> newChild(PtrInterface& owner, Attribute const& attribute, Arguments const&... arguments) {
  Ptr<PtrInterface> const self(&owner);  // what the child starts may let go of its owner
  auto const child = create<T>(arguments...);
  attach(owner, attribute, *child);
  return child;
}

/// Keeps what was made from the same arguments; else it is replaced once its successor is complete. A machine
/// that is replaced is only let go of: while someone holds it, it goes on.
template <class T, class... Arguments>
Ptr<T> childIs(PtrInterface& owner, Attribute const& attribute, Ptr<T>& field,
               Arguments const&... arguments) {
  Ptr<PtrInterface> const self(&owner);
  if (auto const held = field) {
    serve(*held, arguments...);  // which may empty the field
    if (!held->vorlDifference(arguments...)) return held;
  }
  auto const child = newChild<T>(owner, attribute, arguments...);
  if (field && std::is_base_of_v<Entity, T>) detach(*field);
  field = child;
  owner.vorlNotify(attribute);
  return child;
}

template <class T>
Ptr<T> childDel(PtrInterface& owner, Attribute const& attribute, Ptr<T>& field) {
  if (!field) return {};
  auto const removed = std::exchange(field, {});
  detach(*removed);
  owner.vorlNotify(attribute);
  return removed;
}

template <class K>
Ptr<PtrInterface> enter(PtrInterface& owner, Attribute const& attribute, Objects<K>& children, K const& key,
                        Ptr<PtrInterface> const& child) {
  // The child's start may have led here already.
  if (auto const made = children.get(key)) return made;
  attach(owner, attribute, *child);
  children.insert(key, child);
  return child;
}

template <class T, class K, class... Arguments>
Ptr<T> newChildren(PtrInterface& owner, Attribute const& attribute, Table<K, Ptr<T>>& children, K const& key,
                   Arguments const&... arguments) {
  Ptr<PtrInterface> const self(&owner);
  return Ptr<T>::of(enter<K>(owner, attribute, children, key, create<T>(arguments...)));
}

template <class T, class K, class... Arguments>
Ptr<T> childrenIs(PtrInterface& owner, Attribute const& attribute, Table<K, Ptr<T>>& children, K const& key,
                  Arguments const&... arguments) {
  Ptr<PtrInterface> const self(&owner);
  if (auto const held = children.get(key)) {
    serve(*held, arguments...);
    if (auto const difference = held->vorlDifference(arguments...)) difference.refuse(*held);
    return held;
  }
  auto const child = newChildren(owner, attribute, children, key, arguments...);
  owner.vorlNotify(attribute, &key);
  return child;
}

template <class K>
Ptr<PtrInterface> remove(PtrInterface& owner, Attribute const& attribute, Objects<K>& children,
                         K const& key) {
  auto const removed = children.erase(key);
  if (!removed) return {};
  detach(*removed);
  owner.vorlNotify(attribute, &key);
  return removed;
}

template <class T, class K>
Ptr<T> childrenDel(PtrInterface& owner, Attribute const& attribute, Table<K, Ptr<T>>& children,
                   K const& key) {
  return Ptr<T>::of(remove<K>(owner, attribute, children, key));
}

/// As childIs, but nothing is left of one that was made from other arguments when its successor is made.
template <class T, class... Arguments>
Ptr<T> childAnew(PtrInterface& owner, Attribute const& attribute, Ptr<T>& field,
                 Arguments const&... arguments) {
  Ptr<PtrInterface> const self(&owner);
  if (field && field->vorlDifference(arguments...).isAny()) childDel(owner, attribute, field);
  return childIs(owner, attribute, field, arguments...);
}

/// As childrenIs, but one that was made from other arguments gives way.
template <class T, class K, class... Arguments>
Ptr<T> childrenAnew(PtrInterface& owner, Attribute const& attribute, Table<K, Ptr<T>>& children, K const& key,
                    Arguments const&... arguments) {
  Ptr<PtrInterface> const self(&owner);
  auto const held = children.get(key);
  if (held && held->vorlDifference(arguments...).isAny()) childrenDel(owner, attribute, children, key);
  return childrenIs(owner, attribute, children, key, arguments...);
}

// Watchers: of inputs, of references, and of every entry of a collection

/// The watcher that an owner is made with.
template <class W, class Owner>
Ptr<W> watching(Owner* owner, PtrInterface const* watched) {
  auto const watcher = Ptr<W>::adopted(new W(owner));
  watcher->vorlNotifierIs(watched);
  return watcher;
}

/// What a watcher watches, to be read at once: it is not counted. None reads as empty.
template <class W>
auto const& watched(W const& watcher) {
  using T = std::remove_cvref_t<decltype(*watcher.notifier())>;
  auto const* const notifier = watcher.vorlNotifier();
  return notifier ? static_cast<T const&>(*notifier) : T::vorlMissing();
}

/// "null _a parameter to mutator for M::a not allowed": nothing can stand there.
[[noreturn]] void refuseNull(PtrInterface const& owner, Attribute const& attribute);

/// Has an entry watched: by the watcher of its key, which moves to it, or by a new one. Who is retired
/// watches nothing new.
template <class W, class K, class Owner, class T>
void watchersIs(Owner& owner, Table<K, Ptr<W>>& watchers, K const& key, Ptr<T> const& entry) {
  if (owner.vorlIsZombie()) return;
  Ptr<Owner> const self(&owner);
  auto watcher = watchers.get(key);
  if (!watcher) {
    watcher = watching<W>(&owner, nullptr);
    watchers.insert(key, watcher);
  }
  watcher->vorlEntryIs(entry.get());
}

/// Ends the watching of an entry and says which it was.
template <class W, class K>
auto watchersDel(Table<K, Ptr<W>>& watchers, K const& key) {
  decltype(std::declval<W>().notifier()) entry;
  if (Ptr<W> const removed = watchers.erase(key)) {
    entry = removed->notifier();
    removed->vorlOwnerParts();
  }
  return entry;
}

// Copies

/// Copies the value of a key, or its absence; in a set, false is absence.
template <class Iterator, class K, class Set, class Del>
void copyValue(Iterator const& at, K const& key, Set const& set, Del const& del) {
  bool isThere = at && at.key() == key;
  if constexpr (std::is_same_v<decltype(at.value()), bool>) isThere = isThere && at.value();
  isThere ? set(at.value()) : void(del());
}

}  // namespace Vorl
