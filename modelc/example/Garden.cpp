/*
 * Fills in the handlers of the example's machines so that almost each of them leaves a line in the
 * diary, whose text then shows which ran and in what order. The watchers of plants and leaves
 * reach that diary through their owners.
 */
#include "modelc/example/Garden.model.h"

namespace Garden {

bool Plant::isTall() const { return height() > 100; }

void Twin::handleState() { statesInc(1); }

void Diary::write(Vorl::String8 const& line) { textIs(text() + line + ";"); }

// The exact text "torn;" empties the diary. Since write() also ends here, writing "torn" into an
// empty diary clears it too.
void Diary::textIs(Vorl::String8 const& text) { vorlTextIs(text == "torn;" ? "" : text); }

void Gardener::handleBed() { diary()->write("bed"); }
void Gardener::handleWeather() { diary()->write("weather " + stringValue(bed()->weather())); }
void Gardener::handlePlant() { diary()->write("plants"); }
void Gardener::handlePlant(Vorl::Name const& name) {
  // Throws before anything is written, so a nettle leaves no line.
  if (name == "nettle") throw Vorl::RangeException("it stings too");
  diary()->write("plant " + name);
}
void Gardener::handleFavourite() { diary()->write("favourite " + favourite()->name()); }
void Gardener::favouriteIs(Vorl::Ptr<Plant const> const& favourite) {
  vorlFavouriteIs(favourite);
  // Handled here since handleFavourite writes a name and so has none to give for an empty
  // reference.
  if (!favourite) diary()->write("no favourite");
}
void Gardener::handleGuest(Vorl::Name const& name) { diary()->write("guest " + name); }
void Gardener::handleInitialized() { diary()->write("initialized"); }
void Gardener::handleEvening() { diary()->write("evening"); }

using Watched = Gardener::VorlPlant;

void Watched::handleHeight() {
  if (name() == "thistle") throw Vorl::RangeException("it stings");
  owner()->diary()->write(name() + " height");
}
void Watched::handleWants(Vorl::String8 const& wish) { owner()->diary()->write(name() + " wants " + wish); }
void Watched::handleOther() { owner()->diary()->write(name() + " other"); }
void Watched::handleGone() { owner()->diary()->write(name() + " gone"); }
void Watched::handleInitialized() { owner()->diary()->write(name() + " initialized"); }

void Watched::VorlLeaf::handleInitialized() { handleColor(); }
void Watched::VorlLeaf::handleColor() {
  // From the leaf's watcher to the plant's, and from there to the gardener.
  owner()->owner()->diary()->write(owner()->name() + " leaf " + std::to_string(number()));
}
void Watched::VorlLeaf::handleFallen() {
  owner()->owner()->diary()->write("leaf " + std::to_string(number()) + " gone");
}

}  // namespace Garden
