/*
 * Cuts a model into tokens from front to back. tokens passes over line ends, blanks and comments
 * while it counts lines and columns, and lets lexeme decide the kind and length of the rest by its
 * first characters. Tokens hold views into the model and their places point to the file name, so
 * both must outlive them.
 */
#include "modelc/Lexer.h"

#include <algorithm>

namespace Modelc {

namespace {

using Kind = Token::Kind;

constexpr std::string_view digits = "0123456789";
constexpr std::string_view wordCharacters = "0123456789_abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";

/// Where the first character that is none of these stands, from a place on.
std::size_t endOf(std::string_view characters, std::string_view text, std::size_t from) {
  return std::min(text.find_first_not_of(characters, from), text.size());
}

bool hasDigit(std::string_view text, std::size_t at) {
  return at < text.size() && digits.find(text[at]) != std::string_view::npos;
}

/// Blanks or a comment, up to the end of the line at most.
std::size_t blankLength(std::string_view text) {
  if (text.starts_with("//")) return std::min(text.find('\n'), text.size());
  return endOf(" \t\r", text, 0);
}

struct Lexeme {
  Kind kind;
  std::size_t length;
};

Lexeme number(std::string_view text) {
  // The first character is a digit, or a minus with a digit behind it, so the search starts at 1.
  // A point counts when a digit follows: 1.5 is one number, "1." a number and a symbol, and 3abc a
  // single symbol.
  auto end = endOf(digits, text, 1);
  if (text.substr(end).starts_with('.') && hasDigit(text, end + 1)) end = endOf(digits, text, end + 1);
  auto const wordEnd = endOf(wordCharacters, text, end);
  return {wordEnd == end ? Kind::number : Kind::symbol, wordEnd};
}

Lexeme quoted(std::string_view text) {
  // Stops at the first quote, backslash or line end. Unless that is the quote, the rest of the
  // line becomes one symbol.
  auto const end = text.find_first_of("\"\\\n", 1);
  if (end != std::string_view::npos && text[end] == '"') return {Kind::text, end + 1};
  return {Kind::symbol, std::min(text.find('\n'), text.size())};
}

Lexeme symbol(std::string_view text) {
  for (auto const* pair : {"::", "->", "=>"}) {
    if (text.starts_with(pair)) return {Kind::symbol, 2};
  }
  // Bytes of the form 10xxxxxx continue a UTF-8 character; taking them along keeps it whole in a
  // message.
  auto const isContinuation = [](char byte) { return (byte & 0xc0) == 0x80; };
  auto const end = std::find_if_not(text.begin() + 1, text.end(), isContinuation);
  return {Kind::symbol, static_cast<std::size_t>(end - text.begin())};
}

Lexeme lexeme(std::string_view text) {
  if (hasDigit(text, text.front() == '-' ? 1 : 0)) return number(text);
  if (auto const length = endOf(wordCharacters, text, 0)) return {Kind::name, length};
  return text.front() == '"' ? quoted(text) : symbol(text);
}

}  // namespace

std::vector<Token> tokens(std::string const& file, std::string_view model) {
  std::vector<Token> result;
  Place place{&file, 1, 1};
  bool startsLine = true;
  auto const take = [&](std::size_t length) {
    auto const taken = model.substr(0, length);
    model.remove_prefix(length);
    place.column += static_cast<int>(length);
    return taken;
  };
  while (!model.empty()) {
    if (model.front() == '\n') {
      take(1);
      place = {&file, place.line + 1, 1};
      startsLine = true;
    } else if (auto const blank = blankLength(model)) {
      take(blank);
    } else {
      auto const [kind, length] = lexeme(model);
      // The place is copied before take moves the column on, so it is that of the first character.
      Token token{kind, {}, place, startsLine};
      token.spelling = take(length);
      if (kind == Kind::text) token.spelling = token.spelling.substr(1, length - 2);
      result.push_back(token);
      startsLine = false;
    }
  }
  result.push_back({Kind::end, {}, place, true});
  return result;
}

}  // namespace Modelc
