#pragma once

#include <memory>

#include "bench/Turns.h"
#include "host/Switch.h"
#include "vorl/ActivityConfig.h"
#include "vorl/Log.h"
#include "vorl/Now.h"

/// Two switches in one process, which take turns.
class Switches {
 public:
  Switches() {
    Vorl::LogHandle::targetIs([](auto const&...) {});
    Host::Switch::loadAgent();
    for (int const side : {0, 1}) {
      Vorl::activityManagerIs(sides_[side].activities);
      sides_[side].on =
          std::make_unique<Host::Switch>(Obrit::EthAddr(side ? "02:00:00:00:00:02" : "02:00:00:00:00:01"));
    }
  }
  ~Switches() {
    for (auto& [activities, on] : sides_) {
      Vorl::activityManagerIs(activities);
      on = nullptr;
    }
    Vorl::activityManagerIs(nullptr);
  }

  /// Whatever is done next happens on that switch.
  Host::Switch& operator[](int side) {
    Vorl::activityManagerIs(sides_[side].activities);
    return *sides_[side].on;
  }

  /// Each takes one. Says whether there is more to do at once.
  bool takeTurns() {
    bool isBusy = false;
    for (int const side : {0, 1}) {
      auto& on = (*this)[side];
      turns.take([&] {
        Vorl::activityManager().run();
        on.run();
      });
      isBusy = isBusy || Vorl::activityManager().timeNext() <= Vorl::now();
    }
    return isBusy;
  }

  Turns turns;

 private:
  struct Side {
    Vorl::Ptr<Vorl::ActivityConfig> activities = Vorl::create<Vorl::ActivityConfig>();
    std::unique_ptr<Host::Switch> on;
  };

  Side sides_[2];
};
