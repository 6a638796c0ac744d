/*
 * Feeds short model texts to the parser and the checker and compares what comes out: either the
 * error messages or the links that the checker has set between names and definitions. In the tests
 * of errors, a ^ in the text marks the spot that an error should point at, and the messages are
 * listed in the order of the marks. The later tests go through the CheckedModel fixture, whose
 * read() parses, checks and insists on no errors, after which type() hands out definitions by
 * their position so that addresses can be compared. One test in between calls parse() and check()
 * itself, to see the order of errors across two files.
 */
#include "modelc/MarkedModel.h"

namespace Modelc {

// A suggestion is expected just where a similar name would have fitted: 'Secnds' lacks one letter
// of 'Seconds', while 'W' and 'x' resemble nothing in their models and get the bare message. 'V'
// is spelled correctly but lies in another namespace, so the suggestion is its full name, 'N::V'.
TEST(Checker, reportsUnknownNamesWithTheNearest) {
  // What counts as near depends on the kind expected at that place: 'sped' is held against the
  // attributes of A, 'handelLag' against operations, 'dst' against what the machine itself has,
  // and 'of' against the values of the enum E.
  MarkedModel const models[] = {
      {"entity A { x : ^Secnds }", {"expected a type, found 'Secnds'; did you mean 'Seconds'?"}},
      {"namespace N value V { v : U8 } namespace O entity A { x : ^V[^W] }",
       {"expected a type, found 'V'; did you mean 'N::V'?", "expected a type, found 'W'"}},
      {"entity A { speed : U32 } machine M of a : A { ^sped -> f f() }",
       {"expected an attribute of 'A', found 'sped'; did you mean 'speed'?"}},
      {"machine M { start -> ^handelLag, ^x handleLag() }",
       {"expected an operation, found 'handelLag'; did you mean 'handleLag'?",
        "expected an operation, found 'x'"}},
      {"entity A { x : U8 } machine M of a : A { write dest : A x => ^dst }",
       {"expected an attribute, found 'dst'; did you mean 'dest'?"}},
      {"entity A { speed : U8 } machine M of a : A { write dest : A speed => dest via f(^a.sped) }",
       {"expected an attribute of 'A', found 'sped'; did you mean 'speed'?"}},
      {"enum E { off = 0 } value V { e : ^E = of }",
       {"expected a value of 'E', found 'of'; did you mean 'off'?"}},
  };
  for (auto const& model : models) expectErrors(model);
}

TEST(Checker, reportsNamesGivenTwice) {
  // Forms of one operation are told apart by their number of arguments: f(b : String8) and f(a :
  // U8) both clash with f(a : Name), whatever their names and types, while f() and the form with
  // two arguments pass. An attribute b also reserves names such as bDel and newB, even though a
  // table of plain values gets no newB. Only bIs may be declared by hand, as it then takes the
  // place of the setter.
  MarkedModel const models[] = {
      {"entity A {}\nnamespace N entity A {}\nentity ^A {}",
       {"expected a new name, found 'N::A', which model:2 has"}},
      {"entity A {} enum ^A { a = 0 }", {"expected a new name, found 'A', which model:1 has"}},
      {"entity ^Name {}", {"expected a new name, found 'Name', which the language has"}},
      {"enum ^E { a = 0, a = 1 }", {"expected a new name, found 'a', which model:1 has"}},
      {"entity A {} namespace A entity ^V {}", {"expected a namespace around it, found the type 'A'"}},
      {"value A { x : U8 ^x : U16 }", {"expected a new name, found 'x', which model:1 has"}},
      {"entity A { x : U8 } entity B : A { ^x : U8 }", {"expected a new name, found 'x', which model:1 has"}},
      {"entity A { x : U8 } machine M of a : A { ^a : U8 }",
       {"expected a new name, found 'a', which is served"}},
      {"machine M { f() f(a : Name) ^f(b : String8) ^f(a : U8) f(b : U8, a : U8) }",
       {"expected a new name, found 'f', which model:1 has",
        "expected a new name, found 'f', which model:1 has"}},
      {"entity A { b : U8[U8] ^b(key : U8) : U8 ^bDel(key : U8) ^newB() bIs(key : U8, b : U8) }",
       {"expected a new name, found 'b', which model:1 has",
        "expected a new name, found 'bDel', which model:1 has",
        "expected a new name, found 'newB', which model:1 has"}},
      {"entity A { key a : U8 } entity B : A { key ^b : U8 }", {"expected a single key, found 'b'"}},
  };
  for (auto const& model : models) expectErrors(model);
}

TEST(Checker, reportsWhatDoesNotFit) {
  // Put before every case below, so a case must not define another Mode or Port. Port has one
  // attribute of each sort that the cases need: a key, an enum, a plain number, values by key and
  // entities by key. The line break at the end starts the case on a line of its own.
  std::string const types =
      "enum Mode { off = 0 } entity Port { key id : U8 mode : Mode speed : U32 up : bool[U8] many : Port[U8] "
      "}\n";
  // What a reaction may call depends on the keys at hand. The attribute mode has none, so only f()
  // fits; up is keyed by U8, so f() or f(U8) fits and f(x : U16) does not. In the fourth case mode
  // is reached through a ref keyed by U8, and that key brings the second form back.
  MarkedModel const models[] = {
      // Operations
      {"machine M of port : Port { mode -> ^f f(x : U8) }",
       {"expected 'f()', found only forms with other arguments"}},
      {"machine M of port : Port { up -> ^f f(x : U16) }",
       {"expected 'f()' or 'f(U8)', found only forms with other arguments"}},
      {"machine M { start -> ^f f(x : U8) }", {"expected 'f()', found only forms with other arguments"}},
      {"machine M { port : ref Port[U8] { start, mode -> ^f } f(x : U16) }",
       {"expected 'f()' or 'f(U8)', found only forms with other arguments"}},
      // Reactions
      {"machine M { ^mode -> f f() }", {"expected 'start' or 'stop', found 'mode'"}},
      {"machine M { ^repoint -> f f() }", {"expected 'start' or 'stop', found 'repoint'"}},
      {"machine M { read port : Port { ^start -> f } f() }",
       {"expected 'start' in the body of the machine, found it in the braces of an input"}},
      {"machine M of port : Port { ^id -> f f() }", {"expected an attribute that can change, found 'id'"}},
      {"entity E { ^stop -> f f() }", {"expected 'start', found 'stop'"}},
      {"value V { ^start -> f f() }", {"expected no reaction in a value, found 'start'"}},
      // Braces and each
      {"machine M { port : ^Port { mode -> f } f() }",
       {"expected an input or a ref before the braces, found 'Port'"}},
      {"machine M { x : ^U8 { mode -> f } f() }",
       {"expected an input or a ref before the braces, found 'U8'"}},
      {"entity E { port : ref ^Port { mode -> f } f() }", {"expected a machine that watches, found 'E'"}},
      {"machine M { read port : Port each x of ^port.up {} }",
       {"expected a collection of entities or machines, found 'up'"}},
      {"machine M { read port : Port each x of ^port {} }",
       {"expected a collection of entities or machines, found 'port'"}},
      {"entity E { many : Port[U8] each ^x of many {} }", {"expected a machine that watches, found 'E'"}},
      {"machine M { read port : Port each x of port.many { ^y -> f f() } }",
       {"expected an attribute of 'Port', found 'y'"}},
      {"machine M { read port : Port each x of port.many { read ^y : Port } }",
       {"expected a plain attribute in an each, found 'y'"}},
      {"machine M { read port : Port each x of port.many { enum ^E { a = 0 } } }",
       {"expected 'enum' in the body of the machine, found it in an each"}},
      {"machine M { many : Port[U8] each x of ^many {} }",
       {"expected an input, a 'ref' or the entry served of the same body, then its collection, found "
        "'many'"}},
      {"machine M { read port : Port each x of port.many { each y of ^port.many {} } }",
       {"expected an input, a 'ref' or the entry served of the same body, then its collection, found "
        "'port'"}},
      {"machine M { read port : Port } machine N : M { each x of ^port.many {} }",
       {"expected an input, a 'ref' or the entry served of the same body, then its collection, found "
        "'port'"}},
      // Copies
      {"machine M of port : Port { ^mode => out.speed write out : Port }",
       {"expected 'U32' or 'via', found 'Mode'"}},
      {"machine M of port : Port { ^up => out.speed via f write out : Port }",
       {"expected 'U32', found 'bool[U8]'"}},
      {"entity E { ^Speed : U32 }", {"expected a name with a small first letter, found 'Speed'"}},
      {"machine M of port : Port { ^id => out write out : Port }",
       {"expected an attribute that can change, found 'id'"}},
      {"machine M of port : Port { speed => ^out read out : Port }",
       {"expected something to write, found 'out', which is only read"}},
      {"machine M of port : Port { speed => ^out out : ref Port {} }",
       {"expected something to write, found 'out', which is only read"}},
      {"machine M of port : Port { speed => ^port }",
       {"expected something to write, found 'port', which is only read"}},
      {"machine M of port : Port { ^many => out write out : Port }",
       {"expected an attribute that can be set, found 'many'"}},
      {"machine M of port : Port { ^many => out.all write out : Ports } entity Ports { all : ref Port[U8] }",
       {"expected a value or 'via', found 'Port[U8]'"}},
      {"machine M of port : Port { speed => ^out.speed.x write out : Port }",
       {"expected an entity or machine before '.x', found 'speed'"}},
      {"machine M of port : Port { speed => ^out.port.speed write out : Ports } entity Ports { port : ref "
       "Port }",
       {"expected a shorter path, found 'out.port.speed'"}},
      {"machine M of port : Port { ^start => out write out : Port }",
       {"expected an attribute to copy, found 'start'"}},
      // What attributes hold
      {"entity E { x : ref ^U8 }", {"expected an entity or machine, found 'U8'"}},
      {"entity E { x : U8[^Port] }", {"expected a value, found 'Port'"}},
      {"value V { x : ^Port }", {"expected a value, found 'Port'"}},
      {"value V { key ^x : U8 }", {"expected a plain attribute in a value, found 'x'"}},
      {"entity E { read ^x : Port }", {"expected no input in an entity, found 'x'"}},
      {"machine M { read x : ^U8 }", {"expected an entity or machine, found 'U8'"}},
      {"machine M { read x : ^Port[U8] }", {"expected a single entity or machine, found 'Port[U8]'"}},
      {"machine M { fixed x : ^Port }", {"expected a value, found 'Port'"}},
      {"value V { x : U8 v : ^V }", {"expected a value that does not hold itself, found 'V'"}},
      {"value V { w : W } value W { v : ^V } entity E { x : U8[V] }",
       {"expected a value that does not hold itself, found 'V'"}},
      {"value ^V {}", {"expected a value with a field, found 'V'"}},
      {"value V { x : bool[U8] } entity E { v : ^V f(v : ^V) g(x : ^U8[U8]) }",
       {"expected a value without collections, found 'V'", "expected a value without collections, found 'V'",
        "expected a single value, entity or machine, found 'U8[U8]'"}},
      {"value V { x : F64 } entity E { a : U8[^V] b : U8[^Mode] }",
       {"expected a key, found 'V'", "expected a key, found 'Mode'"}},
      {"machine N { x : U8 } entity E { a : Port[^Name] b : ref Port[^Name] c : ^N[U8] }",
       {"expected 'U8', found 'Name'", "expected 'U8', found 'Name'",
        "expected something with a key, found 'N'"}},
      {"streamed entity E { a : ^Port b : ref ^E[Name] }",
       {"expected a streamed entity, found 'Port'",
        "expected a single 'ref' where all is streamed, found many"}},
      // Bases
      {"machine M : ^Port {}", {"expected a machine, found 'Port'"}},
      {"entity A : B {} entity B : C {} entity C : ^A {}",
       {"expected a base that is not derived from 'C', found 'A'"}},
      {"machine M of x : ^Mode {}", {"expected an entity or machine, found 'Mode'"}},
      {"extern machine X machine M : X { start -> ^f }", {"expected 'f' in a body of 'X', found no body"}},
      {"extern entity X machine M of x : X { ^y -> f f() }",
       {"expected 'y' in a body of 'X', found no body"}},
  };
  // Taken by value, because the array is const and the text is about to change.
  for (auto model : models) {
    // The marks are part of the text and move along with it, so nothing has to be counted again
    // after the shared types are put in front.
    model.text = types + model.text;
    expectErrors(model);
  }
}

// Most rows set a value that fits beside one that just fails: 255 is the last U8 and 256 is one
// too many, -1 suits S32 but not U64, and none suits a ref but not an entity held directly. Both
// entries of the last two, Pair and the table, fail.
TEST(Checker, comparesFirstValuesWithTheirTypes) {
  // A value type with a single field takes a first value for that field, so Cost accepts 1 but not
  // the text "1". Pair has two fields and accepts no single number. The mark stands before the
  // type, although the message quotes the value.
  expectErrors({R"(
    enum Mode { off = 0 }
    value Cost { value : U32 }
    value Pair { a, b : U32 }
    entity E {
      a : bool = true      b : ^bool = 1        c : U8 = 255         d : ^U8 = 256
      e : S32 = -1         f : ^U64 = -1        g : F32 = 0.1        h : ^U32 = 1.0
      i : Seconds = 0      j : ^F64 = "0"       k : Name = "a b"     l : ^String8 = a
      m : Mode = off       n : ^Mode = 0        o : ref E = none     p : ^E = none
      q : Cost = 1         r : ^Cost = "1"      s : ^Pair = 1        t : ^U8[U8] = 1
    })",
                {"expected a value of 'bool', found '1'", "expected a value of 'U8', found '256'",
                 "expected a value of 'U64', found '-1'", "expected a value of 'U32', found '1.0'",
                 "expected a value of 'F64', found '\"0\"'", "expected a value of 'String8', found 'a'",
                 "expected a value of 'Mode', found '0'", "expected a value of 'E', found 'none'",
                 "expected a value of 'Cost', found '\"1\"'", "expected a value of 'Pair', found '1'",
                 "expected a value of 'U8[U8]', found '1'"}});
}

