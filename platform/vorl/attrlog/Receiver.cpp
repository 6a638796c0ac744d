/*
 * Cuts the byte stream into frames and applies each to local copies, either of whole trees or of
 * entities inside them. take() feeds handle(), which takes the number of a new entity off the
 * payload before handleTree() or handleEntity() changes anything. mount() and create() enter their
 * object under that number with follow(), and later messages find it through copy(). What a former
 * connection left is reused where it is alike, and counts as unconfirmed until a message names it
 * again. The end messages remove what is unconfirmed by then.
 */
#include "vorl/attrlog/Receiver.h"

#include <algorithm>
#include <limits>

#include "vorl/Trace.h"
#include "vorl/attrlog/Carrier.h"

namespace Vorl::NboAttrLog {

namespace {

using Kind = Attribute::Kind;

TraceHandle trace("NboAttrLogIn");

constexpr std::size_t idSize = 8;

/// Calls with the attribute and key of each entry that can be removed.
template <class Call>
void forEachEntry(PtrInterface& entity, Call const& call) {
  entity.fwkType().forEachAttribute([&](Attribute const& attribute) {
    if (!attribute.carrier) return;
    std::string key;
    if (attribute.kind == Kind::child && objectUnder(entity, attribute, key)) call(attribute, key);
    auto const next = attribute.carrier->next;
    while (next && next(attribute.field(entity), key)) call(attribute, key);
  });
}

Ptr<Dir> asDir(Ptr<Entity> const& entity) {
  return entity && entity->fwkType().isA(Dir::vorlType) ? static_cast<Dir*>(entity.get()) : nullptr;
}

String8 argumentsOf(PtrInterface const& entity) {
  String8 arguments;
  Out out(arguments);
  entity.fwkType().maker->write(out, entity);
  return arguments;
}

// The type is compared first, so arguments are held only against those that the same maker wrote.
bool isAlike(PtrInterface const& a, PtrInterface const& b) {
  return &a.fwkType() == &b.fwkType() && argumentsOf(a) == argumentsOf(b);
}

}  // namespace

Receiver::Receiver(Ptr<Dir> const& root, std::vector<String8> const& types, U32 entityLimit)
    : root_(root), types_(types), entityLimit_(entityLimit) {
  // Each tree found here starts as false. mount() makes it true, and what is still false at the
  // end of the collections is unmounted.
  for (auto const& [name, entity] : root->entityPtrIterator()) {
    auto const dir = asDir(entity);
    if (!dir) {
      trees_[{"", name}] = false;
      continue;
    }
    for (auto const& entry : dir->entityPtrIterator()) trees_[{name, entry.key}] = false;
  }
}

void Receiver::take(std::string_view bytes) {
  // What is left of before comes first. Mostly there is nothing.
  if (!bytes_.empty()) bytes = bytes_ += bytes;
  // The flag is tested before each frame, so a stop() during handle() leaves the frames behind it
  // alone.
  while (!isStopped_) {
    auto const frame = frameOf(bytes);
    if (!frame.size) break;
    handle(frame);
    bytes.remove_prefix(frame.size);
  }
  bytes_.assign(bytes);
}

void Receiver::handle(Frame const& frame) {
  auto [header, payload, size] = frame;
  try {
    // The next entity counts on, whatever becomes of this one: a later release tells of things unknown here.
    if (header.isCreation()) takeNumber(payload);
    // This looks at the whole payload of the frame, because the local one has lost the id of a
    // creation by now.
    need(!header.fixedSize || header.fixedSize == frame.payload.size(), "another size than announced");
    header.entity ? handleEntity(header, payload) : handleTree(header, payload);
  } catch (std::exception const& exception) {
    // The text may contain what the peer sent, such as a type name, so it is cut to 255 bytes and
    // made printable.
    tell("skipped: " + printable(std::string_view(exception.what()).substr(0, nameLimit)));
  }
}

void Receiver::tell(String8 const& text) {
  // Once 100 texts are stored the first test fails, so told_ stops growing and nothing new is
  // traced.
  if (told_.size() < toldLimit && told_.insert(text).second) trace(0, text);
}

// Trees

void Receiver::handleTree(Header const& header, std::string_view payload) {
  if (header.attribute == Header::trees) return mount(payload);
  if (header.attribute == -Header::trees) {
    In in(payload);
    auto const directory = nextValue<Name>(in);
    return unmount({directory, nextValue<Name>(in)});
  }
  need(header.kind == Header::endOfCollections, "no message of the trees");
  // A copy, since unmount() erases from trees_ during the walk.
  auto const trees = trees_;
  for (auto const& [place, isConfirmed] : trees) {
    if (!isConfirmed) unmount(place);
  }
  isComplete_ = true;
}

void Receiver::mount(std::string_view payload) {
  U32 const number = last_;
  In in(payload);
  auto const typeName = nextValue<String8>(in);
  auto const directoryName = nextValue<Name>(in);
  auto const* const type = VorlType::find(typeName);
  if (!type || !type->maker || !std::ranges::count(types_, typeName))
    throwRangeException("a tree of type " + typeName + ", which is not accepted");

  auto const made = type->maker->make(in);
  Ptr<Entity> tree = static_cast<Entity*>(made.get());
  TreePlace const place = {directoryName, tree->name()};
  need(!tree->name().empty() && tree->name().size() <= nameLimit && directoryName.size() <= nameLimit,
       "a tree without a proper name");
  need(trees_.contains(place) || trees_.size() < treeLimit, "too many trees");

  auto const dir = directory(directoryName);
  auto const held = dir->entityPtr(tree->name());
  if (asDir(held)) vacate(tree->name());
  // A tree of the same type and arguments stays the same object and is updated in place; follow()
  // then lists its entries as unconfirmed. Otherwise the new tree takes over the name.
  bool const isKept = held && !asDir(held) && isAlike(*held, *tree);
  if (isKept) tree = held;
  trees_[place] = true;
  dir->entityPtrIs(tree);
  follow(number, tree, isKept);
}

// A place that trees_ does not list is passed over, so a withdrawal deletes nothing else from the
// root.
void Receiver::unmount(TreePlace const& place) {
  if (trees_.erase(place)) directory(place.first)->entityPtrDel(place.second);
}

// An empty name means the root itself. A missing directory is made, once a leftover tree of that
// name has given way.
Ptr<Dir> Receiver::directory(Name const& name) {
  if (name.empty()) return root_;
  if (auto const held = root_->entityPtr(name)) {
    if (auto const dir = asDir(held)) return dir;
    vacate(name);
  }
  need(root_->entityPtrs() < treeLimit, "too many directories");
  root_->entityPtrIs(dirFactory(name));
  return asDir(root_->entityPtr(name));
}

/// A tree or a directory that a former connection left gives way to what now has its name.
void Receiver::vacate(Name const& name) {
  auto const trees = trees_;
  for (auto const& [place, isConfirmed] : trees) {
    // For the name x this picks the trees in directory x and the tree x directly in the root.
    if (place.first != name && place != TreePlace{"", name}) continue;
    need(!isConfirmed, "a tree and a directory of one name");
    unmount(place);
  }
}

// Entities

void Receiver::handleEntity(Header const& header, std::string_view payload) {
  auto const entity = copy(header.entity);
  need(bool(entity), "no such entity");
  if (header.kind == Header::endOfCollections) {
    removeUnconfirmed(*entity, unconfirmedObjects_);
    return removeUnconfirmed(*entity, unconfirmedValues_);
  }

  // std::abs() of the lowest value would overflow, so it is ruled out before the calls below.
  need(header.attribute != std::numeric_limits<AttributeId>::min(), "no attribute");
  auto const& type = entity->fwkType();
  auto const* const attribute = type.attribute(std::abs(header.attribute));
  if (!attribute || !attribute->carrier)
    throwRangeException(format("%s has no attribute %d", type.qualifiedName, std::abs(header.attribute)));
  // Values may announce objects, which are all there by now.
  if (attribute->kind == Kind::values) removeUnconfirmed(*entity, unconfirmedObjects_);
  if (header.attribute > 0) {
    set(*entity, *attribute, header, payload);
  } else {
    need(attribute->carrier->remove, "nothing to remove");
    In in(payload);
    attribute->carrier->remove(*entity, in);
  }
  // Reached only when the change went through. An entry whose message raised an exception stays
  // unconfirmed and is removed at the end.
  confirm(*entity, *attribute, payload);
}

void Receiver::set(PtrInterface& owner, Attribute const& attribute, Header const& header,
                   std::string_view payload) {
  // handle() takes an id off only when the kind is a creation, so this check ensures that last_ is
  // the number of the very object that create() makes.
  need(attribute.isOwner() == (header.kind == Header::creation), "another kind of message than expected");
  if (attribute.isOwner()) return create(owner, attribute, payload);
  if (attribute.kind == Kind::reference) return refer(owner, attribute, payload);
  if (attribute.kind == Kind::value && attribute.value->isText)
    return takePiece(owner, attribute, header.entity, payload);
  In in(payload);
  attribute.carrier->set(owner, in);
  if (!in.unknownEnums()) return;
  unknownEnums_ += in.unknownEnums();
  tell(String8("only the peer knows some value of ") + owner.fwkType().qualifiedName + "::" + attribute.name);
}

void Receiver::create(PtrInterface& owner, Attribute const& attribute, std::string_view payload) {
  U32 const number = last_;
  auto const& carrier = *attribute.carrier;
  // Looked up before set(), because afterwards nothing would tell whether the object had been
  // there already.
  Ptr<PtrInterface> const former = objectUnder(owner, attribute, payload);
  // Three readers of one payload: a failed set() has used up the first, so the removal and the
  // second attempt each need a fresh start.
  In in(payload), again(payload), key(payload);
  Ptr<PtrInterface> entity;
  try {
    entity = carrier.set(owner, in);
  } catch (NameInUseException const&) {
    carrier.remove(owner, key);
    entity = carrier.set(owner, again);
  }
  follow(number, entity, entity == former);
}

void Receiver::refer(PtrInterface& owner, Attribute const& attribute, std::string_view payload) {
  In in(payload);
  // The number is the upper half: the id 5 << 32 | 1 gives 5. For 0 copy() finds nothing, as
  // numbers begin at 1, and the carrier is handed null.
  auto const object = copy(nextValue<U64>(in) >> 32);
  need(!object || object->fwkType().isA(*attribute.holds), "Entity is the wrong type");
  attribute.carrier->refer(owner, object.get());
}

void Receiver::takePiece(PtrInterface& owner, Attribute const& attribute, U32 entity,
                         std::string_view payload) {
  In in(payload);
  auto const size = nextValue<U32>(in);
  auto const offset = nextValue<U32>(in);
  auto const piece = in.raw(in.size());
  // A text of 40000 bytes comes at offsets 0, 16384 and 32768. Offset 0 starts afresh and drops a
  // text left unfinished; any other offset must continue exactly what has arrived.
  if (offset == 0) text_ = {entity, attribute.id, size, {}};
  bool const isNext = text_.entity == entity && text_.attribute == attribute.id && text_.size == size &&
                      text_.arrived.size() == offset;
  // isNext has to come first: it makes the offset equal to what has arrived, which is at most the
  // size, so the subtraction can't wrap around.
  need(isNext && size <= textLimit && piece.size() <= size - offset, "a piece of text that does not fit");
  text_.arrived += piece;
  if (text_.arrived.size() < size) return;

  // The carrier reads from an In, so the joined pieces are written once more as one value.
  std::string whole;
  Out out(whole);
  out << std::exchange(text_, {}).arrived;
  In text(whole);
  attribute.carrier->set(owner, text);
}

void Receiver::confirm(PtrInterface const& entity, Attribute const& attribute, std::string_view payload) {
  auto& unconfirmed = attribute.isOwner() ? unconfirmedObjects_ : unconfirmedValues_;
  if (unconfirmed.empty()) return;
  auto const left = unconfirmed.find(&entity);
  if (left == unconfirmed.end()) return;
  left->second.erase({attribute.id, std::string(payload.substr(0, attribute.carrier->keySize(payload)))});
}

void Receiver::removeUnconfirmed(PtrInterface& entity, Unconfirmed& unconfirmed) {
  if (unconfirmed.empty()) return;
  // The list leaves the map before remove() runs, and a second end message finds nothing.
  auto const left = unconfirmed.extract(&entity);
  if (!left) return;
  for (auto const& [id, key] : left.mapped()) {
    In in(key);
    entity.fwkType().attribute(id)->carrier->remove(entity, in);
  }
}

Ptr<PtrInterface> Receiver::copy(U32 number) const {
  std::size_t const page = number / pageSize;
  return page < copies_.size() && copies_[page] ? (*copies_[page])[number % pageSize].get() : nullptr;
}

void Receiver::takeNumber(std::string_view& payload) {
  need(payload.size() >= idSize, "no id");
  In id(payload.substr(payload.size() - idSize));
  payload.remove_suffix(idSize);
  U32 const number = readId(id);
  // Numbers rise but may leave gaps, since the sender uses one up even for a creation that it then
  // leaves out. After 10, the numbers 11 to 74 are accepted.
  need(number > last_ && number - last_ <= gapLimit, "an id that is not the next");
  last_ = number;
  if (number >= sweepAt_) sweep();
  need(entities_ < entityLimit_, "too many entities");
}

// Counts the living copies anew, since between sweeps entities_ only grows. With a limit of
// 1048576 and 3000 copies left at number 5000, the next sweep is due at 8000; with none left, at
// 6024.
void Receiver::sweep() {
  entities_ = 0;
  for (auto& page : copies_) {
    if (!page) continue;
    std::size_t left = 0;
    for (auto& copy : *page) copy.get() ? void(++left) : void(copy = {});
    if (!left) page.reset();
    entities_ += left;
  }
  // When there may be twice as many, or as many as there can be.
  sweepAt_ = last_ + std::max(std::min(entities_, entityLimit_ - entities_), entityLimit_ / 1024);
}

void Receiver::follow(U32 number, Ptr<PtrInterface> const& entity, bool isKept) {
  copies_.resize(std::max<std::size_t>(copies_.size(), number / pageSize + 1));
  // Number 600 is in slot 88 of page 2. The references are weak, so this table keeps no copy
  // alive.
  auto& page = copies_[number / pageSize];
  if (!page) page = std::make_unique<std::array<Weak<PtrInterface>, pageSize>>();
  (*page)[number % pageSize] = entity;
  ++entities_;
  // Both maps go by address, and a new object may have the address of one that is gone, whose old
  // entries must not count for it.
  unconfirmedObjects_.erase(entity.get());
  unconfirmedValues_.erase(entity.get());
  if (!isKept) return;
  forEachEntry(*entity, [&](Attribute const& attribute, std::string const& key) {
    auto& unconfirmed = attribute.isOwner() ? unconfirmedObjects_ : unconfirmedValues_;
    unconfirmed[entity.get()].emplace(attribute.id, key);
  });
}

}  // namespace Vorl::NboAttrLog
