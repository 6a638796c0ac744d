/*
 * Limits a name to 150 bytes, measured on text_ because text has been moved from.
 */
#include "obrit/NamespaceName.h"

namespace Obrit {

NamespaceName::NamespaceName(Vorl::String8 text) : text_(std::move(text)) {
  if (text_.size() > 150) Vorl::throwRangeException("NamespaceName::bytes > 150 not allowed");
}

}  // namespace Obrit
