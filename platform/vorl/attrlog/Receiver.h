#pragma once

#include <array>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "Vorl/Dir.h"
#include "vorl/attrlog/Message.h"
#include "vorl/attrlog/Trees.h"

namespace Vorl::NboAttrLog {

/// Builds copies of the peer's trees from what arrives over one connection, whatever that is: a message that
/// does not fit is skipped, and each reason traced once. Nothing but the copies is ever changed.
class Receiver {
 public:
  static constexpr std::size_t treeLimit = 256, nameLimit = 255, toldLimit = 100;

  /// Copies that the root holds from a former connection are brought up to date. The peer may announce trees
  /// of the types named, and have that many entities at a time.
  Receiver(Ptr<Dir> const& root, std::vector<String8> const& types, U32 entityLimit = Limits().held);

  /// Bytes as they arrive, cut anywhere. RangeException ends it: these are no messages, and none that follows
  /// could be told.
  void take(std::string_view bytes);
  /// Takes nothing any more.
  void stop() { isStopped_ = true; }
  /// Whether all that the peer had published when it connected has arrived.
  bool isComplete() const { return isComplete_; }
  /// How many enumerators arrived that only the peer knows. They are taken as they are.
  U32 unknownEnums() const { return unknownEnums_; }

 private:
  static constexpr U32 pageSize = 256, gapLimit = 64;

  /// An entry of a collection, by attribute and key.
  using Entry = std::pair<AttributeId, std::string>;
  /// Entries that a former connection left, by the copy that has them.
  using Unconfirmed = std::unordered_map<PtrInterface const*, std::set<Entry>>;
  /// A text that arrives in pieces.
  struct Text {
    U32 entity;
    AttributeId attribute;
    U32 size;
    String8 arrived;
  };

  void handle(Frame const& frame);
  /// Traces what may happen with every message, but only once.
  void tell(String8 const& text);

  void handleTree(Header const& header, std::string_view payload);
  void mount(std::string_view payload);
  void unmount(TreePlace const& place);
  Ptr<Dir> directory(Name const& name);
  void vacate(Name const& name);

  void handleEntity(Header const& header, std::string_view payload);
  void set(PtrInterface& owner, Attribute const& attribute, Header const& header, std::string_view payload);
  void create(PtrInterface& owner, Attribute const& attribute, std::string_view payload);
  void refer(PtrInterface& owner, Attribute const& attribute, std::string_view payload);
  void takePiece(PtrInterface& owner, Attribute const& attribute, U32 entity, std::string_view payload);
  void confirm(PtrInterface const& entity, Attribute const& attribute, std::string_view payload);
  void removeUnconfirmed(PtrInterface& entity, Unconfirmed& unconfirmed);

  /// Null when there is none of that number.
  Ptr<PtrInterface> copy(U32 number) const;
  /// Takes the number of a new entity off the end of a message. It is the latest then.
  void takeNumber(std::string_view& payload);
  /// Forgets copies that are gone.
  void sweep();
  void follow(U32 number, Ptr<PtrInterface> const& entity, bool isKept);

  Ptr<Dir> const root_;
  std::vector<String8> const types_;
  std::size_t const entityLimit_;
  std::map<TreePlace, bool> trees_;  ///< all that are mounted, and whether this connection announced them
  /// By number. A page goes when nothing on it is left.
  std::vector<std::unique_ptr<std::array<Weak<PtrInterface>, pageSize>>> copies_;
  std::size_t entities_ = 0;  ///< that there are at most
  Unconfirmed unconfirmedObjects_, unconfirmedValues_;
  std::size_t sweepAt_ = 0;  ///< number of the entity that comes after a sweep
  U32 last_ = 0;             ///< number of the latest entity
  Text text_ = {};

  std::string bytes_;  ///< of a frame that has not arrived whole
  std::set<String8> told_;
  U32 unknownEnums_ = 0;
  bool isComplete_ = false;
  bool isStopped_ = false;
};

}  // namespace Vorl::NboAttrLog
