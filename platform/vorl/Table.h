#pragma once

#include <memory>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

#include "vorl/Place.h"
#include "vorl/Ptr.h"
#include "vorl/Types.h"

namespace Vorl {

/// What a table does with entries of whatever type. An entry begins with its key.
struct EntryType {
  U32 size;
  int (*compare)(void const* key, void const* other);  ///< as memcmp does
  void (*copy)(void* to, void const* entry);
  void (*move)(void* to, void* entry);  ///< leaves nothing behind
  void (*destroy)(void* entry);
};

/// Entries of one type, in ascending place, then key: what is the same for all tables.
///
/// They stand in blocks of up to 64. So a change moves no more of them, however many there are and whoever
/// chose the keys, and a walk reads memory block by block.
class Entries {
 public:
  class Position;

  U32 size() const { return size_; }

 protected:
  explicit Entries(EntryType const& type) : type_(&type) {}
  Entries(Entries const& other) : type_(other.type_) { *this = other; }
  Entries& operator=(Entries const& other);
  ~Entries() { clear(); }

  /// Null when absent.
  void* find(U32 place, void const* key) const;
  /// Room for an entry whose key is not in the table. It must be made there at once.
  void* insert(U32 place, void const* key);
  /// Moves an entry out. False when there is none.
  bool erase(U32 place, void const* key, void* to);

 private:
  struct Block;
  struct Part {
    U32 place;  ///< of its first entry
    Block* block;
  };
  struct Parts : std::vector<Part> {
    using vector::vector;
    std::ptrdiff_t density = 0;  ///< how many there are for 2^32 places, on the whole
  };
  struct Spot {
    std::size_t part;
    U32 at;
    bool isFound;
  };

  U32 blocks() const { return parts_ ? parts_->size() : block_ != nullptr; }
  Block& block(std::size_t part) const { return parts_ ? *(*parts_)[part].block : *block_; }
  std::size_t partOf(U32 place, void const* key) const;
  Spot spotOf(U32 place, void const* key) const;
  void beginAnew(std::size_t part);
  void makeRoom(Spot const& spot);
  void shrink(std::size_t part);
  void resize(U32 capacity);
  void share(std::size_t part, U32 wanted);
  void clear();
  void leave();

  EntryType const* type_;
  U32 size_ = 0;
  mutable U32 latest_ = 0;        ///< part that was looked into
  Block* block_ = nullptr;        ///< the only one
  std::unique_ptr<Parts> parts_;  ///< when there are several
  mutable Position* positions_ = nullptr;
};

/// Stands on an entry or at the end. Once something is inserted or removed it shows the entry as it was then,
/// and advancing goes on behind its place. The table must outlive its positions.
class Entries::Position {
 public:
  /// On the first entry.
  explicit Position(Entries const& entries);
  Position(Position const& other);
  Position& operator=(Position const&) = delete;
  ~Position();

  explicit operator bool() const { return entry_; }
  void const* entry() const { return entry_; }

  void advance() {
    if (!behind_) return next();
    --behind_;
    entry_ = slots_ + *++slot_ * entries_.type_->size;
  }

 protected:
  /// On the entry of a key or, when there is none, on what follows its place.
  Position(Entries const& entries, U32 place, void const* key);

 private:
  friend class Entries;

  void enter();
  void next();
  void settle(std::size_t part, U32 at);
  void leave();
  void take(void const* entry, U32 place);
  void drop();

  Entries const& entries_;
  void const* entry_ = nullptr;
  bool hasLeft_ = false;  ///< the entry is a copy of its own
  U32 place_ = 0;         ///< of that

  // Where it stands otherwise.
  std::size_t part_ = 0;
  char const* slots_ = nullptr;  ///< of its block
  U8 const* slot_ = nullptr;     ///< number of its own, in order
  U32 behind_ = 0;               ///< how many follow in the block

  Position* next_ = nullptr;
  Position* previous_ = nullptr;
};

template <class K, class V>
struct Entry {
  K key;
  V value;

