#include "tests/Pair.h"

#include "vorl/Now.h"

namespace Host {

namespace {

constexpr Vorl::Seconds turn = 0.05;

}  // namespace

Pair::Pair() {
  Vorl::utcNowSourceIs([] { return Vorl::now() + 1e9; });
  Switch::loadAgent();
  for (int const side : {0, 1}) {
    sides_[side].setup.address = side ? "02:00:00:00:00:02" : "02:00:00:00:00:01";
    replace(side);
  }
}

Pair::~Pair() { Vorl::utcNowSourceIs({}); }

void Pair::apply(int side) {
  for (auto const& [subsystem, part] : Share<Part>::all()) {
    if (part.apply) part.apply(sides_[side].setup, *sides_[side].on);
  }
}

void Pair::replace(int side) {
  auto& [setup, on, agents] = sides_[side];
  agents.clear();
  on.reset();
  on = std::make_unique<Switch>(Obrit::EthAddr(setup.address), setup.mlagVersion);
  for (auto const& [subsystem, part] : Share<Part>::all()) {
    if (part.agent) agents.push_back(part.agent(*on));
  }
  apply(side);
}

void Pair::join() {
  link_ = {};
  for (int const side : {0, 1}) sides_[side].on->connectionIs(link_.end(side));
}

void Pair::cut() { link_.cut(); }

void Pair::run(Vorl::Seconds duration) {
  for (auto const end = time_.now() + duration; time_.now() < end;) {
    time_.runUntil(time_.now() + turn);
    for (auto const& side : sides_) side.on->run();
    for (int const side : {0, 1}) {
      for (auto const& agent : sides_[side].agents) agent(sides_[side].setup, sides_[1 - side].setup);
    }
  }
}

}  // namespace Host
