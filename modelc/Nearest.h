#pragma once

#include <string>
#include <string_view>

namespace Modelc {

/// Looks for the name that the writer of an unknown one may have meant.
class Nearest {
 public:
  explicit Nearest(std::string name);

  void consider(std::string const& candidate) { consider(candidate, candidate); }
  /// Of two that are spelled as much alike, the first stays.
  void consider(std::string_view spelling, std::string const& offer);

  /// "'nmae'; did you mean 'name'?", without the question when nothing comes near.
  std::string text() const;

 private:
  std::string name_;
  std::size_t distance_;  ///< that the next candidate must stay below
  std::string offer_;
};

}  // namespace Modelc
