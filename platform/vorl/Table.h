#pragma once

#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

#include "vorl/Place.h"
#include "vorl/Types.h"

namespace Vorl {

/// Values by key, in ascending place, then key. The order is that of the keys alone: it survives growth and
/// is the same from walk to walk.
///
/// One array holds the entries, sorted: a key stands at the slot that the upper bits of its place name, or
/// behind it with nothing empty between. So looking up takes constant time, and a walk reads memory from end
/// to end.
template <class K, class V>
class Table {
 public:
  class Position;

  Table() = default;
  Table(Table const& other) : slots_(other.slots_), size_(other.size_), bits_(other.bits_) {}
  Table& operator=(Table const& other) {
    leave();
    slots_ = other.slots_;
    size_ = other.size_;
    bits_ = other.bits_;
    first_ = 0;
    return *this;
  }
  ~Table() { leave(); }

  U32 size() const { return size_; }

  /// Null when absent. Holds until the table changes.
  V const* find(K const& key) const { return const_cast<Table*>(this)->find(key); }
  V* find(K const& key) {
    if (!size_) return nullptr;
    U32 const place = vorlPlace(key);
    auto const at = seek(place, key);
    return holds(at, place, key) ? &slots_[at].value : nullptr;
  }

  /// The key must not be in the table.
  void insert(K const& key, V const& value) {
    leave();
    if (size_ >= capacity() / 8 * 7) resize(bits_ ? bits_ + 1 : fewestBits);
    Slot slot{vorlPlace(key), true, key, value};
    auto const at = seek(slot.place, key);
    auto end = at;
    while (end < slots_.size() && slots_[end].used) ++end;
    if (end == slots_.size()) slots_.emplace_back();
    std::move_backward(slots_.begin() + at, slots_.begin() + end, slots_.begin() + end + 1);
    slots_[at] = std::move(slot);
    first_ = std::min(first_, at);
    ++size_;
  }

  /// The key must be in the table. Returns its value.
  V erase(K const& key) {
    leave();
    auto const at = seek(vorlPlace(key), key);
    V removed = std::move(slots_[at].value);
    auto end = at + 1;
    while (end < slots_.size() && slots_[end].used && home(slots_[end].place) < end) ++end;
    std::move(slots_.begin() + at + 1, slots_.begin() + end, slots_.begin() + at);
    slots_[end - 1] = {};
    --size_;
    // A walk over what is left takes no longer than that.
    if (std::has_single_bit(size_)) shrink();
    return removed;
  }

  bool operator==(Table const& other) const {
    if (size_ != other.size_) return false;
    Position mine(*this), theirs(other);
    for (; mine; mine.advance(), theirs.advance()) {
      if (!(mine.key() == theirs.key()) || !(mine.value() == theirs.value())) return false;
    }
    return true;
  }

 private:
  struct Slot {
    U32 place = 0;
    bool used = false;
    K key{};
    V value{};
  };

  static constexpr U8 fewestBits = 3;

  std::size_t capacity() const { return bits_ ? std::size_t(1) << bits_ : 0; }
  std::size_t home(U32 place) const { return place >> (32 - bits_); }

  bool isBefore(std::size_t at, U32 place, K const& key) const {
    auto const& slot = slots_[at];
    if (!slot.used) return false;
    return slot.place != place ? slot.place < place : slot.key < key;
  }
  bool holds(std::size_t at, U32 place, K const& key) const {
    return at < slots_.size() && slots_[at].used && slots_[at].place == place && slots_[at].key == key;
  }

  /// Where a key stands or would stand: the first slot from its home on that is empty or not before it.
  std::size_t seek(U32 place, K const& key) const {
    if (slots_.empty()) return 0;
    std::size_t low = home(place);
    if (!isBefore(low, place, key)) return low;
    // Most keys stand within a few slots; growing strides keep crowded places quick.
    std::size_t stride = 1;
    while (low + stride < slots_.size() && isBefore(low + stride, place, key)) {
      low += stride;
      stride *= 2;
    }
    std::size_t high = std::min(low + stride, slots_.size());
    while (low + 1 < high) {
      auto const middle = low + (high - low) / 2;
      (isBefore(middle, place, key) ? low : high) = middle;
    }
    return high;
  }