/// A mistake of one type or member would show wherever it is used.
TEST(Checker, saysNothingOfWhatFollowsFromAMistake) {
  // Four unknown types must give four errors and no more. The base of A is unknown, so 'other'
  // might have come from there and is passed over; 'lost' has no known type, so neither its copies
  // nor the each over it can be judged. Even g, which no machine here declares, is not reported,
  // because each use of it hangs on one of the unknown types.
  expectErrors({R"(
    entity A : ^Nowhere {
      lost : ^Gone
      kept : U32
    }
    machine M of a : A {
      lost, other -> f
      lost, other => out
      lost => out.kept
      write out : A { other -> f }
      each x of a.lost { y -> g }
      each x2 of a.other {}
      f()
    }
    machine N of b : ^Gone2 { z -> g  z => b.c }
    machine O : ^Gone3 { start -> g })",
                {"expected a type, found 'Nowhere'", "expected a type, found 'Gone'",
                 "expected a type, found 'Gone2'", "expected a type, found 'Gone3'"}});
}

// Files come in the order in which they were parsed, not by name, and lines rise within each file.
TEST(Checker, sortsErrorsByFileAndLine) {
  Models models;
  parse(models, "z", "value V { x : X }");
  parse(models, "a", "value W {\n x : X\n}\nenum V { v = 0 }");
  // Runs once, after both files are in, so that it sees the definitions of all of them together.
  check(models);
  std::string order;
  for (auto const& error : models.errors) order += *error.place.file + std::to_string(error.place.line) + " ";
  EXPECT_EQ(order, "z1 a2 a4 ");
}

