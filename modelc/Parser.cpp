/*
 * Turns the tokens of one file into definitions and enumerations and appends them to the models.
 * The functions for the rules share one position, next_, which moves on when a token is taken and
 * stays on the offending one when a rule fails. Mistakes are thrown by fail and caught by attempt,
 * which wraps the entries of a file and the rules of a block, so that one mistake does not end the
 * reading. Namespace, trace facility, owner and block depth are state of the parser and are not
 * handed from rule to rule.
 */
#include <algorithm>
#include <charconv>
#include <cstdint>

#include "modelc/Errors.h"
#include "modelc/Lexer.h"

namespace Modelc {

namespace {

/// Names become names in C++, where these have a meaning. Those that the language uses itself are left out.
constexpr std::string_view taken[] = {
    "alignas",  "alignof",  "and",     "asm",      "auto",     "break",     "case",      "catch",
    "char",     "class",    "compl",   "concept",  "const",    "constexpr", "continue",  "default",
    "delete",   "do",       "double",  "else",     "explicit", "export",    "float",     "for",
    "friend",   "goto",     "if",      "inline",   "int",      "long",      "mutable",   "new",
    "noexcept", "not",      "nullptr", "operator", "or",       "private",   "protected", "public",
    "register", "requires", "return",  "short",    "signed",   "sizeof",    "static",    "struct",
    "switch",   "template", "this",    "throw",    "try",      "typedef",   "typeid",    "typename",
    "union",    "unsigned", "using",   "virtual",  "void",     "volatile",  "while",     "xor"};

/// Reads a file by recursive descent: one function for each rule of the grammar, in its order.
class Parser {
 public:
  // tokens_ is declared before next_, so it is filled when next_ is set to its start. It is const,
  // so the iterator stays valid.
  Parser(Models& models, std::string const& file, std::string_view text)
      : models_(models), tokens_(tokens(file, text)), next_(tokens_.begin()) {}

  void file();

 private:
  struct Name {
    std::string spelling;
    Place place;
  };

  void definition();
  void head(Definition& definition);
  Enumeration enumeration();
  Enumerator enumerator();
  std::vector<Member> body();
  void member(std::vector<Member>& body);
  Attribute::Role role();
  Attribute attribute(Attribute::Role role);
  Held held();
  Operation operation();
  Parameter parameter();
  std::vector<Reaction> reaction(std::vector<Name> const& names);
  Reaction::Copy copy();
  Each each();
  std::vector<Name> names();
  Name name();
  Path path();
  TypeName type();
  Literal literal();

  /// "{ rule rule … }". Misses its end where something begins that can only stand outside.
  template <class Rule, class Outside>
  void block(Rule rule, Outside seesOutside);
  /// "rule, rule, …"
  template <class Item>
  std::vector<Item> list(Item (Parser::*rule)());
  /// Reads one rule. After an error it skips to where the next may start, or to the next definition.
  template <class Rule, class Starts>
  void attempt(Rule rule, Starts starts);

  bool sees(Token::Kind kind) const { return next_->kind == kind; }
  // The kind is checked too, so that a text "{", whose spelling has lost its quotes, is not taken
  // for a bracket.
  bool sees(std::string_view symbol) const { return sees(Token::Kind::symbol) && next_->spelling == symbol; }
  /// No word is reserved: it is a keyword when a name follows it, be it one with a leading "::".
  bool seesKeyword(std::string_view word) const;
  /// Whether a definition begins here, be it a namespace, that cannot stand in a body.
  bool seesDefinition() const;
  /// Whether an attribute begins here, which cannot stand in the braces of another.
  bool seesAttribute() const;
  bool take(std::string_view symbol);
  bool takeKeyword(std::string_view word);
  void need(std::string_view symbol);
  [[noreturn]] void fail(std::string const& expected);

