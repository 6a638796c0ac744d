/*
 * Turns pointers to members into constexpr Attribute and Form records, whose function pointers
 * work on untyped fields, keys and arguments. MemberOf takes the class and the type out of a
 * member pointer, and from these the templates make the functions that find a field, call its
 * hook, walk its entries, and visit or empty what it holds. The row functions then only gather the
 * instances for one member. The casts check nothing at run time, so object, key and field must be
 * of the types the row was made for.
 */
#pragma once

#include "vorl/Members.h"

// Rows for the tables of generated types. Everything about a row follows from its field and its hook.

namespace Vorl {

// Defined only for pointers to members, so anything else fails to compile. It serves hooks too:
// for a member function, M is the function type and Class is still its class.
template <class>
struct MemberOf;
template <class C, class M>
struct MemberOf<M C::*> {
  using Class = C;
  using Type = M;
};

// Has no general definition, so valuesRow compiles only for a collection, and objectRow can ask
// whether a field has keys.
template <class>
struct Collected;
template <class K, class V>
struct Collected<Table<K, V>> {
  using Key = K;
  using Value = V;
};

template <auto member>
void* fieldOf(PtrInterface& object) {
  auto& field = static_cast<typename MemberOf<decltype(member)>::Class&>(object).*member;
  // A field declared const, as one behind fixedRow may be, gives a const reference that would not
  // convert to void*, so the const is cast away.
  return &plain(const_cast<std::remove_cvref_t<decltype(field)>&>(field));
}

/// Calls a hook, with the key if it takes one. What is only used inside a machine has none.
template <auto hook>
constexpr void callHook(PtrInterface::NotifieeConst& notifiee, void const* key) {
  // With nullptr as hook the body is dropped, and the row still gets a function that can be called
  // and does nothing.
  if constexpr (!std::is_null_pointer_v<decltype(hook)>) {
    using Class = typename MemberOf<decltype(hook)>::Class;
    // The parameters are deduced from the hook's own type. A hook without parameters never reads
    // key, which may then be null. One that takes a U32 const& has key read as a U32 const*, so
    // key must point to one. The hook must return void and not be const.
    auto const call = [&]<class... Key>(void (Class::*)(Key...)) {
      (static_cast<Class&>(notifiee).*hook)(*static_cast<std::remove_reference_t<Key> const*>(key)...);
    };
    call(hook);
  }
}

template <class T>
void visitOne(Attribute const& attribute, void* field, Holding::Visit visit, void const* context) {
  // Visits through a copy of the Ptr, so a visit that changes the field does not change what held
  // refers to. An empty field is passed over.
  if (Ptr<T> const held = *static_cast<Ptr<T>*>(field)) visit(*held, attribute, context);
}

// Unlike visitOne, this dereferences each value without a test, so the collection must hold no
// empty entries.
template <class K>
void visitAll(Attribute const& attribute, void* field, Holding::Visit visit, void const* context) {
  for (typename Objects<K>::Position at(*static_cast<Objects<K>*>(field)); at; at.advance()) {
    visit(*at.value(), attribute, context);
  }
}

template <class T>
void emptyOne(PtrInterface& owner, Attribute const& attribute, void* field) {
  childDel(owner, attribute, *static_cast<Ptr<T>*>(field));
}

template <class K>
void emptyAll(PtrInterface& owner, Attribute const& attribute, void* field) {
  auto& children = *static_cast<Objects<K>*>(field);
  // delAll decides which keys go and when; the lambda supplies the owner and attribute that remove
  // needs for each.
  delAll(owner, children, [&](K const& key) { remove(owner, attribute, children, key); });
}

// Chosen by the field's type, one object or objects by key. A watcher has no function to empty it,
// so code that empties through a Holding must test for null. The constants are static because rows
// keep their address.
template <class Field>
struct HoldingOf;
template <class T>
struct HoldingOf<Ptr<T>> {
  static constexpr Holding owned = {visitOne<T>, emptyOne<T>};
  static constexpr Holding watcher = {visitOne<T>, nullptr};
};
template <class K>
struct HoldingOf<Objects<K>> {
  static constexpr Holding owned = {visitAll<K>, emptyAll<K>};
  static constexpr Holding watcher = {visitAll<K>, nullptr};
};

// A visit gets either a value or an object, and nullptr for the other. This form passes the value;
// the overload for Ptr is more specialized, wins for objects, and leaves out empty pointers.
template <class V>
void walkEntry(void const* key, V const& value, Attribute::Visit const& visit) {
  visit(key, &value, nullptr);
}
template <class T>
void walkEntry(void const* key, Ptr<T> const& object, Attribute::Visit const& visit) {
  if (object) visit(key, nullptr, const_cast<std::remove_const_t<T>*>(object.get()));
}

template <class Field>
struct Walk {
  // A single field has no key, so visit receives nullptr for it.
  static void walk(void const* field, Attribute::Visit const& visit) {
    walkEntry(nullptr, *static_cast<Field const*>(field), visit);
  }
};
template <class K, class V>
struct Walk<Table<K, V>> {
  static void walk(void const* field, Attribute::Visit const& visit) {
    for (typename Table<K, V>::Position at(*static_cast<Table<K, V> const*>(field)); at; at.advance()) {
      // The key handed to visit is this local copy, so its address is good only until visit
      // returns.
      K const key = at.key();
      walkEntry(&key, at.value(), visit);
    }
  }
};
// Selects by the Plain form of the member's type, in step with the plain() that fieldOf applies to
// the field.
template <auto member>
constexpr auto walkOf = Walk<Plain<typename MemberOf<decltype(member)>::Type>>::walk;

template <auto member, auto hook>
constexpr Attribute valueRow(AttributeId id, char const* name, NboAttrLog::Carrier const* carrier = nullptr) {
  using V = typename MemberOf<decltype(member)>::Type;
  return {.id = id,
          .name = name,
          .kind = Attribute::Kind::value,
          .value = &valueType<V>,
          .field = fieldOf<member>,
          .hook = callHook<hook>,
          .walk = walkOf<member>,
          .carrier = carrier};
}

template <auto member, auto hook>
constexpr Attribute valuesRow(AttributeId id, char const* name,
                              NboAttrLog::Carrier const* carrier = nullptr) {
  using Field = Collected<typename MemberOf<decltype(member)>::Type>;
  // For a Table<U32, String8>, key describes U32 and value describes String8.
  return {.id = id,
          .name = name,
          .kind = Attribute::Kind::values,
          .value = &valueType<typename Field::Value>,
          .key = &valueType<typename Field::Key>,
          .field = fieldOf<member>,
          .hook = callHook<hook>,
          .walk = walkOf<member>,
          .carrier = carrier};
}

/// Given when the object is made: it never changes, so it has no hook.
template <auto member>
constexpr Attribute fixedRow(AttributeId id, char const* name) {
  using V = std::remove_const_t<typename MemberOf<decltype(member)>::Type>;
  // V has lost the field's const, so a U32 const field is described by the same valueType as a U32
  // one.
  return {.id = id,
          .name = name,
          .kind = Attribute::Kind::fixed,
          .value = &valueType<V>,
          .field = fieldOf<member>,
          .walk = walkOf<member>};
}

/// An object, or objects by key.
template <Attribute::Kind kind, auto member, auto hook>
constexpr Attribute objectRow(AttributeId id, char const* name, VorlType const& holds,
                              NboAttrLog::Carrier const* carrier = nullptr) {
  using Field = typename MemberOf<decltype(member)>::Type;
  using Kind = Attribute::Kind;
  Attribute row = {.id = id,
                   .name = name,
                   .kind = kind,
                   .holds = &holds,
                   .field = fieldOf<member>,
                   .hook = callHook<hook>,
                   .walk = walkOf<member>,
                   .carrier = carrier};
  // Only children are owned through the row. Any other kind keeps the default holding, even if its
  // field has the same type.
  if constexpr (kind == Kind::child || kind == Kind::children) row.holding = &HoldingOf<Plain<Field>>::owned;
  // For a field that is not a collection, Collected has no Key, the requires is false, and the
  // row's key keeps its default.
  if constexpr (requires { typename Collected<Field>::Key; })
    row.key = &valueType<typename Collected<Field>::Key>;
  return row;
}

/// Watchers, of one input or reference or by key, which nobody else hears of.
template <Attribute::Kind kind, auto member>
constexpr Attribute watcherRow(AttributeId id, char const* name) {
  using Field = std::remove_const_t<typename MemberOf<decltype(member)>::Type>;
  return {.id = id,
          .name = name,
          .kind = kind,
          .field = fieldOf<member>,
          .holding = &HoldingOf<Plain<Field>>::watcher};
}

// Sets nothing but id, name and kind, so a reader of rows has to look at the kind before it uses a
// field or a walk.
constexpr Attribute inputRow(AttributeId id, char const* name) {
  return {.id = id, .name = name, .kind = Attribute::Kind::input};
}

constexpr Attribute operationRow(AttributeId id, char const* name) {
  return {.id = id, .name = name, .kind = Attribute::Kind::operation};
}

// Adapts a member function to one common form that takes an array of Generic. The array must have
// at least as many elements as the function has parameters, since no count is passed along to
// check.
template <class C, class R, class... A>
struct Signature {
  template <auto function, std::size_t... at>
  static Generic call(PtrInterface& object, Generic const* arguments, std::index_sequence<at...>) {
    auto const result = [&]() -> R {
      // Each argument is read as its bare type, so a String8 const& parameter asks its Generic for
      // a String8.
      return (static_cast<C&>(object).*function)(arguments[at].template as<std::remove_cvref_t<A>>()...);
    };
    // A void result cannot be returned as a value, so an empty Generic stands in for it.
    if constexpr (std::is_void_v<R>) {
      result();
      return {};
    } else {
      return result();
    }
  }
  template <auto function>
  static Generic call(PtrInterface& object, Generic const* arguments) {
    // Numbers the parameters: three of them give the indices 0, 1 and 2 for arguments[at].
    return call<function>(object, arguments, std::index_sequence_for<A...>());
  }
};

// Never defined, because formRow uses it only inside decltype. The two overloads give const and
// other functions the same Signature.
template <class C, class R, class... A>
Signature<C, R, A...> signatureOf(R (C::*)(A...));
template <class C, class R, class... A>
Signature<C, R, A...> signatureOf(R (C::*)(A...) const);

template <class C, class R, class... A>
constexpr bool isConst(R (C::*)(A...)) {
  return false;
}
template <class C, class R, class... A>
constexpr bool isConst(R (C::*)(A...) const) {
  return true;
}

/// A member function as it is called by name.
template <auto function>
constexpr Form formRow(char const* name, char const* parameters) {
  // The parameters text is stored as given; nothing compares it with the function's real
  // signature.
  return {name, parameters, isConst(function), decltype(signatureOf(function))::template call<function>};
}

}  // namespace Vorl