// For models that must be right: what is of interest is where the checker's pointers lead.
class CheckedModel : public testing::Test {
 protected:
  // A failed ASSERT leaves only this method, not the test that called it, so a test goes on with
  // whatever the checker left behind.
  void read(std::string const& text) {
    parse(models, "model", text);
    check(models);
    // The first error is looked up only when the assertion fails, so an empty list is never
    // indexed.
    ASSERT_TRUE(models.errors.empty()) << models.errors[0].text;
  }

  // Counts definitions in the order of the text, from 0. An enum inside a body is a member of that
  // body and takes no number here. A position past the end throws, through at().
  Definition const& type(std::size_t at) const { return *models.definitions.at(at); }

  // Owns what the tests point into. GoogleTest makes a new fixture for each test, so no
  // definitions carry over.
  Models models;
};

// Bodies lie within each other here: the machine, the each over outer, and the each over inner.
// The field outwards counts how many bodies a name was found away from the one that uses it.
TEST_F(CheckedModel, findsNamesInTheNearestBody) {
  read(R"(
    entity Port { key id : U8  speed : U32  lag : ref Port  port : Port[U8] }
    machine M of top : Port {
      write out : Port { speed => out }
      each outer of top.port {
        dest : ref Port
        each inner of outer.port {
          speed => out
          speed => dest.speed via f(top.speed, inner.speed)
          port -> handle
        }
      }
      handle(id : U8)
      handle()
    })");
  auto const& port = type(0);
  auto const& speed = port.body[1];
  auto const& machine = type(1);
  // The braces of an input belong to the body that has the input, so out is found without a step
  // outwards.
  EXPECT_EQ(machine.body[0].attribute.reactions[0].copy->destination.outwards, 0);
  auto const& outer = *machine.body[1].each;
  auto const& inner = *outer.body[1].each;
  // An each knows the type of its entries, the machine it runs in and the each around it.
  EXPECT_EQ(inner.entry, &port);
  EXPECT_EQ(inner.machine, &machine);
  EXPECT_EQ(inner.outer, &outer);

  // Here out is a member of the machine, two bodies away from inner. The copy names no attribute,
  // so the target is the attribute of the same name in Port, which is speed.
  auto const& toObject = *inner.body[0].reaction.copy;
  EXPECT_EQ(toObject.destination.outwards, 2);
  EXPECT_TRUE(toObject.isToObject);
  EXPECT_EQ(toObject.target, &speed);
  // This one names the attribute itself, and dest is a member of outer, one body away. The
  // function after 'via' is declared nowhere in the model, and the checker accepts that.
  auto const& toAttribute = *inner.body[1].reaction.copy;
  EXPECT_EQ(toAttribute.destination.outwards, 1);
  EXPECT_TRUE(toAttribute.isToObject);
  EXPECT_EQ(toAttribute.target, &speed);
  // The name top stands for what the machine serves and not for a member, which fromEntry records;
  // it belongs to the machine, hence two steps.
  EXPECT_TRUE(toAttribute.arguments[0].fromEntry);
  EXPECT_EQ(toAttribute.arguments[0].outwards, 2);
  EXPECT_EQ(toAttribute.arguments[1].outwards, 0);
  // The first step is null because inner names the entry of the each, which no member stands for.
  // The second step is the attribute read from it.
  EXPECT_EQ(toAttribute.arguments[1].steps, (std::vector<Member const*>{nullptr, &speed}));

  // A single reaction can find both forms of an operation: port has a key, so handle(id : U8) is
  // kept as the keyed form and handle() as the plain one.
  auto const& call = inner.body[2].reaction.calls[0];
  EXPECT_EQ(call.outwards, 2);
  EXPECT_EQ(call.keyed, &machine.body[2]);
  EXPECT_EQ(call.plain, &machine.body[3]);
}

