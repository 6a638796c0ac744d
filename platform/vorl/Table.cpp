#include "vorl/Table.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <algorithm>
#include <bit>

namespace Vorl {

/// Entries in order. Behind the block itself stand a tag for each slot, the places in order, the slot of
/// each, then the slots: an entry stays where it is when others come and go. A lookup reads the tags and the
/// entry.
struct Entries::Block {
  static constexpr U32 fewest = 2, most = 64;

  static Block* make(EntryType const& type, U32 capacity) {
    auto* const block = new (operator new(slotsBegin(capacity) + capacity * type.size)) Block{capacity};
    std::fill_n(block->places(), capacity, ~0u);
    return block;
  }
  static void free(Block* block) { operator delete(block); }
  /// Aligned for whatever stands there.
  static std::size_t slotsBegin(U32 capacity) { return (sizeof(Block) + capacity * 7 + 7) & ~7; }

  U16* tags() { return reinterpret_cast<U16*>(this + 1); }
  U32* places() { return reinterpret_cast<U32*>(tags() + capacity); }
  U8* order() { return reinterpret_cast<U8*>(places() + capacity); }
  char* slots() { return reinterpret_cast<char*>(this) + slotsBegin(capacity); }
  char* entry(EntryType const& type, U32 at) { return slots() + order()[at] * type.size; }
  bool isFull() const { return size == capacity; }

  /// What tells an entry from nearly all others of its block, whose places are close.
  static U16 tagOf(U32 place) { return static_cast<U16>(place * 0x9e3779b1 >> 16); }
  /// A bit for each slot whose entry has a tag.
  U64 slotsOf(U16 tag) {
    U64 found = 0;
    U32 at = 0;
#ifdef __SSE2__
    auto const* const eights = reinterpret_cast<__m128i const*>(tags());
    __m128i const wanted = _mm_set1_epi16(static_cast<short>(tag));
    auto const eight = [&](U32 at) { return _mm_cmpeq_epi16(_mm_loadu_si128(eights + at / 8), wanted); };
#pragma GCC unroll 4
    for (; at < most; at += 16) {
      if (at + 8 > capacity) break;
      // Of a block of eight, the second half is something else.
      found |= U64(_mm_movemask_epi8(_mm_packs_epi16(eight(at), eight(at + 8)))) << at;
    }
#endif
    for (; at < capacity; ++at) found |= U64{tags()[at] == tag} << at;
    return found & used;
  }
  void* insert(EntryType const& type, U32 at, U32 place) {
    int const slot = std::countr_one(used);
    used |= U64{1} << slot;
    std::copy_backward(places() + at, places() + size, places() + size + 1);
    std::copy_backward(order() + at, order() + size, order() + size + 1);
    places()[at] = place;
    order()[at] = static_cast<U8>(slot);
    tags()[slot] = tagOf(place);
    ++size;
    return entry(type, at);
  }
  void remove(U32 at) {
    used &= ~(U64{1} << order()[at]);
    std::copy(places() + at + 1, places() + size, places() + at);
    std::copy(order() + at + 1, order() + size, order() + at);
    places()[--size] = ~0u;
  }
  void move(EntryType const& type, U32 at, Block& to, U32 toAt) {
    type.move(to.insert(type, toAt, places()[at]), entry(type, at));
    remove(at);
  }

  /// The first entry whose place is not below one: first which eight it is among, then which of them. Nobody
  /// could foresee a branch here, so there is none.
  U32 lowerBound(U32 place) {
    if (capacity < 8) return std::lower_bound(places(), places() + size, place) - places();
    U32 eights = 0;
    for (U32 last = 7; last + 1 < capacity; last += 8) eights += places()[last] < place;
    U32 const* const eight = places() + eights * 8;
    U32 below[4];
    for (int at = 0; at < 4; ++at) below[at] = (eight[at] < place) + (eight[at + 4] < place);
    return eights * 8 + below[0] + below[1] + below[2] + below[3];
  }

