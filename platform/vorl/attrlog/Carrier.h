#pragma once

#include <tuple>

#include "vorl/Entity.h"
#include "vorl/Fields.h"
#include "vorl/Table.h"

// What the stream needs to know of a member or a type, as rows for the tables of streamed types. Keys, values
// and arguments are given as they cross the stream: as bytes.

namespace Vorl::NboAttrLog {

/// Reads and changes one member of an entity, always through the entity's ordinary members.
struct Carrier {
  /// The value or the pointer under a key, or where there is no key the only one; null when a key is absent.
  void const* (*find)(void* field, std::string_view key);
  /// Moves a key on to the next of the collection, from none to the first. False at the end. Null where there
  /// is no key.
  bool (*next)(void* field, std::string& key);
  /// How many of some bytes the key takes that they begin with.
  std::size_t (*keySize)(std::string_view bytes);
  /// What a pointer refers to; null for values.
  PtrInterface* (*object)(void const* found);

  /// Calls the setter with what it takes: a value, a key and a value, or the arguments of an object, which is
  /// returned.
  Ptr<PtrInterface> (*set)(PtrInterface& owner, In& in);
  /// Sets a reference.
  void (*refer)(PtrInterface& owner, PtrInterface* object);
  /// Removes what stands under a key.
  Ptr<PtrInterface> (*remove)(PtrInterface& owner, In& in);
};

/// What a member refers to under a key, or where there is no key; null when there is nothing.
inline PtrInterface* objectUnder(PtrInterface& owner, Attribute const& attribute, std::string_view key) {
  auto const* const found = attribute.carrier->find(attribute.field(owner), key);
  return found ? attribute.carrier->object(found) : nullptr;
}

/// Makes an entity from its constructor arguments, and tells those of one.
struct Maker {
  void (*write)(Out& out, PtrInterface const& entity);
  Ptr<PtrInterface> (*make)(In& in);
};

template <class Field>
struct FieldCarrier {
  static void const* find(void* field, std::string_view) { return field; }
  static constexpr bool (*next)(void* field, std::string& key) = nullptr;
  static std::size_t keySize(std::string_view) { return 0; }
  static PtrInterface* object(void const*) { return nullptr; }
};

template <class T>
struct FieldCarrier<Ptr<T>> : FieldCarrier<void> {
  static PtrInterface* object(void const* found) { return static_cast<Ptr<T> const*>(found)->get(); }
};

template <class K, class V>
struct FieldCarrier<Table<K, V>> : FieldCarrier<V> {
  static void const* find(void* field, std::string_view key) {
    In in(key);
    return static_cast<Table<K, V> const*>(field)->find(nextValue<K>(in));
  }
  static bool next(void* field, std::string& key) {
    auto const& table = *static_cast<Table<K, V> const*>(field);
    auto const at = key.empty() ? typename Table<K, V>::Position(table) : behind(table, key);
    if (!at) return false;
    key.clear();
    Out out(key);
    out << at.key();
    return true;
  }
  static std::size_t keySize(std::string_view bytes) {
    In in(bytes);
    nextValue<K>(in);
    return bytes.size() - in.size();
  }

 private:
  static auto behind(Table<K, V> const& table, std::string_view former) {
    In in(former);
    auto const key = nextValue<K>(in);
    typename Table<K, V>::Position at(table, key);
    if (at && at.key() == key) at.advance();
    return at;
  }
};

/// In braces the arguments are read in their order.
template <class... V>
std::tuple<V...> nextValues(In& in) {
  return std::tuple<V...>{nextValue<V>(in)...};
}

template <class C, class R, class... A>
struct MemberCall {
  template <auto member>
  static Ptr<PtrInterface> call(PtrInterface& owner, In& in) {
    auto const call = [&](auto const&... arguments) -> Ptr<PtrInterface> {
      if constexpr (std::is_convertible_v<R, Ptr<PtrInterface>>) {
        return (static_cast<C&>(owner).*member)(arguments...);
      } else {
        (static_cast<C&>(owner).*member)(arguments...);
        return {};
      }
    };
    return std::apply(call, nextValues<std::remove_cvref_t<A>...>(in));
  }
};

template <class C, class R, class... A>
MemberCall<C, R, A...> memberCall(R (C::*)(A...));

template <auto set>
struct Setter {
  static constexpr auto call = decltype(memberCall(set))::template call<set>;
  static constexpr void (*refer)(PtrInterface& owner, PtrInterface* object) = nullptr;
};

template <class C, class T, void (C::*set)(Ptr<T> const&)>
struct Setter<set> {
  static constexpr Ptr<PtrInterface> (*call)(PtrInterface& owner, In& in) = nullptr;
  static void refer(PtrInterface& owner, PtrInterface* object) {
    (static_cast<C&>(owner).*set)(static_cast<T*>(object));
  }
};

template <auto remove>
constexpr auto removerCall = decltype(memberCall(remove))::template call<remove>;
template <>
inline constexpr Ptr<PtrInterface> (*removerCall<nullptr>)(PtrInterface&, In&) = nullptr;

template <class C, class Field>
Plain<Field> fieldType(Field C::*);

/// The field of a member, its setter and, where something can be removed, its remover.
template <auto field, auto set, auto remove = nullptr>
constexpr Carrier carrier = {
    FieldCarrier<decltype(fieldType(field))>::find,
    FieldCarrier<decltype(fieldType(field))>::next,
    FieldCarrier<decltype(fieldType(field))>::keySize,
    FieldCarrier<decltype(fieldType(field))>::object,
    Setter<set>::call,
    Setter<set>::refer,
    removerCall<remove>,
};

/// An entity and the readers of its constructor arguments, in their order.
template <class C, auto... readers>
constexpr Maker maker = {
    [](Out& out, PtrInterface const& entity) {
      (void)(out << ... << (static_cast<C const&>(entity).*readers)());
    },
    [](In& in) -> Ptr<PtrInterface> {
      auto const make = [](auto const&... arguments) { return create<C>(arguments...); };
      return std::apply(
          make, nextValues<std::remove_cvref_t<decltype((std::declval<C const&>().*readers)())>...>(in));
    },
};

}  // namespace Vorl::NboAttrLog
