#include "tests/Pair.h"

#include "vorl/Now.h"

namespace Host {

namespace {

constexpr Vorl::Seconds turn = 0.05;

}  // namespace

Pair::Pair() {
  Vorl::utcNowSourceIs([] { return Vorl::now() + 1e9; });
  Switch::loadAgent();
  replace(0, {.address = "02:00:00:00:00:01"});
  replace(1, {.address = "02:00:00:00:00:02"});
}

Pair::~Pair() { Vorl::utcNowSourceIs({}); }

void Pair::replace(int side, Setup const& setup) {
  sides_[side].reset();
  sides_[side] = std::make_unique<Switch>(Obrit::EthAddr(setup.address), setup.mlagVersion);
  setup.applyTo(*sides_[side]);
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
