#pragma once

#include "vorl/Text.h"
#include "vorl/attrlog/Wire.h"

// The text form of a value with fields: Value('Mlag::Agent::MlagState', ** {'state': 'both', 'mlag': '7'})

namespace Vorl {

/// Finds the reader of a type from wherever it is called.
template <class V>
V readValue(Sequence& position, Sequence const& end) {
  return sequenceToValue(position, end, static_cast<V*>(nullptr));
}

template <class V>
V nextValue(NboAttrLog::In& in) {
  V value{};
  in >> value;
  return value;
}

class FieldsText {
 public:
  explicit FieldsText(String8 const& type) : text_("Value('" + type + "', ** {") {}

  template <class V>
  FieldsText& add(char const* name, V const& value) {
    text_ += (isFirst_ ? "'" : ", '") + String8(name) + "': " + valueToStrep(value);
    isFirst_ = false;
    return *this;
  }
  String8 text() const { return text_ + "})"; }

 private:
  String8 text_;
  bool isFirst_ = true;
};

/// Reads the form up to each field's value.
class FieldsReader {
 public:
  FieldsReader(Sequence& position, Sequence const& end, char const* qualifiedType, char const* type);

  /// The name of the next field; empty behind the last.
  String8 next();
  [[noreturn]] void refuse(String8 const& name) const;

 private:
  Sequence& position_;
  Sequence const& end_;
  String8 type_;
  bool isFirst_ = true;
};

}  // namespace Vorl
