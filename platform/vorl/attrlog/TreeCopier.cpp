#include "vorl/attrlog/TreeCopier.h"

#include "vorl/Type.h"
#include "vorl/attrlog/MemoryLink.h"
#include "vorl/attrlog/Stream.h"

namespace Vorl::NboAttrLog {

void copyTree(Ptr<Entity> const& from, Ptr<Entity> const& to) {
  auto const root = dirFactory("copies");
  root->entityPtrIs(to);
  MemoryLink const link;
  Stream sender({}), receiver({from->fwkType().qualifiedName});
  sender.publish(from);
  sender.connectionIs(link.end(0), dirFactory("none"));
  receiver.connectionIs(link.end(1), root);
  while (!receiver.isMounted()) {
    sender.run();
    receiver.run();
  }
  if (root->entityPtr(from->name()) != to) throw TypeException(from->name() + " is no copy of " + to->name());
}

}  // namespace Vorl::NboAttrLog
