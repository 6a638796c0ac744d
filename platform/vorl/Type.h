#pragma once

#include <functional>
#include <span>
#include <vector>

#include "vorl/Generic.h"
#include "vorl/Notifiee.h"
#include "vorl/ValueType.h"

namespace Vorl {

namespace NboAttrLog {
struct Carrier;
struct Maker;
}  // namespace NboAttrLog

/// How a member that holds objects is used whatever their type.
struct Holding {
  using Visit = void (*)(PtrInterface& object, Attribute const& attribute, void const* context);

  void (*visit)(Attribute const& attribute, void* field, Visit visit, void const* context);
  /// Lets go of all; null for watchers, which go with their owner.
  void (*empty)(PtrInterface& owner, Attribute const& attribute, void* field);
};

/// One member of a type. The generated tables of them drive notification, calls by name and the stream.
struct Attribute {
  enum class Kind : U8 {
    value,       ///< a value
    values,      ///< values by key
    fixed,       ///< given when the object is made
    child,       ///< an object made and owned here
    children,    ///< such objects by key
    reference,   ///< to an object that stands elsewhere
    references,  ///< such references by key
    input,       ///< of a machine
    watcher,     ///< of an input or a reference
    watchers,    ///< by key
    operation,
  };

  AttributeId id;
  char const* name;
  Kind kind;
  ValueType const* value = nullptr;
  ValueType const* key = nullptr;
  VorlType const* holds = nullptr;  ///< type of the objects
  void* (*field)(PtrInterface& object) = nullptr;
  Holding const* holding = nullptr;
  void (*hook)(PtrInterface::NotifieeConst& notifiee, void const* key) = nullptr;

  /// Gets an entry's key, if it is one of a collection, and its value or its object.
  using Visit = std::function<void(void const* key, void const* value, PtrInterface* object)>;
  /// Visits what the member holds; null for what holds nothing of its own.
  void (*walk)(void const* field, Visit const& visit) = nullptr;
  NboAttrLog::Carrier const* carrier = nullptr;  ///< of what crosses the stream

  bool isWatcher() const { return kind == Kind::watcher || kind == Kind::watchers; }
  /// Whether objects are made and owned here.
  bool isOwner() const { return kind == Kind::child || kind == Kind::children; }
};

/// A member that can be called by name. One name may have several forms, which differ in their arguments.
struct Form {
  char const* name;
  char const* parameters;  ///< their names, with blanks between
  bool isConst;            ///< only reads
  Generic (*call)(PtrInterface& object, Generic const* arguments);
};

/// Makes an object of a type by name.
struct Factory {
  char const* parameters = "";
  Generic (*call)(Generic const* arguments) = nullptr;
};

/// An enumerator.
struct Constant {
  char const* name;
  S32 value;
};

/// Describes a type. The model compiler writes them; they are there before anything runs and never go.
class VorlType {
 public:
  enum class Kind : U8 { machine, entity, value, enumeration };

  char const* name;
  char const* qualifiedName;
  Kind kind;
  VorlType const* base = nullptr;
  AttributeId first = 0;  ///< number of the first of its own members; the base has the ones before
  std::span<Attribute const> attributes = {};
  std::span<Form const> forms = {};
  Factory factory = {};
  std::span<Constant const> constants = {};
  NboAttrLog::Maker const* maker = nullptr;  ///< of a streamed type

  bool isA(VorlType const& other) const;

  /// The member of that number, its own or a base's; null when there is none.
  Attribute const* attribute(AttributeId id) const;

  /// Calls for every member, the base's first.
  template <class Call>
  void forEachAttribute(Call const& call) const {
    if (base) base->forEachAttribute(call);
    for (auto const& attribute : attributes) call(attribute);
  }

  /// Behind the last number that the type or its bases give.
  AttributeId end() const { return first + AttributeId(attributes.size()); }

  static VorlType const* find(String8 const& qualifiedName);
  static std::vector<VorlType const*> all();
};

/// Makes the types of a model known by name when the library is loaded.
class Registration {
 public:
  explicit Registration(std::span<VorlType const* const> types);
};

}  // namespace Vorl