  U32 capacity;  ///< a power of two
  U32 size = 0;
  U64 used = 0;  ///< a bit for each slot
};

/// The last part that begins with a key or before it, else the first.
inline std::size_t Entries::partOf(U32 place, void const* key) const {
  if (!parts_) return 0;
  auto const& parts = *parts_;
  // Who walks one table looks into others in the same order.
  auto const isHere = [&](std::size_t part) {
    return parts[part].place < place && (part + 1 == parts.size() || parts[part + 1].place > place);
  };
  if (latest_ < parts.size() && isHere(latest_)) return latest_;
  // Places are spread evenly as a rule, so the one where a part begins tells how far off that part is.
  std::int64_t const last = parts.size() - 1;
  std::int64_t at = 0;
  for (int guess = 0; guess < 2; ++guess) {
    at += (std::int64_t{place} - parts[at].place) * parts.density >> 32;
    at = std::clamp<std::int64_t>(at, 0, last);
  }
  for (int steps = 0; steps < 8 && parts[at].place != place; ++steps) {
    if (at > 0 && parts[at].place > place) {
      --at;
    } else if (at < last && parts[at + 1].place <= place) {
      ++at;
    } else {
      return latest_ = static_cast<U32>(at);
    }
  }
  auto const isNotBehind = [&](Part const& part) {
    return part.place != place ? part.place < place : type_->compare(part.block->entry(*type_, 0), key) <= 0;
  };
  return std::partition_point(parts.begin() + 1, parts.end(), isNotBehind) - parts.begin() - 1;
}

void* Entries::find(U32 place, void const* key) const {
  if (!size_) return nullptr;
  auto& block = this->block(partOf(place, key));
  for (U64 slots = block.slotsOf(Block::tagOf(place)); slots; slots &= slots - 1) {
    char* const entry = block.slots() + std::countr_zero(slots) * type_->size;
    if (type_->compare(entry, key) == 0) return entry;
  }
  return nullptr;
}

/// Where a key stands or would stand, which may be the end of a block.
Entries::Spot Entries::spotOf(U32 place, void const* key) const {
  auto const part = partOf(place, key);
  auto& block = this->block(part);
  U32 at = block.lowerBound(place);
  int order = -1;
  for (; at < block.size && block.places()[at] == place; ++at) {
    order = type_->compare(block.entry(*type_, at), key);
    if (order >= 0) break;
  }
  return {part, at, order == 0};
}

void* Entries::insert(U32 place, void const* key) {
  leave();
  if (!size_) block_ = Block::make(*type_, Block::fewest);
  auto spot = spotOf(place, key);
  if (block(spot.part).isFull()) {
    makeRoom(spot);
    spot = spotOf(place, key);
  }
  void* const entry = block(spot.part).insert(*type_, spot.at, place);
  beginAnew(spot.part);
  ++size_;
  return entry;
}

/// After a change in a block.
void Entries::beginAnew(std::size_t part) {
  if (parts_) (*parts_)[part].place = block(part).places()[0];
}

/// The only block grows as need be. Later they are of one size, and one that is full is split.
void Entries::makeRoom(Spot const& spot) {
  auto& block = this->block(spot.part);
  if (block.capacity < Block::most) return resize(block.capacity * 2);
  if (!parts_) parts_.reset(new Parts{{0, std::exchange(block_, nullptr)}});
  // Keys that come in order fill block after block.
  bool const isLast = spot.part + 1 == parts_->size() && spot.at == block.size;
  parts_->insert(parts_->begin() + spot.part + 1, {0, Block::make(*type_, Block::most)});
  share(spot.part, isLast ? block.size - 1 : block.size / 2);
}

bool Entries::erase(U32 place, void const* key, void* to) {
  if (!size_) return false;
  auto const [part, at, isFound] = spotOf(place, key);
  if (!isFound) return false;
  leave();
  auto& block = this->block(part);
  type_->move(to, block.entry(*type_, at));
  block.remove(at);
  beginAnew(part);
  --size_;
  if (!size_) {
    clear();
  } else if (block.size <= block.capacity / 4) {
    shrink(part);
  }
  return true;
}

/// A block that has few entries left gives them to a neighbour, or gets some of it.
void Entries::shrink(std::size_t part) {
  if (!parts_) return block_->capacity > Block::fewest ? resize(block_->capacity / 2) : void();
  auto const first = std::min(part, parts_->size() - 2);
  U32 const all = block(first).size + block(first + 1).size;
  share(first, all > Block::most / 4 * 3 ? all / 2 : all);
}

/// Moves entries between two neighbours until the first has so many. The second goes when it has none left.
void Entries::share(std::size_t part, U32 wanted) {
  auto &first = block(part), &second = block(part + 1);
  while (first.size > wanted) first.move(*type_, first.size - 1, second, 0);
  while (first.size < wanted) second.move(*type_, 0, first, first.size);
  beginAnew(part);
  beginAnew(part + 1);
  if (!second.size) {
    Block::free(&second);
    parts_->erase(parts_->begin() + part + 1);
  }
  if (parts_->size() == 1) {
    block_ = &first;
    return parts_.reset();
  }
  U64 const span = U64{1} + parts_->back().place - parts_->front().place;
  parts_->density = std::min<U64>((U64{parts_->size() - 1} << 32) / span, 1 << 30);
}

void Entries::resize(U32 capacity) {
  auto* const resized = Block::make(*type_, capacity);
  while (block_->size) block_->move(*type_, block_->size - 1, *resized, 0);
  Block::free(std::exchange(block_, resized));
}

Entries& Entries::operator=(Entries const& other) {
  if (this == &other) return *this;
  clear();
  for (U32 part = 0; part < other.blocks(); ++part) {
    auto& block = other.block(part);
    for (U32 at = 0; at < block.size; ++at) {
      void const* const entry = block.entry(*type_, at);
      type_->copy(insert(block.places()[at], entry), entry);
    }
  }
  return *this;
}

void Entries::clear() {
  leave();
  // Whoever looks while objects go finds it empty.
  size_ = 0;
  auto const empty = [&](Block* block) {
    for (U32 at = 0; at < block->size; ++at) type_->destroy(block->entry(*type_, at));
    Block::free(block);
  };
  if (auto* const only = std::exchange(block_, nullptr)) empty(only);
  if (auto const parts = std::move(parts_)) {
    for (auto const& part : *parts) empty(part.block);
  }
}

/// Before every change: positions take their entries with them.
void Entries::leave() {
  for (auto* position = positions_; position; position = position->next_) position->leave();
}

// Positions

Entries::Position::Position(Entries const& entries) : entries_(entries) {
  enter();
  settle(0, 0);
}

Entries::Position::Position(Entries const& entries, U32 place, void const* key) : entries_(entries) {
  enter();
  if (!entries.size_) return;
  auto const spot = entries.spotOf(place, key);
  settle(spot.part, spot.at);
}

Entries::Position::Position(Position const& other) : entries_(other.entries_) {
  enter();
  if (other.hasLeft_) {
    take(other.entry_, other.place_);
  } else if (other.entry_) {
    settle(other.part_, entries_.block(other.part_).size - 1 - other.behind_);
  }
}

Entries::Position::~Position() {
  drop();
  (previous_ ? previous_->next_ : entries_.positions_) = next_;
  if (next_) next_->previous_ = previous_;
}

void Entries::Position::enter() {
  next_ = std::exchange(entries_.positions_, this);
  if (next_) next_->previous_ = this;
}

/// On to another block.
void Entries::Position::next() {
  if (!entry_) return;
  if (!hasLeft_) return settle(part_ + 1, 0);
  // What goes with the entry may change the table.
  hasLeft_ = false;
  void* const copy = const_cast<void*>(std::exchange(entry_, nullptr));
  if (entries_.size_) {
    auto const spot = entries_.spotOf(place_, copy);
    settle(spot.part, spot.at + spot.isFound);
  }
  entries_.type_->destroy(copy);
  operator delete(copy);
}

void Entries::Position::settle(std::size_t part, U32 at) {
  U32 const blocks = entries_.blocks();
  if (part < blocks && at == entries_.block(part).size) {
    ++part;
    at = 0;
  }
  entry_ = nullptr;
  if (part == blocks) return;
  auto& block = entries_.block(part);
  part_ = part;
  slots_ = block.slots();
  slot_ = block.order() + at;
  behind_ = block.size - 1 - at;
  entry_ = block.entry(*entries_.type_, at);
}

void Entries::Position::leave() {
  if (!entry_ || hasLeft_) return;
  auto& block = entries_.block(part_);
  take(entry_, block.places()[block.size - 1 - behind_]);
  behind_ = 0;
}

void Entries::Position::take(void const* entry, U32 place) {
  void* const copy = operator new(entries_.type_->size);
  entries_.type_->copy(copy, entry);
  entry_ = copy;
  place_ = place;
  hasLeft_ = true;
}

void Entries::Position::drop() {
  if (!std::exchange(hasLeft_, false)) return;
  void* const copy = const_cast<void*>(std::exchange(entry_, nullptr));
  entries_.type_->destroy(copy);
  operator delete(copy);
}

}  // namespace Vorl
