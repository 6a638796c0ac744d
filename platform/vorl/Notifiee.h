#pragma once

#include "vorl/Ptr.h"
#include "vorl/String8.h"

namespace Vorl {

class ActivityConfig;
struct Attribute;

/// Watches one object, its notifier: hears of every change of it while bound and registered.
///
/// The generated T::NotifieeConst adds one hook for each member of T. A notifiee counts a reference to its
/// notifier unless it is a weak one.
class PtrInterface::NotifieeConst : public PtrInterface {
 public:
  /// Binds to an object, or to none. One of a type that this notifiee can't watch counts as none.
  void notifierIs(Ptr<PtrInterface const> const& notifier);
  PtrInterface const* vorlNotifier() const {
    return isWeakReference_ ? weakNotifier_.get() : notifier_.get();
  }
  /// What a notifier has to be.
  virtual VorlType const& vorlNotifierType() const { return PtrInterface::vorlType; }

  bool isRegisteredNotifiee() const { return isRegisteredNotifiee_; }
  void isRegisteredNotifieeIs(bool isRegisteredNotifiee);
  void isWeakReferenceIs(bool isWeakReference);
  void hasNotificationActiveIs(bool hasNotificationActive) override;
  void vorlDoZombieReactors(bool isZombie) override;

  /// With an activity, every changed key is delivered later, one by one.
  Ptr<ActivityConfig> const& vorlFwkActivity() const { return vorlFwkActivity_; }
  void vorlFwkActivityIs(Ptr<ActivityConfig> const& activity) { vorlFwkActivity_ = activity; }

  /// Stream adapters hear of a change before everyone else.
  virtual bool isStreamAdapter() const { return false; }

  /// Delivers one change, by default through the hook of that member.
  virtual void onAttribute(Attribute const& attribute, void const* key);
  /// A hook of this notifiee threw; the failure has been traced.
  virtual void onNotificationException(AttributeId) {}
  virtual void onZeroReferences() {}
  virtual void onIsNondestructing() {}

  /// Whose part this notifiee is; null when it stands alone, or when the owner is gone.
  PtrInterface* vorlOwner() const { return owner_; }
  /// The owner goes, or parts with this notifiee: then it stays as long as someone still has that.
  void vorlOwnerLeaves() { owner_ = nullptr; }
  void vorlOwnerParts();

  // For the generated watchers of inputs and references, which are always registered. What an operation
  // throws meanwhile is traced, and the rest goes on.

  /// The first binding, while the owner is made: runs nothing.
  void vorlNotifierIs(PtrInterface const* notifier) { bind(notifier); }
  /// Another entity for an input. Emptied, it keeps what it built; set again, it copies and follows.
  void vorlInputIs(PtrInterface const* notifier);
  /// Another entity for a reference: its first one starts it, none stops it.
  void vorlReferenceIs(PtrInterface const* notifier);

  /// An entry of a collection: the first one starts it.
  void vorlEntryIs(PtrInterface const* entry);

  // What a watcher does besides its hooks.

  /// Copies of every watched attribute.
  virtual void vorlCopies() {}
  /// The first notifier of a reference: copies and "start" operations.
  virtual void vorlStarted() { vorlCopies(); }
  /// Another notifier: copies, then the operations of plain attributes and of "repoint".
  virtual void vorlMoved() { vorlCopies(); }
  /// Brings what stands on every entry of the notifier's collections in line with them.
  virtual void vorlFollow() {}

 protected:
  void vorlStart() override {
    vorlStarted();
    vorlFollow();
  }

  NotifieeConst() = default;
  /// Part of an owner: registered from the start, and heard only while the owner lives.
  NotifieeConst(PtrInterface* owner, U8 ownerDepth)
      : owner_(owner), ownerDepth_(ownerDepth), isRegisteredNotifiee_(true) {}
  ~NotifieeConst() override;

 private:
  friend class PtrInterface;
  friend class ActivityConfig;
  class OwnerChain;
  using Operations = void (NotifieeConst::*)();

  void bind(PtrInterface const* notifier);
  void link();
  void unlink();
  void hear(Attribute const& attribute, void const* key);
  void act(Attribute const& attribute, void const* key);
  void guarded(Attribute const& attribute, void const* key);
  /// After another notifier was bound.
  void catchUp(Operations operations);
  /// False when they threw, which has been traced.
  bool attempt(Operations operations);
  void traceFailure(String8 const& cause, std::exception const& exception) const;

  Ptr<PtrInterface const> notifier_;
  Weak<PtrInterface const> weakNotifier_;
  NotifieeConst* next_ = nullptr;  ///< in the notifier's ring, null outside
  NotifieeConst* previous_ = nullptr;
  PtrInterface* owner_ = nullptr;
  Ptr<ActivityConfig> vorlFwkActivity_;
  AttributeId hearsBelow_ = 0;  ///< a notifiee of a base has no hooks for what a derived type adds
  U8 ownerDepth_ = 0;           ///< how many owners stand above, each part of the next
  bool isRegisteredNotifiee_ = false;
  bool isWeakReference_ = false;
  bool holdsOwner_ = false;
};

template <class Call>
void PtrInterface::vorlForEachNotifiee(Call const& call) const {
  auto const* notifiee = notifiees_;
  while (notifiee) {
    call(*notifiee);
    notifiee = notifiee->next_ == notifiees_ ? nullptr : notifiee->next_;
  }
}

}  // namespace Vorl