  void shrink() {
    while (bits_ > fewestBits && size_ < capacity() / 4 && fitsInHalf()) resize(bits_ - 1);
  }

  /// Keys that go in their order leave the others at the end, where half the slots may be too few for them.
  bool fitsInHalf() const {
    std::size_t next = 0;
    for (auto at = first_; at < slots_.size(); ++at) {
      if (!slots_[at].used) continue;
      std::size_t const wanted = home(slots_[at].place) / 2;
      next = std::max(next, wanted) + 1;
      if (next > wanted + 16) return false;
    }
    return true;
  }

  void resize(U8 bits) {
    auto old = std::move(slots_);
    bits_ = bits;
    first_ = 0;
    slots_ = std::vector<Slot>(capacity());
    std::size_t next = 0;
    for (auto& slot : old) {
      if (!slot.used) continue;
      next = std::max(next, home(slot.place));
      if (next == slots_.size()) slots_.emplace_back();
      slots_[next++] = std::move(slot);
    }
  }

  /// Before every change: positions take their entries with them.
  void leave() {
    while (positions_) positions_->leave();
  }

  std::vector<Slot> slots_;
  U32 size_ = 0;
  U8 bits_ = 0;
  mutable std::size_t first_ = 0;  ///< all slots before it are empty, so taking entry after entry is quick
  mutable Position* positions_ = nullptr;
};

/// Stands on an entry or at the end. The entry stays readable when it was removed, and advancing goes on
/// behind its place whatever was inserted or removed meanwhile. The table must outlive its positions.
template <class K, class V>
class Table<K, V>::Position {
 public:
  /// On the first entry.
  explicit Position(Table const& table) : table_(table) {
    settle(table.first_);
    if (*this) table.first_ = at_;
  }
  /// On the entry of a key or, when there is none, on what follows its place.
  Position(Table const& table, K const& key) : table_(table) { settle(table.seek(vorlPlace(key), key)); }
  Position(Position const& other)
      : table_(other.table_), at_(other.at_), left_(other.left_), own_(other.own_) {
    if (other.isListed()) enter();
  }
  Position& operator=(Position const&) = delete;
  ~Position() { exit(); }

  explicit operator bool() const { return slot().used; }
  K key() const { return slot().key; }
  V value() const { return slot().value; }

  void advance() {
    if (!left_) return settle(at_ + 1);
    if (!own_.used) return;
    left_ = false;
    auto const at = table_.seek(own_.place, own_.key);
    settle(table_.holds(at, own_.place, own_.key) ? at + 1 : at);
  }

 private:
  friend class Table;

  Slot const& slot() const { return left_ ? own_ : table_.slots_[at_]; }
  bool isListed() const { return !left_; }

  void settle(std::size_t at) {
    auto const& slots = table_.slots_;
    while (at < slots.size() && !slots[at].used) ++at;
    at_ = at;
    if (at == slots.size()) {
      exit();
      own_ = {};
      left_ = true;
    } else if (!entered_) {
      enter();
    }
  }
  void leave() {
    own_ = table_.slots_[at_];
    left_ = true;
    exit();
  }
  void enter() {
    entered_ = true;
    next_ = table_.positions_;
    if (next_) next_->previous_ = this;
    table_.positions_ = this;
  }
  void exit() {
    if (!entered_) return;
    entered_ = false;
    (previous_ ? previous_->next_ : table_.positions_) = next_;
    if (next_) next_->previous_ = previous_;
    next_ = previous_ = nullptr;
  }

  Table const& table_;
  std::size_t at_ = 0;
  bool left_ = false;     ///< the entry is read from here, no longer from the table
  bool entered_ = false;  ///< the table knows of this position
  Slot own_;
  Position* next_ = nullptr;
  Position* previous_ = nullptr;
};

}  // namespace Vorl
