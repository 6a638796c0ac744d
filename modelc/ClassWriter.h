#pragma once

#include <set>
#include <utility>

#include "modelc/Arguments.h"
#include "modelc/Emit.h"

namespace Modelc {

/// What a header and its source need of other types.
struct Uses {
  std::vector<std::string> files;
  std::vector<std::string> sourceFiles;
  std::set<std::string> forwards;
};

/// Writes one class: an entity, a machine, or the small machine of an each. The watchers of its inputs and
/// references stand nested in it.
class ClassWriter {
 public:
  ClassWriter(Definition const& type, Headers const& headers, Uses& uses, bool isBase, bool isStreamed)
      : type_(type),
        headers_(headers),
        uses_(uses),
        body_(type.body),
        name_(type.name),
        path_(type.name),
        served_(type.of ? type.of->definition : nullptr),
        servedName_(type.ofName),
        number_(firstNumber(type)),
        isBase_(isBase),
        isStreamed_(isStreamed) {}
  ClassWriter(ClassWriter const& outer, Member const& each)
      : type_(outer.type_),
        headers_(outer.headers_),
        uses_(outer.uses_),
        body_(each.each->body),
        name_("Vorl" + capitalised(each.name)),
        path_(outer.path_ + "::" + name_),
        served_(each.each->entry),
        servedName_(each.name),
        number_(firstMachineNumber),
        outer_(&outer),
        each_(&each),
        depth_(outer.depth_ + 1) {}

  void write();

  std::string const& header() const { return header_; }
  /// Declarations that stand in the namespace, behind the class.
  std::string const& functions() const { return functions_; }
  std::string const& source() const { return source_; }
  std::string const& hooks() const { return hooks_; }
  std::vector<std::string> const& enumerationTypes() const { return enumerationTypes_; }

 private:
  /// A place from which something is watched: the class itself watches the entry it serves, a nested watcher
  /// an input or a reference.
  struct Watch {
    std::string path;    ///< class that has the hooks
    std::string holder;  ///< way from there to the members of this class
    std::vector<Reaction const*> reactions;
    std::vector<Member const*> eaches;  ///< over the collections of what is watched
    bool isKeyed;                       ///< one of several watchers
  };

  void attribute(Member const& member);
  void value(Member const& member);
  void values(Member const& member);
  void fixed(Member const& member);
  void input(Member const& member);
  void reference(Member const& member);
  void references(Member const& member);
  void child(Member const& member);
  void children(Member const& member);
  void reserved(Member const& member);
  void watched(Member const& member);
  void watchers(Member const& member);
  void each(Member const& member);
  void operation(Member const& member);
  void enumeration(Member const& member);

  void made(Member const& member, Words& words);
  void collection(Member const& member, std::string const& removed, bool isObjects);
  /// What every collection has, whatever it holds.
  static std::string collectionText(Words const& words);
  void watcherTable(Member const& member, Words words);
  void hook(Member const& member);
  void row(Member const& member, std::string const& text);
  std::string carrier(std::string const& remover) const;
  /// A setter that is written by hand takes the generated one's place, and uses it as `vorlAIs`.
  void setterForm(Member const& member, std::string const& parameterNames);
  void form(std::string const& name, std::string const& parameterNames, std::string const& cast = "");
  void initialize(std::string const& text);
  void uses(TypeName const& type);
  void forward(Definition const& type);
  Words wordsOf(Member const& member) const;
  bool isDeclared(std::string const& operation) const;
  std::string argumentType(Held const& held);
  std::string resultType(Held const& held);

  std::vector<Member const*> eachesOver(std::string const& name, bool isEntry) const;
  Watch ownWatch() const;
  Watch watchOf(Member const& member) const;
  std::string nestedWatcher(Member const& member);
  std::string copiesOf(Watch const& watch) const;
  static std::string together(std::string statements, std::string const& copies);
  std::string watchMembers(Watch const& watch);
  std::pair<std::string, std::string> hookOf(Watch const& watch, Member const& attribute) const;
  std::string statements(Watch const& watch, Reaction const& reaction, std::string const& key,
                         std::set<std::string>* done) const;
  std::string definition(std::string const& path, std::string const& function, std::string const& text) const;
  std::string wayTo(Watch const& watch, Path const& path, bool isCalled) const;
  std::string copyName(Reaction const& reaction) const;
  std::string copyMembers(Watch const& watch, Reaction const& reaction);
  std::string copiesTo(Member const& reference) const;
  /// The reference of the same body through which a copy writes; null for all else.
  static Member const* ownReference(Reaction const& reaction);
  static bool copiesAtStart(Reaction const& reaction);

  void moments();
  void constructor();
  void served();
  std::string maker() const;
  void tables();
  void factory();
  std::string base() const;

  Definition const& type_;
  Headers const& headers_;
  Uses& uses_;
  std::vector<Member> const& body_;
  std::string name_, path_;
  Definition const* served_;
  std::string servedName_;
  int number_;  ///< of the next member
  bool isBase_ = false;
  bool isStreamed_ = false;
  int row_ = 0;
  ClassWriter const* outer_ = nullptr;
  Member const* each_ = nullptr;
  int depth_ = 0;  ///< how many classes stand around it

  std::string header_, functions_, source_, hooks_;
  std::vector<std::string> enumerationTypes_;
  std::string enumerations_, nested_, members_, moments_, fields_, initializers_, rows_, forms_;
};

}  // namespace Modelc
