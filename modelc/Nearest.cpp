/*
 * Picks from the names offered the one that needs the fewest changes to match a misspelled name,
 * for a message that suggests it.
 */
#include "modelc/Nearest.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace Modelc {

namespace {

/// How many letters must be put in, taken out or replaced to turn one text into the other.
std::size_t distance(std::string_view from, std::string_view to) {
  std::vector<std::size_t> row(to.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (char const letter : from) {
    // One row stands for the whole table: row[i] is the distance from the letters read so far to
    // the first i of the other text, and diagonal saves a value before it is overwritten.
    auto diagonal = row[0]++;
    for (std::size_t i = 0; i < to.size(); ++i) {
      auto const replaced = diagonal + (letter == to[i] ? 0 : 1);
      diagonal = row[i + 1];
      row[i + 1] = std::min({replaced, diagonal + 1, row[i] + 1});
    }
  }
  return row.back();
}

}  // namespace

// Half the letters may differ, but no more than three: nmae starts with the bound 3, so name at
// distance 2 passes.
Nearest::Nearest(std::string name)
    : name_(std::move(name)), distance_(std::min<std::size_t>(name_.size() / 2, 3) + 1) {}

void Nearest::consider(std::string_view spelling, std::string const& offer) {
  auto const distance = Modelc::distance(name_, spelling);
  if (distance >= distance_) return;
  distance_ = distance;
  offer_ = offer;
}

std::string Nearest::text() const {
  auto const found = "'" + name_ + "'";
  return offer_.empty() ? found : found + "; did you mean '" + offer_ + "'?";
}

}  // namespace Modelc
