#pragma once

#include "modelc/Model.h"

namespace Modelc {

/// Throws the error "expected …, found …" to the nearest attempt.
[[noreturn]] void fail(Place const& place, std::string const& expected, std::string const& found);

/// Fails for a name that something else has already.
[[noreturn]] void failTaken(Place const& place, std::string const& name, Place const& holder);

/// Gives up what depends on something that was found wrong before, and says no more about it.
[[noreturn]] void giveUp();

void collect(Models& models, Models::Error const& error);

/// Takes a step that an error may cut short without harm to those that follow.
template <class Step>
void attempt(Models& models, Step step) {
  try {
    step();
  } catch (Models::Error const& error) {
    collect(models, error);
  }
}

/// Puts the errors in the order of files and lines and leaves one for each place: what is wrong in the common
/// part of a list, or misses in several blocks at once, is one mistake.
void sortErrors(Models& models);

}  // namespace Modelc
