/*
 * Mistakes travel as exceptions from where they are found to the nearest attempt, which collects
 * them in the models until sortErrors orders and thins them.
 */
#include "modelc/Errors.h"

#include <algorithm>
#include <tuple>

namespace Modelc {

void fail(Place const& place, std::string const& expected, std::string const& found) {
  throw Models::Error{place, "expected " + expected + ", found " + found};
}

void failTaken(Place const& place, std::string const& name, Place const& holder) {
  auto const where = holder.file ? *holder.file + ":" + std::to_string(holder.line) : "the language";
  fail(place, "a new name", "'" + name + "', which " + where + " has");
}

void giveUp() { throw Models::Error(); }

void collect(Models& models, Models::Error const& error) {
  // An empty text comes from giveUp: what it depends on was found wrong before, so nothing is
  // added.
  if (!error.text.empty()) models.errors.push_back(error);
}

void sortErrors(Models& models) {
  auto const position = [&models](Models::Error const& error) {
    // Files are compared by address, so a place must point to a string that models.files owns;
    // otherwise it sorts behind them.
    auto const isFile = [&error](auto const& file) { return file.get() == error.place.file; };
    auto const file = std::find_if(models.files.begin(), models.files.end(), isFile);
    return std::tuple(file, error.place.line, error.place.column);
  };
  auto const isBefore = [&](auto const& a, auto const& b) { return position(a) < position(b); };
  auto const isSame = [&](auto const& a, auto const& b) { return position(a) == position(b); };
  auto& errors = models.errors;
  // The sort must be stable, since unique keeps the error of a place that was collected first.
  std::stable_sort(errors.begin(), errors.end(), isBefore);
  errors.erase(std::unique(errors.begin(), errors.end(), isSame), errors.end());
}

}  // namespace Modelc
