/*
 * Checks line breaking by comparing whole lines before and after, and the filling of templates by
 * its result and by when it throws.
 */
#include "modelc/Fit.h"

#include <gtest/gtest.h>

#include "modelc/Cpp.h"

namespace Modelc {

TEST(Fit, breaksWhatIsTooLong) {
  // With words of 40 letters two arguments fit and three do not: the first case has 88 characters,
  // the second 130, and it breaks at the later of two commas that cost the same.
  std::string const a(40, 'a'), b(40, 'b'), c(40, 'c');
  struct {
    std::string line, fitted;
  } const cases[] = {
      {"  f(" + a + ", " + b + ");", "  f(" + a + ", " + b + ");"},
      {"  f(" + a + ", " + b + ", " + c + ");", "  f(" + a + ", " + b + ",\n      " + c + ");"},
      {"  " + a + " x = g<" + b + ", " + c + ">();", "  " + a + " x =\n      g<" + b + ", " + c + ">();"},
      {a + " f(" + b + ") { return " + c + "; }", a + " f(" + b + ") {\n  return " + c + ";\n}"},
      {"  g(\"" + a + " " + b + " " + c + "\");",
       "  g(\n      \"" + a + " " + b + " \"\n      \"" + c + "\");"},
      {"class " + a + " : public " + b + " {  // " + c, "// " + c + "\nclass " + a + " : public " + b + " {"},
      {"#include \"" + a + b + c + "\"", "#include \"" + a + b + c + "\""},
      {"class X {\n public:\n\n  int x;\n\n\n  int y;", "class X {\n public:\n  int x;\n\n  int y;"},
  };
  for (auto const& [line, expected] : cases) EXPECT_EQ(fitted(line), expected + "\n");
}

TEST(Fit, aTemplateHasNoWordThatNobodySet) {
  // The braces end the word before "Is"; in $name_ the underscore ends it.
  EXPECT_EQ(filled("$Type ${name}Is($Type $name_);", {{"Type", "U32"}, {"name", "speed"}}),
            "U32 speedIs(U32 speed_);");
  EXPECT_THROW(filled("$name = $first;", {{"name", "speed"}}), std::logic_error);
}

}  // namespace Modelc
