/*
 * Takes an object from its last released reference to its deletion, and delivers its
 * notifications. When the count falls to zero, die() retires the object, tells its notifiees,
 * empties it and deletes it, unless someone took a reference on the way and kept it. Retiring and
 * switching notifications walk the type's attributes to reach held objects. Notifiees form a ring,
 * which deliver() copies first when there are several, so that hooks may change it.
 */
#include "vorl/Ptr.h"

#include "vorl/Notifiee.h"
#include "vorl/Tables.h"
#include "vorl/Trace.h"

namespace Vorl {

namespace {

TraceHandle trace("Vorl");

/// Members that the framework itself gives every object.
constexpr Attribute frameworkAttributes[] = {
    {.id = 5,
     .name = "zeroReferences",
     .kind = Attribute::Kind::operation,
     .hook = [](PtrInterface::NotifieeConst& notifiee, void const*) { notifiee.onZeroReferences(); }},
    {.id = 6,
     .name = "isNondestructing",
     .kind = Attribute::Kind::value,
     .hook = [](PtrInterface::NotifieeConst& notifiee, void const*) { notifiee.onIsNondestructing(); }},
};

constexpr Form frameworkForms[] = {
    formRow<&PtrInterface::hasNotificationActiveIs>("hasNotificationActiveIs", "on"),
    formRow<&PtrInterface::vorlDoZombieReactors>("vorlDoZombieReactors", "on"),
};

template <class Call>
void forEachHeld(PtrInterface& object, Call const& call) {
  auto const visit = [](PtrInterface& held, Attribute const& attribute, void const* context) {
    (*static_cast<Call const*>(context))(held, attribute);
  };
  object.fwkType().forEachAttribute([&](Attribute const& attribute) {
    if (attribute.holding) attribute.holding->visit(attribute, attribute.field(object), visit, &call);
  });
}

// These go by position, so reordering frameworkAttributes would make them run the wrong hook.
constexpr auto const& zeroReferencesAttribute = frameworkAttributes[0];
constexpr auto const& isNondestructingAttribute = frameworkAttributes[1];

}  // namespace

constinit VorlType const PtrInterface::vorlType = {.name = "PtrInterface",
                                                   .qualifiedName = "Vorl::PtrInterface",
                                                   .kind = VorlType::Kind::machine,
                                                   .first = 5,
                                                   .attributes = frameworkAttributes,
                                                   .forms = frameworkForms};

PtrInterface::~PtrInterface() { leaveEveryone(); }

/// Nobody reaches the object any more.
void PtrInterface::leaveEveryone() const {
  while (notifiees_) notifiees_->unlink();
  if (!anchor_) return;
  // Weak pointers read null from here on; the anchor itself goes with the last count on it.
  anchor_->object = nullptr;
  if (--anchor_->references == 0) delete anchor_;
  anchor_ = nullptr;
}

PtrInterface::Anchor* PtrInterface::anchor() const {
  // The one reference is the object's own; each Weak adds another.
  if (!anchor_) anchor_ = new Anchor{const_cast<PtrInterface*>(this), 1};
  return anchor_;
}

void PtrInterface::die() const {
  auto& self = const_cast<PtrInterface&>(*this);
  // Pointers taken and dropped during the steps below move the count above pinned and back, so
  // they cannot start die() again. If two are kept, it stands at pinned + 2 and 2 is what remains;
  // releasing those runs die() once more.
  references_ = pinned;
  // The object must still be whole here: from the base destructor, virtual calls would no longer
  // reach the derived class.
  self.vorlDoZombieReactors(true);
  self.zeroReferencesIs(true);
  self.vorlEmpty();
  if (references_ != pinned) {
    references_ -= pinned;  // someone keeps what is left of it
    return;
  }
  leaveEveryone();
  if (fwkType().kind == VorlType::Kind::machine) {
    forEachHeld(self, [](PtrInterface& held, Attribute const& attribute) {
      if (attribute.isWatcher()) static_cast<NotifieeConst&>(held).vorlOwnerLeaves();
    });
  }
  delete this;
}

void PtrInterface::vorlEmpty() {
  fwkType().forEachAttribute([&](Attribute const& attribute) {
    if (attribute.holding && attribute.holding->empty)
      attribute.holding->empty(*this, attribute, attribute.field(*this));
  });
}

String8 PtrInterface::attributeString(AttributeId id) const {
  auto const* attribute = fwkType().attribute(id);
  return attribute ? attribute->name : "unknown";
}

void PtrInterface::isNondestructingIs(bool isNondestructing) {
  if (isNondestructing_ == isNondestructing) return;
  // Clearing the flag may drop the last other reference; this one puts off die() until the
  // notification is through.
  Ptr<PtrInterface> const self(this);
  isNondestructing_ = isNondestructing;
  // It is kept by a reference of its own.
  isNondestructing ? vorlRef() : vorlUnref();
  vorlNotify(isNondestructingAttribute);
}

void PtrInterface::zeroReferencesIs(bool) { vorlNotify(zeroReferencesAttribute); }

void PtrInterface::hasNotificationActiveIs(bool hasNotificationActive) {
  if (hasNotificationActive_ == hasNotificationActive) return;
  // Set before the walk, so that objects holding each other in a circle do not recurse forever.
  hasNotificationActive_ = hasNotificationActive;
  if (fwkType().kind == VorlType::Kind::entity) return;
  forEachHeld(*this, [&](PtrInterface& held, Attribute const&) {
    held.hasNotificationActiveIs(hasNotificationActive);
  });
}

void PtrInterface::vorlDoZombieReactors(bool isZombie) {
  if (isZombie_ == isZombie) return;
  isZombie_ = isZombie;
  if (isZombie) {
    // A standard exception from a stop ends here, so the held watchers are still retired.
    try {
      vorlStop();
    } catch (std::exception const& exception) {
      trace(0, fwkType().qualifiedName, " failed to stop: ", exception.what());
    }
  }
  forEachHeld(*this, [&](PtrInterface& held, Attribute const& attribute) {
    if (attribute.isWatcher()) held.vorlDoZombieReactors(isZombie);
  });
}

/// Those who were registered when a delivery began, each kept until its turn is over.
class PtrInterface::Registered {
 public:
  // Only takes the references; deliver() gives them back one by one, as there is no destructor
  // that would.
  explicit Registered(NotifieeConst* first) {
    auto* notifiee = first;
    do {
      notifiee->vorlRef();
      if (size_ < few) {
        firstFew_[size_] = notifiee;
      } else {
        others_.push_back(notifiee);
      }
      ++size_;
      notifiee = notifiee->next_;
    } while (notifiee != first);
  }

  std::size_t size() const { return size_; }
  NotifieeConst& operator[](std::size_t at) const { return *(at < few ? firstFew_[at] : others_[at - few]); }

 private:
  static constexpr std::size_t few = 8;

  NotifieeConst* firstFew_[few];
  std::vector<NotifieeConst*> others_;
  std::size_t size_ = 0;
};

void PtrInterface::deliver(Attribute const& attribute, void const* key) const {
  Ptr<PtrInterface const> const self(this);
  if (notifiees_->next_ == notifiees_) {
    Ptr<NotifieeConst> const only(notifiees_);
    return only->hear(attribute, key);
  }
  Registered const registered(notifiees_);
  for (std::size_t at = 0; at < registered.size(); ++at) {
    auto& notifiee = registered[at];
    // A count of one is the reference that registered took: everyone else let go during this
    // delivery, so the notifiee is not called and the release below is its last. Say the first
    // hook drops the only pointer to the third notifiee: its count goes from 2 to 1.
    bool const isReleased = notifiee.references() == 1;
    if (!isReleased) notifiee.hear(attribute, key);
    notifiee.vorlUnref();
  }
}

}  // namespace Vorl
