/*
 * Copies a machine's input to its output in slices of limited time. The review takes a change set,
 * or all of one side, and brings VLANs, router ports and groups into line, deleting what is gone.
 * The sliced copy of memberships walks all VLANs of the input and only adds; it waits for
 * maybeReviewNegState, which a finished review of everything sets. Both keep their place in
 * bookmarks on the machine, so a pass that was cut off can be resumed. Expired VLANs count as gone
 * for the review and are skipped by the copy.
 */
#pragma once

#include "fesk/Pass.h"
#include "igmp/Copy.h"
#include "igmp/SuperIterator.h"

// What both machines do in slices: the review of VLANs and groups, and the copy of what hosts reported.

namespace Mlag::Agent {

inline Fesk::Slice sliceOf(IgmpSnoopingSm const& machine) {
  // The quantum turns into a deadline here, so time runs from this call and not from the first
  // entry.
  return {machine, Trace::MlagAgentIgmpSnooping, Vorl::now() + machine.reviewQuantum()};
}

// What hosts reported

struct MembershipBookmarks {
  // The three form one path: a lower bookmark has a meaning only under the entry that those above
  // it name.
  Obrit::IpAddr group;
  Obrit::IntfId intf;
  Obrit::IpAddr reporter;
};

// Copies one VLAN from the bookmarks on and says whether it got to the end. Groups, interfaces and
// reporters are nested passes over the same slice, so one deadline covers them together, and each
// level hands down the bookmarks below its own.
template <SnoopingMachine Machine, class Vlan, class Copy>
bool copyMemberships(Machine& machine, Fesk::Slice& slice, Vlan const& vlan, Copy const& vlanCopy,
                     MembershipBookmarks& from) {
  auto const copyGroup = [&](auto const& group) {
    auto const groupCopy = vlanCopy->negStatusIs(group.key());
    auto const copyIntf = [&](auto const& intf) {
      // True means done: a refused interface is passed over, while false would end the pass here.
      if (!machine.okToSendInterface(intf.key())) return true;
      auto const intfCopy = groupCopy->intfStatusIs(intf.key());
      auto const copyOne = [&](auto const& reporter) { copyReporter(reporter.value(), intfCopy); };
      return slice.over(intf.value()->repStatusIterator(from.reporter), from.reporter, copyOne);
    };
    return slice.over(group.value()->intfStatusIterator(from.intf), from.intf, copyIntf, from.reporter);
  };
  return slice.over(vlan->negStatusIterator(from.group), from.group, copyGroup, from.intf, from.reporter);
}

/// One slice of the copy. It starts once the VLANs have been reviewed, and adds only.
template <SnoopingMachine Machine>
void copyMemberships(Machine& machine) {
  auto const tell = [&](int level, auto const&... parts) {
    trace(level, machine, "doReviewNegStatus", parts...);
  };
  tell(9);
  if (!machine.initialized()) return tell(4, ", not initialized.");
  if (!machine.maybeReviewNegState()) return tell(4, ", vlan set not initialized yet.");
  auto const out = machine.igmpSnoopingStatusOut();
  if (!out) return;

  auto slice = sliceOf(machine);
  auto vlanId = machine.negStatusVlanStatusBookmark();
  MembershipBookmarks from = {machine.groupMembershipStatusBookmark(), machine.intfMembershipStatusBookmark(),
                              machine.reporterStatusBookmark()};
  auto const copyVlan = [&](auto const& vlan) {
    // For an expired VLAN the right side is not evaluated, so vlanStatusIs doesn't make it anew in
    // the output.
    return machine.expiredVlan(vlan.key()) ||
           copyMemberships(machine, slice, vlan.value(), out->vlanStatusIs(vlan.key()), from);
  };
  bool const isComplete =
      slice.over(machine.igmpSnoopingStatusIn()->vlanStatusIterator(vlanId), vlanId, copyVlan, from);
  // The four are stored together, since the next slice needs the whole path from the VLAN down to
  // the reporter.
  machine.negStatusVlanStatusBookmarkIs(vlanId);
  machine.groupMembershipStatusBookmarkIs(from.group);
  machine.intfMembershipStatusBookmarkIs(from.intf);
  machine.reporterStatusBookmarkIs(from.reporter);
  // When cut off, the timer is made due at once for the next slice. After a complete copy nothing
  // is scheduled here.
  isComplete ? tell(6, ", review complete") : machine.updateNegStatusReviewTimer();
}

// VLANs and groups

template <SnoopingMachine Machine>
class Review {
 public:
  explicit Review(Machine& machine)
      : machine_(machine),
        set_(machine.reviewSet()),
        out_(machine.igmpSnoopingStatusOut()),
        slice_(sliceOf(machine)) {}

