/*
 * Sends the published trees over a connection and then the changes to them, as frames collected in
 * output_. An Adapter listens at each entity that was announced, and changed() writes a change at
 * once or lets it wait. follow() puts a new entity on a stack of full sends. step() works at the
 * top of it, first on the changes waiting there and then on the next member of the plan, so a
 * child goes out whole before its parent goes on. The bottom of the stack has no entity; it holds
 * changes of trees and those with no full send around them. What waits goes out only through
 * run().
 */
#include "vorl/attrlog/Sender.h"

#include <algorithm>

#include "vorl/Trace.h"
#include "vorl/Type.h"
#include "vorl/attrlog/Carrier.h"

namespace Vorl::NboAttrLog {

namespace {

using Kind = Attribute::Kind;

TraceHandle trace("NboAttrLogOut");

/// What vouches for something, or announces it, goes out after it: values after objects.
int order(Attribute const* attribute) {
  if (attribute->isOwner()) return 0;
  return attribute->kind == Kind::values ? 1 : 2;
}

/// Its notifiees are an object's own affair, and that of what derives from it.
struct Watched : PtrInterface {
  template <class Call>
  static void forEachNotifiee(PtrInterface const& object, Call const& call) {
    // Naming the member through Watched satisfies the rule for protected access, while the pointer
    // still fits any PtrInterface.
    void (PtrInterface::*const visit)(Call const&) const = &Watched::vorlForEachNotifiee<Call>;
    (object.*visit)(call);
  }
};

// Null is allowed, because a plan has a null entry among its members.
bool isFlag(Attribute const* attribute) {
  return attribute && attribute->kind == Kind::value && attribute->value == &valueType<bool>;
}
bool isFalse(Entity& entity, Attribute const& attribute) {
  return !*static_cast<bool const*>(attribute.field(entity));
}

}  // namespace

/// Hears of an entity that the peer has a copy of.
class Sender::Adapter : public Entity::NotifieeConst {
 public:
  Adapter(Sender& sender, Entity& entity, U32 number, Ptr<Adapter> const& above)
      : entity(&entity), number(number), above(above), sender_(sender) {
    isWeakReferenceIs(true);
    isRegisteredNotifieeIs(true);
    notifierIs(&entity);
  }

  bool isStreamAdapter() const override { return true; }
  void onAttribute(Attribute const& attribute, void const* key) override {
    if (attribute.carrier) return sender_.changed(*this, attribute, key);
    Entity::NotifieeConst::onAttribute(attribute, key);
  }
  void onZeroReferences() override { sender_.forget(this); }
  // The null entity marks this adapter as gone, and through isPublished() all that are below it
  // too. Those keep it alive by their pointer to it, so climbing still works.
  void leave() {
    entity = nullptr;
    notifierIs(nullptr);
  }

  /// Whether the entity still stands in its tree.
  bool isPublished() const {
    // Climbs while each entity still has as its parent the one it was sent under. An object that
    // was moved or detached fails, and so does anything below an adapter that has left.
    auto const* at = this;
    for (; at->entity && at->above; at = at->above.get()) {
      if (at->entity->parent() != at->above->entity) return false;
    }
    return at->entity;
  }
  bool isPartOf(Entity const* tree) const {
    auto const* at = this;
    while (at->above) at = at->above.get();
    return at->entity == tree;
  }

  /// Counts a change of one of its members that begins or ceases to wait.
  void waitingInc(Attribute const& attribute, int step) {
    // With C under B under A, a changed value of C adds 1 to B and A but not to C. A changed
    // object of C's own adds 1 to C as well.
    if (attribute.isOwner()) waitingBelow += step;
    for (auto* at = above.get(); at; at = at->above.get()) at->waitingBelow += step;
  }

  bool isOf(Sender const& sender) const { return &sender == &sender_; }

  Entity* entity;  ///< null once it is gone or withdrawn
  U32 const number;
  std::size_t place = 0;  ///< among the adapters
  Ptr<Adapter> const above;
  FullSend* fullSend = nullptr;  ///< while it is being sent whole
  U32 waitingBelow = 0;          ///< changes of objects of its own and of all that stands below
  U32 putOff = 0;                ///< changes of its values that were put off for those

