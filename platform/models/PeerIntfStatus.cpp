/*
 * Files each input under its key, but the latest one sets the model, whatever the other keys hold.
 */
#include "Interface/PeerIntfStatus.h"

namespace Interface {

void PeerIntfStatus::forwardingModelInputsIs(Vorl::String8 const& key, IntfForwardingModel input) {
  vorlForwardingModelInputsIs(key, input);
  forwardingModelIs(input);
}

}  // namespace Interface