// Definitions are numbered 0 for Stp::Cost, 1 for Stp::Id, 2 for P2p::Stp::Id, 3 for Base, 4 for
// Port and 5 for Seen.
TEST_F(CheckedModel, findsTypesFromTheInnerNamespaceOutwards) {
  read(R"(
    namespace Stp value Cost { value : U32 } value Id { value : U32 }
    namespace P2p::Stp value Id { value : U32 }
    entity Base { enum State { on = 1 } }
    namespace P2p
    entity Port : Stp::Base { cost : Stp::Cost  id : Stp::Id  other : ::Stp::Id  state : State }
    value Seen { state : Stp::Base::State })");
  auto const held = [this](std::size_t at, std::size_t member) {
    return type(at).body[member].attribute.held.type;
  };
  // P2p::Stp is nearer but has no Cost, so the search goes on outwards and ends at the outer Stp.
  EXPECT_EQ(held(4, 0).definition, &type(0));
  // The nearer P2p::Stp has an Id of its own, which hides the outer one.
  EXPECT_EQ(held(4, 1).definition, &type(2));
  // A leading :: starts at the outermost namespace and so reaches the Id that is hidden otherwise.
  EXPECT_EQ(held(4, 2).definition, &type(1));
  auto const* state = type(3).body[0].enumeration.get();
  // State is found through the base of Port, without naming Base; the value Seen has no such base
  // and must spell out the path. Both must lead to the same enumeration object.
  EXPECT_EQ(held(4, 3).enumeration, state);
  EXPECT_EQ(held(5, 0).enumeration, state);
}

// Operations without a number get no row of their own from ClassWriter::operation.
TEST_F(CheckedModel, marksOperationsThatAreNoMembersOfTheirOwn) {
  // Base::run is reached through Middle, which does not mention it, so the search for an
  // overridden operation must go past the direct base.
  read(R"(
    machine Base { run() }
    machine Middle : Base {}
    machine M : Middle { run()  entry : U32[U8]  entryIs(key : U8, entry : U32)  entries()  handleInitialized() }
    entity E { handleInitialized()  entries() })");
  std::string unnumbered;
  std::string overriding;
  for (auto const& definition : models.definitions) {
    for (auto const& member : definition->body) {
      if (!member.isNumbered) unnumbered += definition->name + "::" + member.name + " ";
      if (member.overrides) overriding += definition->name + "::" + member.name + " ";
    }
  }
  // entryIs stands in for the setter of the attribute entry, which has its number already.
  // handleInitialized counts as unnumbered in the entity but not in the machine.
  EXPECT_EQ(unnumbered, "M::entryIs E::handleInitialized ");
  EXPECT_EQ(overriding, "M::run ");
}

}  // namespace Modelc