  /// Does one pass over whatever the set asks for: all VLANs of the input, all of the output, or those that
  /// changed. False when it is cut off.
  bool run() {
    vlanBookmark_ = machine_.vlanStatusBookmark();
    groupBookmark_ = machine_.ethGroupBookmark();
    intfBookmark_ = machine_.groupIntfBookmark();
    if (vlanBookmark_ == VlanId()) {
      tell(4, ", vlan iter initialized");
    } else {
      tell(4, ", vlan iter resumed from vlanId ", vlanBookmark_);
    }
    bool const isFinished = slice_.over(
        vlans(), vlanBookmark_, [&](auto const& at) { return reviewVlan(at); }, groupBookmark_,
        intfBookmark_);
    machine_.vlanStatusBookmarkIs(vlanBookmark_);
    machine_.ethGroupBookmarkIs(groupBookmark_);
    machine_.groupIntfBookmarkIs(intfBookmark_);
    tell(4, isFinished ? ", review finished" : ", review suspended");
    return isFinished;
  }

 private:
  using VlanId = ::Bridging::VlanId;

  template <class... Parts>
  void tell(int level, Parts const&... parts) const {
    trace(level, machine_, "doReview", parts...);
  }

  // The input shows what is new, the output what may have gone from the input. With both flags set
  // reviewAll goes first, and review() comes back for the other with the same set.
  VlanStatusSuperIteratorConst vlans() const {
    if (set_->reviewAll()) {
      tell(9, ", reviewAll is true ");
      return machine_.igmpSnoopingStatusIn()->vlanStatusIterator(vlanBookmark_);
    }
    if (set_->syncAll()) {
      tell(9, ", syncAll is true ");
      return Vorl::reading(out_)->vlanStatusIterator(vlanBookmark_);
    }
    return Vorl::reading(set_)->vlanStatusChangeIterator(vlanBookmark_);
  }

  bool reviewVlan(VlanStatusSuperIteratorConst const& at) {
    VlanId const vlanId = at.key();
    tell(9, ", review vlanId ", vlanId);
    auto const vlan = machine_.igmpSnoopingStatusIn()->vlanStatus(vlanId);
    bool const isThere = vlan && !machine_.expiredVlan(vlanId);
    // Asks and clears in one step, so a VLAN is rebuilt once and not deleted again when its review
    // is resumed.
    bool const isFormer = machine_.formerVlanDel(vlanId);
    if (!isThere || isFormer) {
      tell(9, ", deleting vlanId ", vlanId);
      out_->vlanStatusDel(vlanId);
    }
    if (!isThere) return true;

    tell(9, ", updating vlanStatus for vlanId ", vlanId);
    // A bookmark from an earlier pass would make the rebuild skip the router ports below, though
    // the copy they were in has just been deleted.
    if (isFormer) groupBookmark_ = {}, intfBookmark_ = {};
    if (auto const reactor = machine_.vorlVlanStatus(vlanId)) reactor->contentIs(vlan);
    // Asked after the deletion above and before vlanStatusIs makes the VLAN, so a former one
    // counts as new too.
    bool const isNew = !out_->vlanStatus(vlanId);
    auto const copy = out_->vlanStatusIs(vlanId);
    machine_.handleQuerier(vlanId);
    Fesk::Slice whole(machine_, Trace::MlagAgentIgmpSnooping, Vorl::never);
    // Once the sliced copy has been let loose, this pass doesn't wake it for a single VLAN, so a
    // new one gets its memberships here, with no time limit. Before that, the first sliced copy
    // brings them, except for a former VLAN, which can't wait.
    if (isNew && (isFormer || machine_.maybeReviewNegState())) {
      MembershipBookmarks start;
      copyMemberships(machine_, whole, vlan, copy, start);
    }
    // Router ports are done once, at the start of a VLAN. A pass resumed at a later group leaves
    // them alone.
    if (groupBookmark_ == Obrit::EthAddr()) {
      reviewRouters(vlan, copy);
      tell(4, ", ethGroup iter initialized");
    } else {
      tell(4, ", ethGroup iter resumed from addr ", groupBookmark_);
    }
    // Traffic went by what was there before: all that there is now is back in one go.
    auto& slice = isFormer ? whole : slice_;
    // A change set names just the groups that changed, which is too few for a copy that starts
    // empty. So a former VLAN takes all groups of the input.
    auto const groups = isFormer ? EthGroupSuperIteratorConst(vlan->ethGroupIterator())
                                 : at.ethGroupIteratorConst(groupBookmark_);
    return slice.over(
        groups, groupBookmark_,
        [&](auto const& group) { return reviewGroup(slice, vlan->ethGroup(group.key()), group.key(), copy); },
        intfBookmark_);
  }