  Models& models_;
  std::vector<Token> const tokens_;
  std::vector<Token>::const_iterator next_;
  std::vector<std::string> space_;
  std::string trace_;
  Definition const* owner_ = nullptr;  ///< of the body being read
  int depth_ = 0;                      ///< of the blocks being read
};

void Parser::file() {
  auto const entry = [this] {
    if (takeKeyword("namespace")) {
      space_ = type().parts;
    } else if (takeKeyword("trace")) {
      trace_ = name().spelling;
    } else {
      definition();
    }
  };
  while (!sees(Token::Kind::end)) attempt(entry, [this] { return seesKeyword("enum"); });
}

void Parser::definition() {
  if (takeKeyword("enum")) {
    models_.enumerations.push_back(std::make_unique<Enumeration>(enumeration()));
    return;
  }
  auto definition = std::make_unique<Definition>();
  head(*definition);
  // An extern definition may end after its head. For the others body is called regardless and
  // reports a missing "{".
  definition->hasBody = !definition->isExtern || sees("{");
  // The address lasts, as the definition is on the heap and just its pointer is moved below.
  // Enumerations in the body keep it as their owner.
  owner_ = definition.get();
  // When this throws, as for a missing "}", the definition is dropped with what was read of it.
  if (definition->hasBody) definition->body = body();
  models_.definitions.push_back(std::move(definition));
}

void Parser::head(Definition& definition) {
  using Kind = Definition::Kind;
  definition.space = space_;
  definition.trace = trace_;
  definition.isExtern = takeKeyword("extern");
  definition.streamed = takeKeyword("streamed");
  if (takeKeyword("entity")) {
    definition.kind = Kind::entity;
  } else if (definition.streamed) {
    fail("'entity'");
  } else if (takeKeyword("machine")) {
    definition.kind = Kind::machine;
  } else if (!takeKeyword("value")) {
    fail("a definition");
  }
  definition.place = next_->place;
  definition.name = name().spelling;
  // The colon of "value X : Y" stays untaken, and body then fails on it for want of a "{".
  if (definition.kind != Kind::value && take(":")) {
    definition.base = type();
  } else if (definition.kind == Kind::machine && takeKeyword("of")) {
    definition.ofName = name().spelling;
    need(":");
    definition.of = type();
  }
}

Enumeration Parser::enumeration() {
  Enumeration result;
  result.place = next_->place;
  result.name = name().spelling;
  result.space = space_;
  need("{");
  result.enumerators = list(&Parser::enumerator);
  need("}");
  return result;
}

Enumerator Parser::enumerator() {
  Enumerator result{name().spelling};
  need("=");
  std::int32_t number = 0;
  auto const* end = next_->spelling.data() + next_->spelling.size();
  auto const read = std::from_chars(next_->spelling.data(), end, number);
  // The whole spelling must be used up: 1.5 stops at the point, while 3000000000 is read to its
  // end but sets ec, being above 2147483647.
  auto const isWhole = sees(Token::Kind::number) && read.ptr == end && read.ec == std::errc();
  if (!isWhole) fail("a whole number of 32 bits");
  result.number = number;
  ++next_;
  return result;
}

std::vector<Member> Parser::body() {
  std::vector<Member> result;
  block([&] { member(result); }, [this] { return seesDefinition(); });
  return result;
}

void Parser::member(std::vector<Member>& body) {
  using Kind = Member::Kind;
  // The reference is good until the next add, which may move the members. Callers read their rule
  // to its end first, so a failure leaves no half-filled member behind.
  auto const add = [&body](Kind kind, std::string const& name, Place const& place) -> Member& {
    auto& member = body.emplace_back();
    member.kind = kind;
    member.name = name;
    member.place = place;
    return member;
  };
  if (takeKeyword("enum")) {
    auto enumeration = std::make_unique<Enumeration>(this->enumeration());
    enumeration->owner = owner_;
    add(Kind::enumeration, enumeration->name, enumeration->place).enumeration = std::move(enumeration);
    return;
  }
  if (takeKeyword("each")) {
    auto const [entry, place] = name();
    auto each = std::make_unique<Each>(this->each());
    add(Kind::each, entry, place).each = std::move(each);
    return;
  }
  // A role settles that an attribute follows; without one, the symbol after the names decides.
  auto const role = this->role();
  auto const names = this->names();
  if (role != Attribute::Role::plain || sees(":")) {
    // Read once and then copied for the names, so a mistake in the braces of "a, b : T { … }" is
    // collected once.
    auto const attribute = this->attribute(role);
    for (auto const& [name, place] : names) add(Kind::attribute, name, place).attribute = attribute;
  } else if (names.size() == 1 && sees("(")) {
    auto const operation = this->operation();
    add(Kind::operation, names[0].spelling, names[0].place).operation = operation;
  } else if (sees("->") || sees("=>")) {
    for (auto const& reaction : reaction(names)) add(Kind::reaction, {}, reaction.place).reaction = reaction;
  } else {
    fail("':', '(', '->' or '=>'");
  }
}

Attribute::Role Parser::role() {
  using Role = Attribute::Role;
  constexpr std::pair<char const*, Role> roles[] = {{"key", Role::key},
                                                    {"fixed", Role::fixed},
                                                    {"read", Role::read},
                                                    {"write", Role::write},
                                                    {"owner", Role::owner}};
  // "key id : U32" has a role, while "key : U32" is an attribute named key, as no name follows the
  // word.
  for (auto const& [word, role] : roles) {
    if (takeKeyword(word)) return role;
  }
  return Role::plain;
}

Attribute Parser::attribute(Attribute::Role role) {
  Attribute result;
  result.role = role;
  need(":");
  result.held = held();
  if (take("=")) result.first = literal();
  result.braces = sees("{");
  if (!result.braces) return result;
  auto const reactions = [&] {
    for (auto const& reaction : reaction(names())) result.reactions.push_back(reaction);
  };
  // An attribute here shows that a "}" was forgotten. The error leaves this member, and the body
  // around it goes on with the new attribute if that starts a line.
  block(reactions, [this] { return seesDefinition() || seesAttribute(); });
  return result;
}

Held Parser::held() {
  Held result;
  result.isRef = takeKeyword("ref");
  result.type = type();
  if (take("[")) {
    result.key = type();
    need("]");
  }
  return result;
}

Operation Parser::operation() {
  Operation result;
  need("(");
  // list reads at least one item, so empty brackets must be told apart first.
  if (!sees(")")) result.parameters = list(&Parser::parameter);
  need(")");
  if (take(":")) result.result = held();
  return result;
}

Parameter Parser::parameter() {
  Parameter result;
  result.name = name().spelling;
  need(":");
  result.held = held();
  return result;
}

std::vector<Reaction> Parser::reaction(std::vector<Name> const& names) {
  using Trigger = Reaction::Trigger;
  // What follows the names is read once into this reaction, which then serves as a pattern: "a, b
  // -> f" gives two copies that differ in name and place, and in trigger where a name is start,
  // repoint or stop.
  Reaction reaction;
  if (take("=>")) {
    reaction.copy = copy();
  } else {
    need("->");
    for (auto const& [operation, place] : this->names()) reaction.calls.push_back({operation, place});
  }
  std::vector<Reaction> result;
  for (auto const& [name, place] : names) {
    reaction.trigger = name == "start"     ? Trigger::start
                       : name == "repoint" ? Trigger::repoint
                       : name == "stop"    ? Trigger::stop
                                           : Trigger::attribute;
    reaction.name = name;
    reaction.place = place;
    result.push_back(reaction);
  }
  return result;
}

Reaction::Copy Parser::copy() {
  Reaction::Copy result;
  result.destination = path();
  if (!takeKeyword("via")) return result;
  result.via = name().spelling;
  if (take("(")) {
    result.arguments = list(&Parser::path);
    need(")");
  }
  return result;
}

Each Parser::each() {
  Each result;
  if (!takeKeyword("of")) fail("'of'");
  result.path = path();
  result.body = body();
  return result;
}

std::vector<Parser::Name> Parser::names() { return list(&Parser::name); }

Parser::Name Parser::name() {
  if (!sees(Token::Kind::name)) fail("a name");
  if (std::ranges::find(taken, next_->spelling) != std::end(taken)) fail("a name that C++ leaves free");
  // Copied, because the spelling is a view into the text, which need not outlive parse.
  Name const result{std::string(next_->spelling), next_->place};
  ++next_;
  return result;
}

Path Parser::path() {
  Path result;
  result.place = next_->place;
  do {
    result.names.push_back(name().spelling);
  } while (take("."));
  return result;
}

TypeName Parser::type() {
  TypeName result;
  result.place = next_->place;
  result.global = take("::");
  do {
    result.parts.push_back(name().spelling);
  } while (take("::"));
  return result;
}

Literal Parser::literal() {
  Literal result;
  if (sees(Token::Kind::name)) {
    result.kind = Literal::Kind::name;
  } else if (sees(Token::Kind::text)) {
    result.kind = Literal::Kind::text;
  } else if (!sees(Token::Kind::number)) {
    fail("a number, a text or a name");
  }
  result.spelling = next_->spelling;
  ++next_;
  return result;
}

template <class Rule, class Outside>
void Parser::block(Rule rule, Outside seesOutside) {
  // Line ends mean nothing, but nothing shows better where the writer meant to begin anew.
  auto const starts = [this] { return sees("}") || (sees(Token::Kind::name) && next_->startsLine); };
  constexpr int deepest = 30;
  // The depth bounds the recursion, since an each may hold another: the 31st open block is
  // refused. The braces of an enumeration do not count.
  if (depth_ == deepest) fail("fewer blocks in one another");
  // An error from here on skips the decrement below; attempt restores the depth.
  ++depth_;
  need("{");
  while (!take("}")) {
    // Without the test for the end the loop would not stop: the rule fails there and attempt has
    // nothing to skip. When an each and the body around it both lack their "}", both report it at
    // the same place, and sortErrors leaves one.
    if (sees(Token::Kind::end) || seesOutside()) fail("'}'");
    attempt(rule, starts);
  }
  --depth_;
}

template <class Item>
std::vector<Item> Parser::list(Item (Parser::*rule)()) {
  std::vector<Item> result;
  do {
    result.push_back((this->*rule)());
  } while (take(","));
  return result;
}

template <class Rule, class Starts>
void Parser::attempt(Rule rule, Starts starts) {
  auto const depth = depth_;
  try {
    rule();
  } catch (Models::Error const& error) {
    collect(models_, error);
    depth_ = depth;
    int skipped = 0;  // blocks that were entered
    // A definition ends the skipping at whatever depth, so a "{" without its "}" does not swallow
    // the next definition.
    for (; !sees(Token::Kind::end) && !seesDefinition(); ++next_) {
      // Tested before the braces are counted, so the "}" of the block itself stops the skipping
      // and is left for block to take, while both braces of a skipped "{ x }" are passed over.
      if (skipped == 0 && starts()) return;
      if (sees("{")) ++skipped;
      if (sees("}") && skipped > 0) --skipped;
    }
  }
}

bool Parser::seesKeyword(std::string_view word) const {
  if (!sees(Token::Kind::name) || next_->spelling != word) return false;
  // next_[1] exists, since a name is not the end and the end comes last. In "x : ref ::Stp" ref is
  // a keyword, in "ref : Stp" the name of an attribute.
  return next_[1].kind == Token::Kind::name || next_[1].spelling == "::";
}

bool Parser::seesDefinition() const {
  // enum is missing because it may stand in a body too; file gives it to attempt as a start of its
  // own.
  static auto const words = {"namespace", "trace", "extern", "value", "streamed", "entity", "machine"};
  return std::any_of(words.begin(), words.end(), [this](char const* word) { return seesKeyword(word); });
}

bool Parser::seesAttribute() const {
  if (!sees(Token::Kind::name)) return false;
  // Two names in a row are read as role and name, so the colon is sought one token further, as in
  // "key id : U32". As the second is a name, the end is still to come and next_[2] exists.
  auto const hasRole = next_[1].kind == Token::Kind::name;
  return next_[hasRole ? 2 : 1].spelling == ":";
}

bool Parser::take(std::string_view symbol) {
  if (!sees(symbol)) return false;
  ++next_;
  return true;
}

bool Parser::takeKeyword(std::string_view word) {
  if (!seesKeyword(word)) return false;
  ++next_;
  return true;
}

void Parser::need(std::string_view symbol) {
  if (!take(symbol)) fail("'" + std::string(symbol) + "'");
}

void Parser::fail(std::string const& expected) {
  auto const found = sees(Token::Kind::end) ? "the end" : "'" + std::string(next_->spelling) + "'";
  Modelc::fail(next_->place, expected, found);
}

}  // namespace

void parse(Models& models, std::string const& file, std::string const& text) {
  // Places point to this string. It is on the heap, so it stays put while files grows, and
  // sortErrors finds the file again by its address.
  models.files.push_back(std::make_unique<std::string>(file));
  Parser(models, *models.files.back(), text).file();
}

}  // namespace Modelc
