/*
 * Delivers the changes of an object to the notifiees that watch it. Those of one object form a
 * ring that starts at its notifiees_; bind() leaves the old ring and enters the new one. A change
 * comes in through hear(), is deferred or goes on to act(), and reaches its hook through guarded()
 * while the owners are held. After a rebinding, catchUp() brings copies and entries in line. A
 * std::exception from a hook, or from what attempt() runs, is traced and stops there.
 */
#include "vorl/Notifiee.h"

#include <limits>

#include "vorl/ActivityConfig.h"
#include "vorl/Entity.h"
#include "vorl/Trace.h"
#include "vorl/Type.h"

namespace Vorl {

namespace {

TraceHandle trace("VorlNotifiee");

}  // namespace

/// Holds the owners of a notifiee, each part of the next, while one of its hooks runs. It ends at one that
/// is retired: what that still changes is not for its own watchers.
class PtrInterface::NotifieeConst::OwnerChain {
 public:
  // With a depth of 2, the owner and its own owner each get a reference and held_ ends at 2. If
  // the second is retired or gone, held_ stays at 1 and isWhole() is false, so act() skips the
  // hook.
  explicit OwnerChain(NotifieeConst const& notifiee) : notifiee_(notifiee) {
    auto const isAwake = [](PtrInterface* owner) { return owner && !owner->vorlIsZombie(); };
    for (auto* owner = notifiee.vorlOwner(); isAwake(owner); owner = ownerOf(*owner, held_)) {
      owner->vorlRef();
      ++held_;
    }
  }
  ~OwnerChain() { release(notifiee_.vorlOwner(), 1); }

  bool isWhole() const { return held_ == notifiee_.ownerDepth_; }

 private:
  /// The owner of the one that stands `level` steps above the notifiee.
  PtrInterface* ownerOf(PtrInterface& owner, U8 level) const {
    // Each owner below the topmost is itself a notifiee, which the cast relies on; the level check
    // stops before the topmost is cast.
    return level < notifiee_.ownerDepth_ ? static_cast<NotifieeConst&>(owner).vorlOwner() : nullptr;
  }
  void release(PtrInterface* owner, U8 level) const {
    if (level > held_) return;
    // Goes up first: an owner has to be asked for its own owner before its reference is dropped,
    // which may destroy it.
    release(ownerOf(*owner, level), level + 1);
    owner->vorlUnref();
  }

