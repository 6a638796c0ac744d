#include "tests/Pair.h"

#include "vorl/Now.h"

namespace Host {

namespace {

constexpr Vorl::Seconds turn = 0.05;

}  // namespace

Pair::Pair() {
  Vorl::utcNowSourceIs([] { return Vorl::now() + 1e9; });
  Switch::loadAgent();
  restart(0);
  restart(1);
}

Pair::~Pair() { Vorl::utcNowSourceIs({}); }

Vorl::String8 Pair::address(int side) { return side == 0 ? "02:00:00:00:00:01" : "02:00:00:00:00:02"; }

void Pair::restart(int side) {
  sides_[side].reset();
  sides_[side] = std::make_unique<Switch>(Obrit::EthAddr(address(side)));
}

void Pair::join() {
  link_ = {};
  for (int const side : {0, 1}) sides_[side]->connectionIs(link_.end(side));
}

void Pair::cut() { link_.cut(); }

void Pair::run(Vorl::Seconds duration) {
  for (auto const end = time_.now() + duration; time_.now() < end;) {
    time_.runUntil(time_.now() + turn);
    for (auto const& side : sides_) side->run();
  }
}

}  // namespace Host
