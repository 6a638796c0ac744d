#pragma once

#include <list>
#include <map>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "vorl/Entity.h"
#include "vorl/attrlog/Connection.h"
#include "vorl/attrlog/Message.h"
#include "vorl/attrlog/Trees.h"

namespace Vorl::NboAttrLog {

/// Keeps the peer's copies of the published trees equal to them, over one connection.
///
/// A change is written at once. When something waits already, it waits too, behind all that does, once, and
/// goes out with the value that it then has. Values of an entity tell of what stands below it: they never
/// overtake it. But a flag that is taken back vouches for nothing any more: it goes ahead of all that waits.
class Sender {
 public:
  /// No more is held for the connection.
  static constexpr std::size_t highWater = 4 * frameLimit;

  /// Announces that many entities at most.
  Sender(Connection& connection, Trees const& trees, U32 entityLimit = Limits().announced);
  ~Sender();
  Sender(Sender const&) = delete;

  /// Writes what waits, as far as the connection takes it.
  void run();
  bool isDone() const { return !waits() && output_.empty(); }
  /// False when so much waits that a full send is less, or when the numbers for new entities are used up.
  bool keepsUp() const { return places_.size() < waitingLimit && entities_ < entityLimit_; }

  /// A tree was published or withdrawn there; the former one is null when there was none.
  void treeChanged(TreePlace const& place, Entity const* former);

 private:
  class Adapter;
  static constexpr std::size_t waitingLimit = 1'000'000;

  /// Something of an entity that changed and waits. Without an attribute it is a tree, by its place.
  struct Change {
    Ptr<Adapter> adapter;
    Attribute const* attribute;
    std::string key;
    bool isPutOff = false;

    /// A value waits for what stands below its entity, and behind other values of it that do.
    bool isTooEarly() const;
  };
  using Changes = std::list<Change>;
  /// The order in which an entity's members are sent. Null stands for the end of the collections.
  struct Plan {
    std::size_t flags = 0;  ///< stand at the front for those that are false, and again among the values
    std::vector<Attribute const*> members = {};
  };
  /// An entity that is being sent whole. What changes below it meanwhile is written before it goes on.
  struct FullSend {
    Ptr<Adapter> adapter;
    Plan const* plan = nullptr;
    std::size_t next = 0;
    std::string key = {};  ///< the last one sent of a collection
    Changes changes = {};

    bool isAhead(Attribute const& attribute) const;
  };
  /// A text that is being sent in pieces.
  struct Text {
    U32 entity;
    AttributeId attribute;
    String8 text;
    std::size_t sent = 0;
  };

  void changed(Adapter& adapter, Attribute const& attribute, void const* key);
  void wait(Ptr<Adapter> const& adapter, Attribute const* attribute, std::string const& key);
  bool waits() const;

  /// Writes one message, or finds that there is nothing to write. False when nothing waits.
  bool step();
  void nextChange(FullSend& fullSend);
  void nextMember(FullSend& fullSend);

  void writeChange(Adapter& adapter, Attribute const& attribute, std::string const& key);
  void write(Adapter& adapter, Attribute const& attribute, std::string const& key);
  void writeObject(Adapter& adapter, Attribute const& attribute, PtrInterface* object);
  void writeTree(std::string const& place);
  void writeText(Adapter const& adapter, Attribute const& attribute, String8 const& text);
  void writePiece();
  template <class Payload>
  void write(Header const& header, Payload const& payload);

  Adapter* adapterOf(PtrInterface const* entity) const;
  U32 follow(Entity& entity, Ptr<Adapter> const& above);
  void forget(Ptr<Adapter> const& adapter);
  Plan const& planOf(VorlType const& type);
  FullSend& fullSendAround(Adapter const* adapter);
  bool hasRoom();
  void flush();

  Connection& connection_;
  Trees const& trees_;
  U32 const entityLimit_;
  std::string output_;  ///< that the connection has not taken yet

  std::vector<Ptr<Adapter>> adapters_;
  std::unordered_map<VorlType const*, Plan> plans_;
  U32 entities_ = 0;  ///< how many were announced, each with the next number

  std::list<FullSend> fullSends_;  ///< of all trees, and at the back the entity that is due
  std::optional<Text> text_;
  std::map<std::tuple<Adapter*, Attribute const*, std::string>, Changes::iterator> places_;
};

}  // namespace Vorl::NboAttrLog
