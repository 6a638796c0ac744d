#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

// All models of one run, as the parser read them and with every name resolved by the checker. The emitters
// read this and nothing else.

namespace Modelc {

struct Definition;
struct Each;
struct Enumeration;
struct Member;

/// Where something was written, for messages and for the comments in generated code.
struct Place {
  std::string const* file = nullptr;
  int line = 0;
  int column = 0;
};

/// The name of a type as written, and what it names.
struct TypeName {
  std::vector<std::string> parts;  ///< "Stp", "PathCost"
  bool global = false;             ///< written with a leading ::
  Place place;

  // Set by the checker; exactly one of the three.
  std::string builtin;  ///< "U32", "Name", …; Seconds stays "Seconds"
  Enumeration const* enumeration = nullptr;
  Definition const* definition = nullptr;
};

/// What an attribute or an argument holds.
struct Held {
  bool isRef = false;
  TypeName type;
  std::optional<TypeName> key;  ///< of a collection
};

struct Enumerator {
  std::string name;
  long long number = 0;
};

struct Enumeration {
  std::string name;
  std::vector<Enumerator> enumerators;
  Place place;
  std::vector<std::string> space;     ///< the namespace it stands in
  Definition const* owner = nullptr;  ///< the type it is nested in, if any
};

/// A value written in a model: 0.01, "text", true, none, local.
struct Literal {
  enum class Kind { number, text, name } kind = Kind::number;
  std::string spelling;  ///< of a text: without its quotes
};

/// Members reached one after the other: protoStatus.mlagVersion.
struct Path {
  std::vector<std::string> names;
  Place place;

  // Set by the checker.
  int outwards = 0;                  ///< how many bodies further out the first name was found: 0 is its own
  bool fromEntry = false;            ///< the first name is the entry served, by an each or a "machine … of"
  std::vector<Member const*> steps;  ///< the member that each name stands for; null for the entry served
};

/// "a, b -> f, g" is kept as one reaction for every name on the left.
struct Reaction {
  enum class Trigger { start, repoint, stop, attribute } trigger = Trigger::attribute;
  std::string name;  ///< as written: start, repoint, stop or an attribute
  Place place;

  struct Call {
    std::string operation;
    Place place;
    // Set by the checker.
    int outwards = 0;               ///< as in Path
    Member const* plain = nullptr;  ///< its form without arguments
    Member const* keyed = nullptr;  ///< its form with one argument
  };
  std::vector<Call> calls;  ///< of "->"

  struct Copy {
    Path destination;             ///< as written
    std::string via;              ///< the converting function, or empty
    std::vector<Path> arguments;  ///< that it gets besides the value
    // Set by the checker.
    /// The attribute written: the one at the path's end, or the one there that is named like the source.
    Member const* target = nullptr;
    bool isToObject = false;  ///< the path's first name is that of the object that has the target
  };
  std::optional<Copy> copy;  ///< of "=>"

  // Set by the checker.
  Member const* attribute = nullptr;  ///< of the watched type; null for start, repoint, stop
};

struct Attribute {
  enum class Role { plain, key, fixed, read, write, owner } role = Role::plain;
  Held held;
  std::optional<Literal> first;  ///< "= x"
  bool braces = false;
  std::vector<Reaction> reactions;  ///< in the braces
};

struct Parameter {
  std::string name;
  Held held;
};

struct Operation {
  std::vector<Parameter> parameters;
  std::optional<Held> result;
};

/// "each a of b.c { … }": a small machine on every entry of c.
struct Each {
  Path path;  ///< its last step is the collection
  std::vector<Member> body;

  // Set by the checker.
  Definition const* entry = nullptr;    ///< type of the entries
  Definition const* machine = nullptr;  ///< that it stands in, to whatever depth
  Each const* outer = nullptr;          ///< the each around it, or null
};

/// One line of a body. Lists ("a, b : U32") are kept as one member for each name.
struct Member {
  enum class Kind { attribute, operation, reaction, each, enumeration } kind = Kind::attribute;
  std::string name;  ///< empty for a reaction
  Place place;
  Attribute attribute;
  Operation operation;
  Reaction reaction;
  std::unique_ptr<Each> each;
  std::unique_ptr<Enumeration> enumeration;

  // Set by the checker.
  bool isNumbered = true;  ///< not an operation in place of a generated member, nor an entity's start
  bool overrides = false;  ///< an operation that the base declares too
};

struct Definition {
  enum class Kind { value, entity, machine } kind = Kind::value;
  bool isExtern = false;
  bool streamed = false;
  bool hasBody = false;
  std::string name;
  std::vector<std::string> space;
  std::optional<TypeName> base;
  std::string ofName;  ///< "machine M of name : T"
  std::optional<TypeName> of;
  std::vector<Member> body;
  Place place;
  std::string trace;  ///< trace facility of its file, or empty
};

struct Models {
  std::vector<std::unique_ptr<std::string>> files;  ///< names as given on the command line, in order
  std::vector<std::unique_ptr<Definition>> definitions;
  std::vector<std::unique_ptr<Enumeration>> enumerations;  ///< those that stand outside a type

  struct Error {
    Place place;
    std::string text;  ///< "expected …, found …"
  };
  std::vector<Error> errors;  ///< in the order of files and lines
};

/// Reads one file into the models. Errors are collected, and reading goes on with the next member.
void parse(Models& models, std::string const& file, std::string const& text);

/// Resolves every name and reports what does not fit. To be called once, after all files were read.
void check(Models& models);

}  // namespace Modelc
