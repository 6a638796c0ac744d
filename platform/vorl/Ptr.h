#pragma once

#include <concepts>
#include <cstddef>
#include <type_traits>
#include <utility>

#include "vorl/Exception.h"
#include "vorl/Types.h"

namespace Vorl {

class PtrInterface;
class VorlType;
struct Attribute;

/// Counts a reference to an object. Compared by identity. T may be incomplete until it is looked at.
///
/// Through a Ptr<T const>, null reads as an empty object: an entity without entries, a machine without
/// inputs. Writing through null is an error.
template <class T>
class Ptr {
 public:
  Ptr() = default;
  Ptr(std::nullptr_t) {}
  Ptr(T* object) : object_(object) { hold(); }
  Ptr(Ptr const& other) : object_(other.object_) { hold(); }
  Ptr(Ptr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> Ptr(Ptr<U> const& other) : object_(other.object_) { hold(); }
  template <class U>
  requires std::is_convertible_v<U*, T*> Ptr(Ptr<U>&& other)
  noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ~Ptr() { release(); }

  Ptr& operator=(Ptr other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  T* operator->() const { return &**this; }
  T& operator*() const {
    if constexpr (requires {
                    { T::vorlMissing() } -> std::same_as<T&>;
                  }) {
      if (!object_) [[unlikely]]
        return T::vorlMissing();
    }
    return *get();
  }
  T* get() const { return static_cast<T*>(const_cast<PtrInterface*>(object_)); }
  explicit operator bool() const { return object_; }

  template <class U>
  bool operator==(Ptr<U> const& other) const {
    return object_ == other.object_;
  }
  bool operator==(std::nullptr_t) const { return !object_; }

  /// Takes over the count that a new object starts with.
  static Ptr adopted(T* object) {
    Ptr ptr;
    ptr.object_ = object;
    return ptr;
  }

  /// For an object that is known to be a T.
  static Ptr of(Ptr<PtrInterface> object) {
    Ptr ptr;
    std::swap(ptr.object_, object.object_);
    return ptr;
  }

 private:
  template <class U>
  friend class Ptr;
  void hold() const;
  void release() const;

  PtrInterface const* object_ = nullptr;
};

/// Base of every object that has identity.
///
/// Counts start at one, so constructors may hand out counted pointers to the object; an object whose last
/// reference went is retired and emptied while it is still whole, and may hand them out then too. Whoever
/// keeps one has the object as it is then: retired and empty.
class PtrInterface {
 public:
  class NotifieeConst;
  template <class T>
  friend class Weak;

  PtrInterface(PtrInterface const&) = delete;
  PtrInterface& operator=(PtrInterface const&) = delete;

  void vorlRef() const { ++references_; }
  void vorlUnref() const {
    if (--references_ == 0) die();
  }
  U32 references() const { return references_; }

  virtual VorlType const& fwkType() const { return vorlType; }
  static VorlType const& _fwkType() { return vorlType; }
  static VorlType const vorlType;

  /// The name of a member, or "unknown".
  String8 attributeString(AttributeId id) const;

  /// A nondestructing object outlives its last reference.
  bool isNondestructing() const { return isNondestructing_; }
  void isNondestructingIs(bool isNondestructing);

  /// Tells every notifiee that the last reference went.
  void zeroReferencesIs(bool);

  /// Switches the delivery of notifications to the object and to all that it holds. Nothing missed meanwhile
  /// is delivered later.
  bool hasNotificationActive() const { return hasNotificationActive_; }
  virtual void hasNotificationActiveIs(bool hasNotificationActive);

  /// A retired object runs nothing any more. Retiring runs its "stop" operations and those of the watchers
  /// that it holds, from the outside in.
  bool vorlIsZombie() const { return isZombie_; }
  virtual void vorlDoZombieReactors(bool isZombie);

  /// Announces a change that is in place: calls the member's hook on everyone who was registered when it
  /// began, stream adapters first. What a hook throws is traced and goes no further.
  void vorlNotify(Attribute const& attribute, void const* key = nullptr) const {
    if (notifiees_) deliver(attribute, key);
  }

 protected:
  PtrInterface() = default;
  virtual ~PtrInterface();

  /// Runs once, when the object is complete.
  virtual void vorlStart() {}
  /// The "stop" operations.
  virtual void vorlStop() {}
  /// Lets go of all that the object owns, member by member.
  virtual void vorlEmpty();

  /// For a look at the notifiees, which must not change meanwhile.
  template <class Call>
  void vorlForEachNotifiee(Call const& call) const;

 private:
  friend void start(PtrInterface& object) { object.vorlStart(); }

  /// Outlives the object for those who hold it weakly.
  struct Anchor {
    PtrInterface* object;
    U32 references;
  };

  static constexpr U32 pinned = 1u << 30;

  class Registered;

  void die() const;
  void leaveEveryone() const;
  Anchor* anchor() const;
  void deliver(Attribute const& attribute, void const* key) const;

  mutable U32 references_ = 1;
  bool isNondestructing_ = false;
  bool hasNotificationActive_ = true;
  bool isZombie_ = false;
  mutable Anchor* anchor_ = nullptr;
  mutable NotifieeConst* notifiees_ = nullptr;  ///< the first of a ring
};

template <class T>
void Ptr<T>::hold() const {
  if (object_) object_->vorlRef();
}

template <class T>
void Ptr<T>::release() const {
  if (object_) object_->vorlUnref();
}

/// Makes a complete object: constructed, started, its notifications on. What its start throws destroys it.
template <class T, class... Arguments>
Ptr<T> create(Arguments&&... arguments) {
  auto object = Ptr<T>::adopted(new T(std::forward<Arguments>(arguments)...));
  start(*object);
  return object;
}

/// Refers to an object without counting; null once the object is gone.
template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(T* object) : anchor_(object ? object->PtrInterface::anchor() : nullptr) { hold(); }
  Weak(Ptr<T> const& object) : Weak(object.get()) {}
  Weak(Weak const& other) : anchor_(other.anchor_) { hold(); }
  Weak(Weak&& other) noexcept : anchor_(std::exchange(other.anchor_, nullptr)) {}
  ~Weak() {
    if (anchor_ && --anchor_->references == 0) delete anchor_;
  }
  Weak& operator=(Weak other) noexcept {
    std::swap(anchor_, other.anchor_);
    return *this;
  }

  T* get() const { return anchor_ ? static_cast<T*>(anchor_->object) : nullptr; }

 private:
  void hold() const {
    if (anchor_) ++anchor_->references;
  }

  PtrInterface::Anchor* anchor_ = nullptr;
};

/// The same object, only to be read.
template <class T>
Ptr<T const> reading(Ptr<T> object) {
  return object;
}

/// The pointer itself; null raises what a missing required object raises.
template <class T>
Ptr<T> const& valid(Ptr<T> const& object) {
  if (!object) throwRangeException("null ValidPtr");
  return object;
}

}  // namespace Vorl
