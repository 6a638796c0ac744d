#pragma once

#include <gtest/gtest.h>

#include "modelc/Model.h"

namespace Modelc {

/// A model for tests of errors: a ^ stands before each place where one is expected.
struct MarkedModel {
  std::string text;
  std::vector<std::string> errors;  ///< in the order of the marks
};

/// Compares the errors of a model with those expected, as "line:column: text".
inline void expectErrors(MarkedModel const& marked) {
  SCOPED_TRACE(marked.text);
  std::string text;
  std::vector<std::string> expected;
  int line = 1;
  int column = 1;
  auto const add = [](auto& errors, int line, int column, std::string const& error) {
    errors.push_back(std::to_string(line) + ":" + std::to_string(column) + ": " + error);
  };
  for (char const letter : marked.text) {
    if (letter == '^') {
      ASSERT_LT(expected.size(), marked.errors.size());
      add(expected, line, column, marked.errors[expected.size()]);
      continue;
    }
    text += letter;
    ++column;
    if (letter != '\n') continue;
    ++line;
    column = 1;
  }
  ASSERT_EQ(expected.size(), marked.errors.size());

  Models models;
  parse(models, "model", text);
  check(models);
  std::vector<std::string> found;
  for (auto const& [place, error] : models.errors) add(found, place.line, place.column, error);
  EXPECT_EQ(found, expected);
}

}  // namespace Modelc
