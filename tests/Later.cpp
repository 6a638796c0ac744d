/*
 * Builds the trees that Pair::replace hands to a Switch whose setup says isLater, and lets them
 * grow through addLaterItems, which finds them again among what the switch publishes.
 */
#include "tests/Later.h"

#include "tests/Later.model.h"

namespace Host {

using Vorl::VorlType;

namespace {

/// Goes by the name of the type that it extends.
class Status : public Later::Status {
 public:
  using Later::Status::Status;
  VorlType const& fwkType() const override {
    static VorlType const type = [] {
      auto type = Later::Status::vorlType;
      type.qualifiedName = MlagP2p::Status::vorlType.qualifiedName;
      return type;
    }();
    return type;
  }
};

}  // namespace

Switch::Objects laterTrees() {
  // The first is sent before the greeting.
  return {{laterPlace, Later::treeFactory(laterPlace)},
          {MlagP2p::Status::vorlType.qualifiedName,
           Vorl::create<Status>(MlagP2p::Status::vorlType.qualifiedName)}};
}

void addLaterItems(Switch& on) {
  auto const found = on.published().find(laterPlace);
  // Stands for both casts below: a switch with this place got its trees from laterTrees, so its
  // status is a Later::Status as well.
  if (found == on.published().end()) return;
  auto const tree = static_cast<Later::Tree*>(found->second.get());
  auto const status = static_cast<Later::Status*>(on.published<MlagP2p::Status>().get());
  for (int count = 0; count < 100; ++count) {
    // Goes on from the items that are there, so a second call adds 101 to 200 after 1 to 100.
    auto const number = tree->items() + 1;
    auto const name = std::to_string(number);
    tree->itemIs(name)->numberIs(number);
    status->laterItemIs(name)->numberIs(number);
  }
  status->laterTextIs(std::to_string(tree->items()) + " items");
}

}  // namespace Host
