/*
 * Feeds small texts to parse() and checks the definitions, members and messages that it leaves in
 * a Models. Texts that must parse go through Parsed, which expects no errors, and the tests then
 * look into the bodies it holds. Wrong texts stand in a table with one '^' before each token that
 * a message says was found, and go to expectErrors one by one.
 */
#include "modelc/MarkedModel.h"

namespace Modelc {

namespace {

/// A model without errors of spelling, whatever its names mean.
struct Parsed {
  explicit Parsed(std::string const& text) {
    parse(models, "model", text);
    // What follows << is evaluated only when the check fails, so at(0) never meets an empty list.
    EXPECT_TRUE(models.errors.empty()) << models.errors.at(0).text;
  }

  std::vector<Member> const& body(std::size_t at = 0) const { return models.definitions.at(at)->body; }

  Models models;
};

}  // namespace

TEST(Parser, wordsAreKeywordsOnlyBeforeNames) {
  // In 'machine machine of of : extern' the first and third words are keywords, the others names.
  Parsed const model(R"(
    namespace value trace entity
    machine machine of of : extern {
      key, each : ref { start -> stop }
      read read : ref ::ref[enum]
      via => of.via via via(key)
      enum(each : key) : read
    })");
  auto const& machine = *model.models.definitions.at(0);
  EXPECT_EQ(machine.space, std::vector<std::string>{"value"});
  EXPECT_EQ(machine.trace, "entity");
  EXPECT_EQ(machine.ofName, "of");
  ASSERT_EQ(model.body().size(), 5u);
  EXPECT_EQ(model.body()[1].name, "each");
  // No name follows 'ref' in 'each : ref { ... }', so it is the name of the type here and marks no
  // reference.
  EXPECT_FALSE(model.body()[1].attribute.held.isRef);
  EXPECT_EQ(model.body()[2].attribute.role, Attribute::Role::read);
  EXPECT_TRUE(model.body()[2].attribute.held.isRef);
  EXPECT_EQ(model.body()[3].reaction.copy->via, "via");
  EXPECT_EQ(model.body()[4].operation.parameters.at(0).name, "each");
}

TEST(Parser, listsStandForOneMemberEach) {
  // Two names before ':' and two before '=>' give four members. The block in braces likewise gives
  // 'b' two reactions, one for 'c' and one for 'start'.
  Parsed const model(R"(
    entity A {
      a, b : U32 = -1 { c, start -> f, g }
      c, stop => d.e
    })");
  ASSERT_EQ(model.body().size(), 4u);
  auto const& b = model.body()[1];
  EXPECT_EQ(b.name, "b");
  // Columns count from 1: six spaces, 'a', a comma and a space put 'b' at 10.
  EXPECT_EQ(b.place.column, 10);
  EXPECT_EQ(b.attribute.first->spelling, "-1");
  ASSERT_EQ(b.attribute.reactions.size(), 2u);
  EXPECT_EQ(b.attribute.reactions[1].trigger, Reaction::Trigger::start);
  EXPECT_EQ(b.attribute.reactions[1].calls.at(1).operation, "g");
  auto const& stop = model.body()[3].reaction;
  EXPECT_EQ(stop.trigger, Reaction::Trigger::stop);
  EXPECT_EQ(stop.copy->destination.names, (std::vector<std::string>{"d", "e"}));
}

TEST(Parser, namespacesAndTraceHoldUntilTheNext) {
  Parsed const model(R"(
    value A {}
    namespace B::C
    trace T
    value D { enum E { none = -1 } }
    namespace F
    extern value G
    enum H { h = 2147483647 }  // the last)");
  // std::tie keeps references, so &d below is the address of the definition itself and can be
  // compared with the owner.
  auto const& [a, d, g] = std::tie(*model.models.definitions.at(0), *model.models.definitions.at(1),
                                   *model.models.definitions.at(2));
  EXPECT_TRUE(a.space.empty());
  EXPECT_EQ(a.trace, "");
  EXPECT_EQ(d.space, (std::vector<std::string>{"B", "C"}));
  EXPECT_EQ(d.body.at(0).enumeration->owner, &d);
  // 'namespace F' replaces B::C instead of nesting in it, while trace T goes on.
  EXPECT_EQ(g.space, std::vector<std::string>{"F"});
  EXPECT_EQ(g.trace, "T");
  EXPECT_FALSE(g.hasBody);
  auto const& h = *model.models.enumerations.at(0);
  EXPECT_EQ(h.space, g.space);
  EXPECT_EQ(h.enumerators.at(0).number, 2147483647);
}

TEST(Parser, reportsEachMistakeOnceAndGoesOn) {
  // Reading resumes after a wrong member, so 'fine : U32' adds no message. In the last text
  // '^value' gets a single one, although the each and the machine are both still open.
  MarkedModel const models[] = {
      {"^thing A {}", {"expected a definition, found 'thing'"}},
      {"streamed ^value A {}", {"expected 'entity', found 'value'"}},
      {"value A^", {"expected '{', found the end"}},
      {"value A ^: B {}", {"expected '{', found ':'"}},
      {"entity A { x ^U32 }", {"expected ':', '(', '->' or '=>', found 'U32'"}},
      {"entity A { x : U32[U8 ^}", {"expected ']', found '}'"}},
      {"entity A { x : U32^; }", {"expected a name, found ';'"}},
      {"entity A { x : U32 = ^0x10 }", {"expected a number, a text or a name, found '0x10'"}},
      {"entity A { x : Name = ^\"a\n}", {"expected a number, a text or a name, found '\"a'"}},
      {"entity A { ^switch : U32 }", {"expected a name that C++ leaves free, found 'switch'"}},
      {"machine A { start -> ^}", {"expected a name, found '}'"}},
      {"machine A { each a ^: b {} }", {"expected 'of', found ':'"}},
      {"enum E { a = ^1.5 }", {"expected a whole number of 32 bits, found '1.5'"}},
      {"enum E { a = ^2147483648 }", {"expected a whole number of 32 bits, found '2147483648'"}},
      {R"(
        entity A {
          x : ^: U32 { y -> f }
          f(a ^U32, b : U32)
          z : U32 ^?
          fine : U32
        }
        ^value 1 { x : U32 }
        value Fine {})",
       {"expected a name, found ':'", "expected ':', found 'U32'", "expected a name, found '?'",
        "expected a definition, found 'value'"}},
      {R"(
        machine A {
          read b : B {
            c -> d
          ^read e : E
          each f of g {
            h -> i
        ^value Fine {})",
       {"expected '}', found 'read'", "expected '}', found 'value'"}},
  };
  for (auto const& model : models) expectErrors(model);
}

// Ten thousand open blocks must end in a message instead of using up the call stack.
TEST(Parser, survivesAnyDepth) {
  std::string text = "machine A { ";
  for (int i = 0; i < 10000; ++i) text += "each a of b { ";
  Models models;
  parse(models, "model", text);
  ASSERT_FALSE(models.errors.empty());
  EXPECT_EQ(models.errors[0].text, "expected fewer blocks in one another, found '{'");
}

}  // namespace Modelc
