#pragma once

#include "vorl/ValueBases.h"

namespace Obrit {

/// Names a network namespace; the empty one is the default namespace. At most 150 bytes.
class NamespaceName : public Vorl::TextValue {
 public:
  NamespaceName() = default;
  explicit NamespaceName(Vorl::String8 text);

  Vorl::String8 const& stringValue() const { return text_; }
  auto operator<=>(NamespaceName const&) const = default;

 private:
  Vorl::String8 text_;
};

}  // namespace Obrit
