/*
 * Copies a text line by line and splits lines of more than 110 characters. fitted drops needless
 * blank lines and hands the rest to fit, which moves a trailing comment above its line, then
 * unfolds a body written on one line, and then breaks what is still too long where findBreak finds
 * it cheapest. fit appends to the result, whose end tells fitted whether the next blank line is
 * needed.
 */
#include "modelc/Fit.h"

#include <cctype>
#include <sstream>
#include <string_view>

namespace Modelc {

namespace {

constexpr std::size_t limit = 110;

struct Break {
  std::size_t at = 0;
  int price = 0;
  bool isInText = false;
};

/// The last of the cheapest places for a break: outside brackets it costs least, within a text most.
Break findBreak(std::string_view line, std::size_t indent) {
  Break best;
  int depth = 0;
  bool isInText = false;
  for (std::size_t at = indent + 1; at < line.size() && at < limit; ++at) {
    char const last = line[at - 1];
    auto const before = line.substr(0, at);
    if (last == '"') isInText = !isInText;
    if (!isInText) {
      bool const isAngle = last == '<' && at > 1 && std::isalnum(static_cast<unsigned char>(line[at - 2]));
      if (last == '(' || last == '[' || last == '{' || isAngle) ++depth;
      if (last == ')' || last == ']' || last == '}' || (last == '>' && !before.ends_with("->"))) --depth;
    }
    bool const isPlace = isInText ? last == ' '
                                  : last == '(' || before.ends_with(", ") || before.ends_with(" = ") ||
                                        line.substr(at).starts_with(": ");
    // A comma at depth 1 costs 2, a break right after the opening bracket 3 and " = " outside
    // brackets 0. So f(a, b, c) breaks at a comma, and among equals the last one wins, which fills
    // the line.
    int const price = isInText ? 99 : 2 * depth + (last == '(');
    if (isPlace && (!best.at || price <= best.price)) best = {at, price, isInText};
  }
  return best;
}

void fit(std::string line, std::string& text) {
  if (line.size() <= limit || line.starts_with('#')) {
    text += line + "\n";
    return;
  }
  std::string const blanks(line.find_first_not_of(' '), ' ');
  if (auto const comment = line.find("  // "); comment != std::string::npos) {
    text += blanks + line.substr(comment + 2) + "\n";
    return fit(line.substr(0, comment), text);
  }
  if (auto const body = line.find(" { "); body != std::string::npos && line.ends_with(" }")) {
    fit(line.substr(0, body + 2), text);
    fit(blanks + "  " + line.substr(body + 3, line.size() - body - 5), text);
    text += blanks + "}\n";
    return;
  }
  while (line.size() > limit) {
    auto const next = findBreak(line, line.find_first_not_of(' '));
    // Without a place to break, the line stays too long.
    if (!next.at) break;
    auto const head = line.substr(0, next.at);
    // Blanks at a break are dropped in code but kept in a text, where they belong to its value.
    // The text is closed here and opened again on the next line.
    text += (next.isInText ? head + '"' : head.substr(0, head.find_last_not_of(' ') + 1)) + "\n";
    line = blanks + "    " + (next.isInText ? "\"" : "") + line.substr(next.at);
  }
  text += line + "\n";
}

}  // namespace

std::string fitted(std::string const& text) {
  std::string result;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    bool const separatesNothing = result.ends_with("\n\n") || result.ends_with("public:\n");
    if (!line.empty() || !separatesNothing) fit(line, result);
  }
  return result;
}

}  // namespace Modelc
