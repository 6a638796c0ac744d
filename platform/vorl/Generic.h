#pragma once

#include <concepts>
#include <utility>
#include <vector>

#include "vorl/Ptr.h"
#include "vorl/ValueType.h"

namespace Vorl {

/// A value or an object on its way through a call by name.
class Generic {
 public:
  Generic() = default;
  template <class T>
  Generic(Ptr<T> const& object)
      : kind_(Kind::object),
        object_(const_cast<std::remove_const_t<T>*>(object.get())),
        isConst_(std::is_const_v<T>) {}
  template <class V>
  Generic(V const& value) : kind_(Kind::text), text_(plainText(value)) {}
  Generic(char const* text) : kind_(Kind::text), text_(text) {}

  /// The value, read from its text, or the object. One that does not fit raises TypeException, a value
  /// outside its range what its type raises.
  template <class T>
  T as() const {
    return Reader<T>::read(*this);
  }

  bool operator==(Generic const& other) const = default;

 private:
  enum class Kind { none, text, object };

  template <class T>
  struct Reader {
    static T read(Generic const& generic) {
      if (generic.kind_ != Kind::text) generic.refuse("a value");
      return fromPlainText<T>(generic.text_);
    }
  };
  template <class T>
  struct Reader<Ptr<T>> {
    static Ptr<T> read(Generic const& generic) {
      if (generic.kind_ == Kind::none) return {};
      auto const& wanted = std::remove_const_t<T>::_fwkType();
      generic.needObject(wanted, std::is_const_v<T>);
      return static_cast<T*>(generic.object_.get());
    }
  };
  [[noreturn]] void refuse(char const* wanted) const;
  void needObject(VorlType const& type, bool isConst) const;

  Kind kind_ = Kind::none;
  String8 text_;
  Ptr<PtrInterface> object_;
  bool isConst_ = false;
};

using Arguments = std::vector<std::pair<String8, Generic>>;

/// The way in for whoever knows the names only: objects are made by the name of their type and used by the
/// names of their members. Arguments go by name too, and tell apart the forms of one member. Arguments that
/// fit no form raise TypeException before anything is done.
class GenericIf {
 public:
  template <class T>
  GenericIf(Ptr<T> const& object)
      : object_(const_cast<std::remove_const_t<T>*>(valid(object).get())), isConst_(std::is_const_v<T>) {}

  Generic call(String8 const& member, Arguments const& arguments = {}) const;

  static Generic make(String8 const& qualifiedTypeName, Arguments const& arguments = {});

 private:
  Ptr<PtrInterface> object_;
  bool isConst_;
};

}  // namespace Vorl
