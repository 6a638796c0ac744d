/*
 * Keeps the ring and its capacity as state shared by the static functions and the block timers.
 */
#include "vorl/Lumlog.h"

#include <utility>

#include "vorl/Now.h"

namespace {

std::deque<Lumlog::Record> ring;
std::size_t ringCapacity = 0;

}  // namespace

void Lumlog::open(std::size_t capacity) {
  ring.clear();
  ringCapacity = capacity;
  isOpen_ = true;
}

std::deque<Lumlog::Record> const& Lumlog::records() { return ring; }

void Lumlog::recordText(Vorl::String8 text) {
  ring.push_back({Vorl::now(), std::move(text)});
  // A record goes in before the oldest leaves, so a capacity of 0 keeps nothing.
  if (ring.size() > ringCapacity) ring.pop_front();
}

// A null name marks a timer made while the ring was closed; it stays silent even if the ring opens
// before the scope ends.
Lumlog::BlockTimerMsg::BlockTimerMsg(char const* name)
    : name_(isOpen() ? name : nullptr), start_(name_ ? Vorl::now() : 0) {}

Lumlog::BlockTimerMsg::~BlockTimerMsg() {
  if (name_) record(name_, " took ", Vorl::now() - start_, " s");
}