 private:
  Sender& sender_;
};

bool Sender::Change::isTooEarly() const {
  // Changes of trees and of owned objects are never held back. A value waits while anything below
  // its entity does, and also behind values of the same entity that were put off earlier, which
  // keeps their order.
  if (!adapter || attribute->isOwner()) return false;
  return adapter->waitingBelow || (adapter->putOff && !isPutOff);
}

bool Sender::FullSend::isAhead(Attribute const& attribute) const {
  auto const& [flags, members] = *plan;
  // A collection that is partly sent is not ahead: a change to a key already passed would be
  // missed. The search skips the early flags, since each flag comes again among the later members.
  bool const isBegun = !key.empty() && members[next] == &attribute;
  return !isBegun &&
         std::find(members.begin() + std::max(next, flags), members.end(), &attribute) != members.end();
}

Sender::Sender(Connection& connection, Trees const& trees, U32 entityLimit)
    : connection_(connection), trees_(trees), entityLimit_(entityLimit) {
  // This full send has no adapter, so step() does not pop it, and front() and back() are valid
  // throughout.
  fullSends_.emplace_back();
  for (auto const& [place, tree] : trees) treeChanged(place, nullptr);
  // The empty key stands for the end of the first send and waits behind all the trees.
  wait({}, nullptr, {});
}

Sender::~Sender() {
  // The adapters refer to this sender, so no entity may notify them once it is gone.
  for (auto const& adapter : adapters_) adapter->leave();
}

void Sender::run() {
  while (hasRoom() && step()) {
  }
  flush();
}

bool Sender::hasRoom() {
  // This counts the numbers given out, not the entities alive: forget() does not lower it.
  if (entities_ == entityLimit_) return false;
  // There is room when a frame of the greatest length, 64 KiB, still fits below highWater.
  if (output_.size() + frameLimit > highWater) flush();
  return output_.size() + frameLimit <= highWater;
}

// send() returns how many bytes it took; the rest stays at the front for the next flush.
void Sender::flush() { output_.erase(0, connection_.send(output_)); }

bool Sender::waits() const { return text_ || fullSends_.size() > 1 || !fullSends_.front().changes.empty(); }

void Sender::treeChanged(TreePlace const& place, Entity const* former) {
  // All are gathered before the first is forgotten. forget() clears the entity of the tree's own
  // adapter, after which isPartOf() would no longer match those below it, and it also reorders
  // adapters_.
  std::vector<Ptr<Adapter>> gone;
  for (auto const& adapter : adapters_) {
    if (former && adapter->isPartOf(former)) gone.push_back(adapter);
  }
  for (auto const& adapter : gone) forget(adapter);
  std::string key;
  Out out(key);
  out << place.first << place.second;
  wait({}, nullptr, key);
  // While the end of the first send is still waiting, it moves behind this tree, so that the peer
  // does not count as complete too early.
  bool const isFirstSend = places_.contains({nullptr, nullptr, {}});
  if (isFirstSend) wait({}, nullptr, {});
}

void Sender::changed(Adapter& adapter, Attribute const& attribute, void const* key) {
  if (!adapter.isPublished()) return;
  // While it waits, the peer has it as false.
  bool const isTakenBack = isFlag(&attribute) && isFalse(*adapter.entity, attribute);
  // A flag that turns false goes out at once, ahead of all that waits, so the peer does not rely
  // on it while the rest arrives.
  if (isTakenBack && !places_.contains({&adapter, &attribute, {}})) return write(adapter, attribute, {});
  // The full send reads the value when it gets there, so this change needs no message of its own.
  if (adapter.fullSend && adapter.fullSend->isAhead(attribute)) return;
  std::string bytes;
  if (key) {
    Out out(bytes);
    attribute.key->write(out, key);
  }
  // Writing directly would overtake older changes, so it is done only when nothing waits.
  if (!waits() && hasRoom()) return writeChange(adapter, attribute, bytes);
  wait(&adapter, &attribute, bytes);
}

void Sender::wait(Ptr<Adapter> const& adapter, Attribute const* attribute, std::string const& key) {
  auto& changes = fullSendAround(adapter.get()).changes;
  auto const [place, isNew] = places_.try_emplace({adapter.get(), attribute, key});
  // A change waits only once, since its value is read when it is written. The entry is in this
  // same list, because a full send is popped only after its changes are gone.
  if (!isNew) return changes.splice(changes.end(), changes, place->second);
  place->second = changes.insert(changes.end(), {adapter, attribute, key});
  if (adapter) adapter->waitingInc(*attribute, 1);
}

/// Changes wait with the nearest entity around them that is being sent.
Sender::FullSend& Sender::fullSendAround(Adapter const* adapter) {
  for (; adapter; adapter = adapter->above.get()) {
    if (adapter->fullSend) return *adapter->fullSend;
  }
  return fullSends_.front();
}

bool Sender::step() {
  // The rest of a text comes first: if another text began in between, the receiver would refuse
  // the remaining pieces.
  if (text_) return writePiece(), true;
  auto& fullSend = fullSends_.back();
  if (!fullSend.changes.empty()) return nextChange(fullSend), true;
  if (!fullSend.adapter) return false;
  if (fullSend.adapter->isPublished() && fullSend.next < fullSend.plan->members.size())
    return nextMember(fullSend), true;
  // Reached when all members are sent or the entity is no longer published. The pointer is cleared
  // before the pop destroys what it points to.
  fullSend.adapter->fullSend = nullptr;
  fullSends_.pop_back();
  return true;
}

void Sender::nextChange(FullSend& fullSend) {
  auto& changes = fullSend.changes;
  // Suppose v1, an owned object and v2 wait in this order. v1 moves to the back, the object is
  // sent, and v2 moves behind v1 because putOff is 1 by then. So v1 is still written before v2.
  if (auto& first = changes.front(); first.isTooEarly()) {
    if (!std::exchange(first.isPutOff, true)) ++first.adapter->putOff;
    return changes.splice(changes.end(), changes, changes.begin());
  }
  // A copy, since pop_front() destroys the change while its parts are still needed.
  auto const [adapter, attribute, key, wasPutOff] = changes.front();
  if (wasPutOff) --adapter->putOff;
  places_.erase({adapter.get(), attribute, key});
  changes.pop_front();
  if (!adapter) return writeTree(key);
  // Counted down even when the entity is no longer published; otherwise the values above it would
  // wait for ever.
  adapter->waitingInc(*attribute, -1);
  if (adapter->isPublished()) writeChange(*adapter, *attribute, key);
}

void Sender::nextMember(FullSend& fullSend) {
  auto& adapter = *fullSend.adapter;
  auto const& [flags, members] = *fullSend.plan;
  auto const* const attribute = members[fullSend.next];
  if (!attribute) {
    ++fullSend.next;
    return write({adapter.number, 0, 0, Header::endOfCollections}, [](Out&) {});
  }
  if (isFlag(attribute)) {
    // A flag is in the plan twice. If false it is written on the early pass, if true on the late
    // one, after the objects it may vouch for.
    bool const isEarly = fullSend.next++ < flags;
    return isEarly == isFalse(*adapter.entity, *attribute) ? write(adapter, *attribute, {}) : void();
  }
  // An empty key asks for the first entry, and each call replaces the key by the following one.
  // With one entry in a step, the full send of a child runs before the next entry is looked up.
  auto const next = attribute->carrier->next;
  if (next && next(attribute->field(*adapter.entity), fullSend.key)) {
    return write(adapter, *attribute, fullSend.key);
  }
  fullSend.key.clear();
  ++fullSend.next;
  if (!next) write(adapter, *attribute, {});
}

/// An object that was replaced goes first: the peer's copy is another one too. One that the peer has was only
/// announced again.
void Sender::writeChange(Adapter& adapter, Attribute const& attribute, std::string const& key) {
  if (attribute.isOwner()) {
    if (adapterOf(objectUnder(*adapter.entity, attribute, key))) return;
    write({adapter.number, -attribute.id}, [&](Out& out) { out.raw(key); });
  }
  // When no object is under the key any more, this writes nothing and the removal stands alone.
  write(adapter, attribute, key);
}

void Sender::write(Adapter& adapter, Attribute const& attribute, std::string const& key) {
  auto const& carrier = *attribute.carrier;
  auto const* const found = carrier.find(attribute.field(*adapter.entity), key);
  if (attribute.isOwner()) return writeObject(adapter, attribute, found ? carrier.object(found) : nullptr);
  if (!found) return write({adapter.number, -attribute.id}, [&](Out& out) { out.raw(key); });
  if (attribute.kind == Kind::reference) {
    auto const* const target = adapterOf(carrier.object(found));
    // A target that the peer has no copy of, or that has left its tree, is sent as 0.
    bool const isKnown = target && target->isPublished();
    return write({adapter.number, attribute.id},
                 [&](Out& out) { out << (isKnown ? U64{target->number} << 32 | 1 : U64{0}); });
  }
  if (attribute.kind == Kind::value && attribute.value->isText) {
    return writeText(adapter, attribute, *static_cast<String8 const*>(found));
  }
  // The receiver compares a fixed size with the whole payload, so none is given when a key stands
  // in front of the value.
  U32 const fixedSize = key.empty() ? attribute.value->fixedSize : 0;
  write({adapter.number, attribute.id, fixedSize}, [&](Out& out) {
    out.raw(key);
    attribute.value->write(out, found);
  });
}

void Sender::writeObject(Adapter& adapter, Attribute const& attribute, PtrInterface* object) {
  auto* const entity = static_cast<Entity*>(object);
  if (!entity || adapterOf(entity)) return;
  // The number is used up even if the message is then left out; the receiver allows for such gaps.
  U32 const number = follow(*entity, &adapter);
  write({adapter.number, attribute.id, 0, Header::creation}, [&](Out& out) {
    entity->fwkType().maker->write(out, *entity);
    writeId(out, number);
  });
}

/// Without a place, everything that was published has been sent.
void Sender::writeTree(std::string const& place) {
  if (place.empty()) return write({0, 0, 0, Header::endOfCollections}, [](Out&) {});
  In in(place);
  String8 directory, name;
  in >> directory >> name;
  // The tree is looked up only now, so several changes of one place come down to what is there at
  // this moment. The key already has the form that a withdrawal needs as its payload.
  auto const found = trees_.find({directory, name});
  if (found == trees_.end()) return write({0, -Header::trees}, [&](Out& out) { out.raw(place); });
  auto& tree = *found->second;
  if (adapterOf(&tree)) return;
  U32 const number = follow(tree, {});
  write({0, Header::trees}, [&](Out& out) {
    auto const& type = tree.fwkType();
    out << String8(type.qualifiedName) << directory;
    type.maker->write(out, tree);
    writeId(out, number);
  });
}

void Sender::writeText(Adapter const& adapter, Attribute const& attribute, String8 const& text) {
  if (text.size() > textLimit)
    return trace(0, attribute.name, " left out: a text of ", text.size(), " bytes");
  text_ = {adapter.number, attribute.id, text};
  writePiece();
}

void Sender::writePiece() {
  auto& [entity, attribute, text, sent] = *text_;
  // A text of 40000 bytes goes out in pieces of 16384, 16384 and 7232. An empty one is a single
  // empty piece.
  auto const piece = std::string_view(text).substr(sent, pieceLimit);
  write({entity, attribute}, [&text = text, &sent = sent, piece](Out& out) {
    out << U32(text.size()) << U32(sent);
    out.raw(piece);
  });
  sent += piece.size();
  if (sent == text.size()) text_.reset();
}

template <class Payload>
void Sender::write(Header const& header, Payload const& payload) {
  try {
    // On an exception appendMessage() takes back what it had appended, so the stream stays whole
    // and lacks just this message.
    appendMessage(output_, header, payload);
  } catch (RangeException const& exception) {
    trace(0, "entity ", header.entity, ", attribute ", header.attribute, " left out: ", exception.what());
  }
}

/// Who hears of an entity here; null when the peer has no copy of it.
Sender::Adapter* Sender::adapterOf(PtrInterface const* entity) const {
  Adapter* found = nullptr;
  if (entity) {
    // Several senders may follow the same entity, so the adapters of the others are passed over.
    Watched::forEachNotifiee(*entity, [&](PtrInterface::NotifieeConst const& notifiee) {
      // Only senders have stream adapters.
      if (!notifiee.isStreamAdapter() || !static_cast<Adapter const&>(notifiee).isOf(*this)) return;
      found = const_cast<Adapter*>(static_cast<Adapter const*>(&notifiee));
    });
  }
  return found;
}

void Sender::forget(Ptr<Adapter> const& adapter) {
  // Holds the adapter until the end, even if the argument refers to the element overwritten below.
  // The last adapter moves into the free place, so no search is needed.
  Ptr<Adapter> const gone = adapter;
  gone->leave();
  adapters_.back()->place = gone->place;
  adapters_[gone->place] = adapters_.back();
  adapters_.pop_back();
}

/// Hears of an entity from now on, and has it sent whole.
U32 Sender::follow(Entity& entity, Ptr<Adapter> const& above) {
  // Numbers begin at 1, as 0 stands for the trees themselves, and rise in the order in which
  // creations are written.
  auto const adapter = Ptr<Adapter>::adopted(new Adapter(*this, entity, ++entities_, above));
  adapter->place = adapters_.size();
  adapters_.push_back(adapter);
  adapter->fullSend = &fullSends_.emplace_back(FullSend{adapter, &planOf(entity.fwkType())});
  return adapter->number;
}

Sender::Plan const& Sender::planOf(VorlType const& type) {
  auto const [found, isNew] = plans_.try_emplace(&type);
  auto& [flags, members] = found->second;
  if (!isNew) return found->second;
  type.forEachAttribute([&members = members](Attribute const& attribute) {
    if (attribute.carrier) members.push_back(&attribute);
  });
  // A child c, a flag f and a text t become f, c, null, f, t with flags at 1. At the null entry
  // the end of the collections is sent: after owned objects and Kind::values, before everything
  // else. Sorting is stable, so members of one rank keep the order of the type.
  std::ranges::stable_sort(members, {}, order);
  auto const values = std::ranges::find(members, 2, order);
  if (values != members.begin()) members.insert(values, nullptr);
  std::vector<Attribute const*> early;
  std::ranges::copy_if(members, std::back_inserter(early), isFlag);
  flags = early.size();
  members.insert(members.begin(), early.begin(), early.end());
  return found->second;
}

}  // namespace Vorl::NboAttrLog
