/*
 * Runs two switches by turns in one process, on a clock that is moved only in run. The activity
 * manager and the speaker are global, so whatever touches a switch goes through enter first, often
 * by way of operator[]. A side is built by replace, which applies its setup at once; join then
 * hands each switch an end of a new link, and run alternates between moving the clock and giving
 * both sides a turn.
 */
#include "tests/Pair.h"

#include <algorithm>

#include "tests/Later.h"
#include "vorl/Now.h"
#include "vorl/Trace.h"

namespace Host {

namespace {

/// A switch takes a turn as often as this, and less often while there is nothing to do.
constexpr Vorl::Seconds turn = 0.05, longestTurn = 1.0;

int speaker = 0;

}  // namespace

Pair::Pair() {
  Vorl::utcNowSourceIs([] { return Vorl::now() + 1e9; });
  Switch::loadAgent();
  for (int const side : {0, 1}) {
    sides_[side].setup.address = side ? "02:00:00:00:00:02" : "02:00:00:00:00:01";
    replace(side);
  }
}

Pair::~Pair() {
  for (int const side : {0, 1}) remove(side);
  Vorl::activityManagerIs(nullptr);
  Vorl::utcNowSourceIs({});
}

Switch& Pair::operator[](int side) {
  enter(side);
  return *sides_[side].on;
}

void Pair::enter(int side) {
  speaker = side;
  Vorl::activityManagerIs(sides_[side].activities);
}

void Pair::tell(Vorl::String8 const& name, int level, Vorl::String8 const& text) {
  Vorl::writeLine("switch " + std::to_string(speaker) + " " + name, level, text);
}

void Pair::apply(int side) {
  for (auto const& [subsystem, scene] : Share<Scene>::all()) {
    if (scene.apply) scene.apply(setup(side), (*this)[side]);
  }
}

void Pair::replace(int side) {
  remove(side);
  auto& [setup, activities, on, agents] = sides_[side];
  // remove has entered the side with its former activities, so that the old switch ends under
  // them; the new ones need another enter before the Switch is constructed.
  activities = Vorl::create<Vorl::ActivityConfig>();
  enter(side);
  on = std::make_unique<Switch>(Obrit::EthAddr(setup.address), setup.mlagVersion,
                                setup.isLater ? laterTrees() : Switch::Objects());
  for (auto const& [subsystem, scene] : Share<Scene>::all()) {
    if (scene.agent) agents.push_back(scene.agent(*on));
  }
  apply(side);
}

void Pair::remove(int side) {
  enter(side);
  // The agents were made from the switch, so they go first.
  sides_[side].agents.clear();
  sides_[side].on.reset();
}

void Pair::join() {
  link_ = {};
  for (int const side : {0, 1}) (*this)[side].connectionIs(link_.end(side));
}

void Pair::cut() { link_.cut(); }

void Pair::run(Vorl::Seconds duration) {
  auto pause = turn;
  for (auto const end = now() + duration; now() < end;) {
    auto const wakeUp = std::min(sides_[0].activities->timeNext(), sides_[1].activities->timeNext());
    bool const isBusy = !link_.isIdle() || wakeUp <= now() + turn;
    pause = isBusy ? turn : std::min(2 * pause, longestTurn);
    // Idle steps grow 0.1, 0.2, 0.4, 0.8, 1.0, but a wake-up 0.3 ahead shortens a step of 0.8 to
    // 0.3. Only end makes one shorter than turn.
    time_.nowIs(std::min({end, now() + pause, std::max(wakeUp, now() + turn)}));
    for (int const side : {0, 1}) takeTurn(side);
  }
}

void Pair::takeTurn(int side) {
  auto& on = (*this)[side];
  time_.runUntil(now());
  on.run();
  for (auto const& agent : sides_[side].agents) agent(setup(side), setup(1 - side));
}

}  // namespace Host
