#pragma once

#include <string_view>
#include <vector>

#include "modelc/Model.h"

namespace Modelc {

struct Token {
  enum class Kind { name, number, text, symbol, end } kind = Kind::end;
  std::string_view spelling;  ///< of a text: without its quotes
  Place place;
  bool startsLine = false;
};

/// Splits a model into its tokens; the last one is its end. A text stays on its line and has no escapes.
/// What is no token at all comes back as a symbol that no rule expects, so that the parser reports it.
std::vector<Token> tokens(std::string const& file, std::string_view model);

}  // namespace Modelc