  template <class Vlan, class Copy>
  void reviewRouters(Vlan const& vlan, Copy const& copy) const {
    for (auto const& [intfId, isRouter] : vlan->routerIntfIterator()) {
      bool const isSent = isRouter && machine_.okToSendInterface(intfId);
      isSent ? copy->routerIntfIs(intfId, true) : void(copy->routerIntfDel(intfId));
    }
  }

  /// Members that went are not looked for: the machine heard of them.
  template <class Group, class Copy>
  bool reviewGroup(Fesk::Slice& slice, Group const& group, Obrit::EthAddr const& address, Copy const& vlan) {
    tell(9, ", review ethGroup ", address);
    // Happens when the walk goes over changes or the output, which can name groups that the input
    // no longer has.
    if (!group) {
      tell(9, ", deleting ethGroup ", address);
      vlan->ethGroupDel(address);
      return true;
    }
    auto const copy = vlan->ethGroupIs(address);
    auto const reviewMember = [&](auto const& member) {
      tell(9, ", updating ethGroup ", address);
      bool const isSent = machine_.okToSendInterface(member.key());
      tell(9, isSent ? ", adding intf " : ", deleting intf ", member.key());
      isSent ? copyMember(member.value(), copy) : void(copy->groupIntfDel(member.key()));
    };
    return slice.over(group->groupIntfIterator(intfBookmark_), intfBookmark_, reviewMember);
  }

  Machine& machine_;
  Vorl::Ptr<ChangeSet> const set_;
  decltype(machine_.igmpSnoopingStatusOut()) const out_;
  Fesk::Slice slice_;
  VlanId vlanBookmark_;
  Obrit::EthAddr groupBookmark_;
  Obrit::IntfId intfBookmark_;
};

/// One pass, and when the next one comes.
template <SnoopingMachine Machine>
void review(Machine& machine) {
  if (!machine.initialized()) return trace(4, machine, "doReview", ", not initialized");
  // The sets are exchanged only when the last one is used up. After a cut the bookmarks still
  // belong to the old set, and new changes gather in the other.
  if (!machine.reviewSet() || machine.reviewSet()->empty()) {
    machine.reviewSetIs(machine.changeSet());
    machine.changeSetIs(changeSetFactory());
  }
  auto const set = machine.reviewSet();
  // Without an output the set stays where it is, so what was marked is still there when one comes.
  if (set->empty() || !machine.igmpSnoopingStatusOut()) return machine.doUpdateReviewTimer();
  if (!Review(machine).run()) {
    // The set and the bookmarks are kept, and the next pass goes on from them without the usual
    // wait.
    if (machine.reviewTimer()) machine.reviewTimer()->doUpdateNextReviewImmediately();
    return;
  }
  // The set outlives the pass over the input. If syncAll is set too, the next pass walks the
  // output with it, and then it is dropped.
  if (set->reviewAll()) {
    set->reviewAllIs(false);
    machine.maybeReviewNegStateIs(true);
  } else {
    machine.reviewSetIs(nullptr);
  }
  machine.doUpdateReviewTimer();
}

}  // namespace Mlag::Agent
