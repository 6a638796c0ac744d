/*
 * Feeds a sender straight into a receiver, so that one tree is made equal to another within a
 * single call. The connection reports all bytes as taken, so it never holds the sender up.
 */
#include "vorl/attrlog/TreeCopier.h"

#include "vorl/Type.h"
#include "vorl/attrlog/Receiver.h"
#include "vorl/attrlog/Sender.h"

namespace Vorl::NboAttrLog {

namespace {

/// What is sent has arrived at once.
class Shortcut : public Connection {
 public:
  explicit Shortcut(Receiver& receiver) : receiver_(receiver) {}

  std::size_t send(std::string_view bytes) override {
    receiver_.take(bytes);
    return bytes.size();
  }
  std::size_t receive(char*, std::size_t) override { return 0; }
  bool isLost() const override { return false; }
  Name name() const override { return "shortcut"; }
  S32 socketId() const override { return -1; }

 private:
  Receiver& receiver_;
};

}  // namespace

void copyTree(Ptr<Entity> const& from, Ptr<Entity> const& to) {
  auto const root = dirFactory("root");
  // The target stands in the root before anything arrives, to be found there by name and updated.
  // Under another name a second entity would appear beside it, which the last check notices.
  root->entityPtrIs(to);
  Receiver receiver(root, {from->fwkType().qualifiedName});
  Shortcut connection(receiver);
  Trees const trees = {{{"", from->name()}, from}};
  Sender(connection, trees).run();
  if (root->entityPtr(from->name()) != to) throw TypeException(from->name() + " is no copy of " + to->name());
}

}  // namespace Vorl::NboAttrLog
