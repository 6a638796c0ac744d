#include "obrit/EthDevice.h"

#include <cerrno>
#include <map>

#include "Obrit/EthDevPam.h"

namespace Obrit {

using Vorl::String8;

namespace {

std::map<std::pair<Vorl::ActivityConfig const*, String8>, EthDevice*> devices;

}  // namespace

EthDevice::EthDevice(String8 const& name) : place_(&Vorl::activityManager(), name) { devices[place_] = this; }

EthDevice::~EthDevice() { devices.erase(place_); }

EthDevice* EthDevice::find(String8 const& name) {
  auto const found = devices.find({&Vorl::activityManager(), name});
  return found == devices.end() ? nullptr : found->second;
}

void EthDevice::receive(String8 const& packet) {
  // Goes over a copy, so that a call of enabledIs() during delivery can't invalidate the loop.
  for (auto const& access : std::vector(accesses_)) {
    Vorl::Ptr<EthDevPam> const pam = access.get();
    if (!pam || !pam->enabled()) continue;
    // Stored before the count rises, so whoever reacts to the count finds the packet in its place.
    pam->receivedIs(pam->readableCount(), packet);
    pam->readableCountInc(1);
  }
}

void EthDevPam::enabledIs(bool enabled) {
  if (enabled == this->enabled()) return;
  auto* const device = EthDevice::find(deviceName());
  if (enabled && !device) throw Vorl::ErrnoException(ENODEV, deviceName());
  // Leaves out accesses that no longer exist as well as this one, so the list holds it at most
  // once after the next line.
  if (device)
    std::erase_if(device->accesses_,
                  [&](auto const& access) { return !access.get() || access.get() == this; });
  if (enabled) device->accesses_.emplace_back(this);
  vorlEnabledIs(enabled);
}

String8 EthDevPam::rxPkt() {
  if (takenCount() == readableCount()) return {};
  // The count before the increase is the index: the first call raises it from 0 to 1 and takes
  // packet 0.
  return receivedDel(takenCountInc(1) - 1);
}

void EthDevPam::txPkt(String8 const& packet) {
  auto* const device = EthDevice::find(deviceName());
  if (!device || !enabled()) throw Vorl::ErrnoException(ENODEV, deviceName());
  device->sent_.push_back(packet);
}

}  // namespace Obrit