  NotifieeConst const& notifiee_;
  U8 held_ = 0;
};

PtrInterface::NotifieeConst::~NotifieeConst() {
  unlink();
  if (holdsOwner_) owner_->vorlUnref();
}

void PtrInterface::NotifieeConst::vorlOwnerParts() {
  if (owner_ && !holdsOwner_) {
    // The flag keeps a second call from taking a second reference; the destructor gives the one
    // back.
    owner_->vorlRef();
    holdsOwner_ = true;
  }
  vorlDoZombieReactors(true);
}

void PtrInterface::NotifieeConst::hear(Attribute const& attribute, void const* key) {
  if (attribute.id >= hearsBelow_) return;
  if (vorlFwkActivity_) return vorlFwkActivity_->defer(*this, attribute, key);
  act(attribute, key);
}

void PtrInterface::NotifieeConst::act(Attribute const& attribute, void const* key) {
  if (vorlIsZombie() || !vorlNotifier()) return;
  if (!ownerDepth_) return guarded(attribute, key);
  OwnerChain const owners(*this);
  if (owners.isWhole()) guarded(attribute, key);
}

void PtrInterface::NotifieeConst::traceFailure(String8 const& cause, std::exception const& exception) const {
  PtrInterface const* const owner = vorlOwner();
  trace(0, (owner ? owner : this)->fwkType().qualifiedName, " failed on ", cause, ": ", exception.what());
}

void PtrInterface::NotifieeConst::guarded(Attribute const& attribute, void const* key) {
  try {
    onAttribute(attribute, key);
  } catch (std::exception const& exception) {
    traceFailure(attribute.name, exception);
    onNotificationException(attribute.id);
    if (key) vorlFollow();  // the hook would have done so in the end
  }
}

void PtrInterface::NotifieeConst::onAttribute(Attribute const& attribute, void const* key) {
  attribute.hook(*this, key);
}

void PtrInterface::NotifieeConst::notifierIs(Ptr<PtrInterface const> const& notifier) {
  bool const fits = notifier && notifier->fwkType().isA(vorlNotifierType());
  auto const* const next = fits ? notifier.get() : nullptr;
  if (next == vorlNotifier()) return;
  // Letting go of the old notifier or running the operations may drop the last outside reference
  // to this notifiee.
  Ptr<NotifieeConst> const self(this);
  bind(next);
  catchUp(&NotifieeConst::vorlMoved);
}

void PtrInterface::NotifieeConst::vorlInputIs(PtrInterface const* notifier) {
  if (notifier == vorlNotifier()) return;
  bool const isFirst = !vorlNotifier();
  bind(notifier);
  catchUp(isFirst ? &NotifieeConst::vorlCopies : &NotifieeConst::vorlMoved);
}

void PtrInterface::NotifieeConst::vorlReferenceIs(PtrInterface const* notifier) {
  if (notifier == vorlNotifier()) return;
  bool const isFirst = !vorlNotifier();
  // Stops before the unbinding, so that the operation can still read the notifier it is leaving.
  if (!notifier && !vorlIsZombie()) attempt(&NotifieeConst::vorlStop);
  bind(notifier);
  catchUp(isFirst ? &NotifieeConst::vorlStarted : &NotifieeConst::vorlMoved);
}

void PtrInterface::NotifieeConst::vorlEntryIs(PtrInterface const* entry) {
  if (vorlNotifier()) return notifierIs(entry);
  bind(entry);
  // The default vorlStart() ends with vorlFollow(), so that is called here only when the start
  // threw before its end.
  if (!attempt(&NotifieeConst::vorlStart)) vorlFollow();
}

void PtrInterface::NotifieeConst::catchUp(Operations operations) {
  if (!vorlNotifier() || vorlIsZombie()) return;
  attempt(operations);
  vorlFollow();
}

bool PtrInterface::NotifieeConst::attempt(Operations operations) {
  try {
    (this->*operations)();
    return true;
  } catch (std::exception const& exception) {
    traceFailure(valueToStrep(vorlNotifier()), exception);
    return false;
  }
}

void PtrInterface::NotifieeConst::bind(PtrInterface const* notifier) {
  Ptr<PtrInterface const> const former(vorlNotifier());  // it may be its last
  // Has to come before the field changes, because unlink() finds the ring through the current
  // notifier.
  unlink();
  if (isWeakReference_) {
    weakNotifier_ = notifier;
  } else {
    notifier_ = notifier;
  }
  link();
}

void PtrInterface::NotifieeConst::isWeakReferenceIs(bool isWeakReference) {
  if (isWeakReference_ == isWeakReference) return;
  Ptr<PtrInterface const> const notifier(vorlNotifier());
  // Empties the field of the old mode before the flag selects the other one; the local reference
  // keeps the notifier alive in between.
  bind(nullptr);
  isWeakReference_ = isWeakReference;
  bind(notifier.get());
}

void PtrInterface::NotifieeConst::isRegisteredNotifieeIs(bool isRegisteredNotifiee) {
  isRegisteredNotifiee_ = isRegisteredNotifiee;
  isRegisteredNotifiee ? link() : unlink();
}

void PtrInterface::NotifieeConst::hasNotificationActiveIs(bool hasNotificationActive) {
  PtrInterface::hasNotificationActiveIs(hasNotificationActive);
  hasNotificationActive ? link() : unlink();
}

void PtrInterface::NotifieeConst::vorlDoZombieReactors(bool isZombie) {
  if (isZombie) unlink();
  PtrInterface::vorlDoZombieReactors(isZombie);
  // Enters the ring again only for a notifiee that is no longer retired; link() itself declines
  // the others.
  link();
}

void PtrInterface::NotifieeConst::link() {
  auto const* const notifier = vorlNotifier();
  bool const isListening = isRegisteredNotifiee_ && hasNotificationActive() && !vorlIsZombie();
  if (next_ || !notifier || !isListening) return;
  auto*& first = notifier->notifiees_;
  // The new one goes in between the last and the first, which is the end of the ring: A, B and a
  // new C give A, B, C. A stream adapter S takes the same place but becomes the first, which gives
  // S, A, B.
  next_ = first ? first : this;
  previous_ = first ? first->previous_ : this;
  next_->previous_ = previous_->next_ = this;
  if (!first || isStreamAdapter()) first = this;
  hearsBelow_ = isStreamAdapter() ? std::numeric_limits<AttributeId>::max() : vorlNotifierType().end();
}

void PtrInterface::NotifieeConst::unlink() {
  if (!next_) return;
  auto*& first = vorlNotifier()->notifiees_;
  // The only one in a ring is its own next, so the ring becomes empty.
  if (first == this) first = next_ == this ? nullptr : next_;
  next_->previous_ = previous_;
  previous_->next_ = next_;
  next_ = previous_ = nullptr;
}

}  // namespace Vorl
