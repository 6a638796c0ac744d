/*
 * Reads the text form of a value with fields, one field name at a time. The constructor consumes
 * everything up to the opening brace; then the caller alternates between next() and reading that
 * field's value, until next() returns an empty name.
 */
#include "vorl/Fields.h"

namespace Vorl {

FieldsReader::FieldsReader(Sequence& position, Sequence const& end, char const* qualifiedType,
                           char const* type)
    : position_(position), end_(end), type_(type) {
  String8 const quoted = " '" + String8(qualifiedType) + "'";
  for (char const* token : {" Value", " (", quoted.c_str(), " ,", " **", " {"})
    needString(position_, end_, token);
}

String8 FieldsReader::next() {
  needString(position_, end_, " ");
  if (position_ == end_) throwRangeException("premature end of value type " + type_);
  if (*position_ == '}') {
    // Takes the closing brace and parenthesis too, leaving the position behind the whole value.
    needString(position_, end_, "} ");
    needString(position_, end_, ") ");
    return {};
  }
  // A comma is required before every field but the first.
  if (!isFirst_) needString(position_, end_, ", ");
  isFirst_ = false;
  auto const name = readValue<String8>(position_, end_);
  needString(position_, end_, " : ");
  // An empty name would look like the end to the caller, so it is refused.
  if (name.empty()) refuse(name);
  return name;
}

void FieldsReader::refuse(String8 const& name) const {
  throwRangeException(type_ + " has no such attribute: " + name);
}

}  // namespace Vorl