  static int compare(void const* key, void const* other) {
    auto const &one = *static_cast<K const*>(key), &two = *static_cast<K const*>(other);
    return one == two ? 0 : one < two ? -1 : 1;
  }
  static void copy(void* to, void const* entry) { new (to) Entry(*static_cast<Entry const*>(entry)); }
  static void move(void* to, void* entry) {
    new (to) Entry(std::move(*static_cast<Entry*>(entry)));
    destroy(entry);
  }
  static void destroy(void* entry) { static_cast<Entry*>(entry)->~Entry(); }
};

template <class K, class V>
inline constexpr EntryType entryType = {sizeof(Entry<K, V>), Entry<K, V>::compare, Entry<K, V>::copy,
                                        Entry<K, V>::move, Entry<K, V>::destroy};

/// Values by key, in ascending place, then key. The order is that of the keys alone: it survives growth and
/// is the same from walk to walk.
template <class K, class V>
class Table : public Entries {
 public:
  class Position;

  Table() : Entries(entryType<K, V>) { static_assert(alignof(Entry<K, V>) <= 8); }

  /// Null when absent. Holds until the table changes.
  V const* find(K const& key) const { return const_cast<Table*>(this)->find(key); }
  V* find(K const& key) {
    if (!size()) return nullptr;
    void* const entry = Entries::find(vorlPlace(key), &key);
    return entry ? &static_cast<Entry<K, V>*>(entry)->value : nullptr;
  }
  /// The default when absent.
  V get(K const& key) const {
    auto const* const value = find(key);
    return value ? *value : V();
  }

  /// The key must not be in the table.
  void insert(K const& key, V const& value) {
    Entry<K, V> entry{key, value};
    new (Entries::insert(vorlPlace(key), &key)) Entry<K, V>(std::move(entry));
  }

  /// Says what it removed: the default when the key was absent.
  V erase(K const& key) {
    V value{};
    union Removed {
      Removed() {}
      ~Removed() {}
      Entry<K, V> entry;
    } removed;
    if (size() && Entries::erase(vorlPlace(key), &key, &removed.entry)) {
      value = std::move(removed.entry.value);
      removed.entry.~Entry();
    }
    return value;
  }

  bool operator==(Table const& other) const {
    if (size() != other.size()) return false;
    Position mine(*this), theirs(other);
    for (; mine; mine.advance(), theirs.advance()) {
      if (!(mine.key() == theirs.key()) || !(mine.value() == theirs.value())) return false;
    }
    return true;
  }
};

template <class K, class V>
class Table<K, V>::Position : public Entries::Position {
 public:
  explicit Position(Table const& table) : Entries::Position(table) {}
  Position(Table const& table, K const& key) : Entries::Position(table, vorlPlace(key), &key) {}

  K key() const { return held().key; }
  V value() const { return held().value; }

 private:
  Entry<K, V> const& held() const { return *static_cast<Entry<K, V> const*>(entry()); }
};

/// Objects by key, of whatever type.
template <class K>
using Objects = Table<K, Ptr<PtrInterface>>;

/// Tables of objects differ in what they show alone, so that they share their code.
template <class K, class T>
requires(!std::is_same_v<T, PtrInterface>) class Table<K, Ptr<T>> : public Objects<K> {
 public:
  class Position : public Objects<K>::Position {
   public:
    using Objects<K>::Position::Position;
    Ptr<T> value() const { return Ptr<T>::of(Objects<K>::Position::value()); }
  };

  Ptr<T> get(K const& key) const { return Ptr<T>::of(Objects<K>::get(key)); }
  Ptr<T> erase(K const& key) { return Ptr<T>::of(Objects<K>::erase(key)); }
};

/// What a field is used as when its type is of no account: tables of objects are all alike.
template <class V>
V& plain(V& field) {
  return field;
}
template <class K, class T>
Objects<K>& plain(Table<K, Ptr<T>>& field) {
  return field;
}
template <class Field>
using Plain = std::remove_reference_t<decltype(plain(std::declval<std::remove_const_t<Field>&>()))>;

}  // namespace Vorl
