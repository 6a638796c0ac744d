#pragma once

#include <memory>
#include <sstream>

#include "vorl/Text.h"
#include "vorl/attrlog/Wire.h"

namespace Vorl {

/// Whether a value is a text to others, and made from one.
template <class V>
concept IsTextual = std::is_constructible_v<V, String8> &&
    (std::is_convertible_v<V, String8> || requires(V const& value) { value.stringValue(); });

/// A value as a person writes it: the bare text of names and enumerators, else its text form.
template <class V>
String8 plainText(V const& value) {
  if constexpr (std::is_convertible_v<V, String8>) {
    return value;
  } else if constexpr (requires { value.stringValue(); }) {
    return value.stringValue();
  } else if constexpr (requires { stringValue(value); }) {
    return stringValue(value);
  } else {
    return valueToStrep(value);
  }
}

/// An enumerator also goes by its number.
template <class V>
V fromPlainText(String8 const& text) {
  if constexpr (IsTextual<V>) {
    return V(text);
  } else if constexpr (std::is_enum_v<V>) {
    bool const isNumber = !text.empty() && text.find_first_not_of("-0123456789") == String8::npos;
    return strepToValue<V>(isNumber ? stringValue(V(strepToValue<S32>(text))) : text);
  } else {
    return strepToValue<V>(text);
  }
}

/// What the framework can do with a value without knowing its type.
struct ValueType {
  bool (*isDefault)(void const* value);
  std::shared_ptr<void> (*copy)(void const* value);
  String8 (*text)(void const* value);
  void (*write)(NboAttrLog::Out& out, void const* value);
  bool isText;
  U32 fixedSize;  ///< on the wire, of flags and unsigned numbers; 0 for all else
};

template <class V>
constexpr bool hasFixedSize = std::is_unsigned_v<V> && sizeof(V) <= sizeof(U32);

template <class V>
inline constexpr ValueType valueType = {
    [](void const* value) { return *static_cast<V const*>(value) == V(); },
    [](void const* value) -> std::shared_ptr<void> {
      return std::make_shared<V>(*static_cast<V const*>(value));
    },
    [](void const* value) { return plainText(*static_cast<V const*>(value)); },
    [](NboAttrLog::Out& out, void const* value) { out << *static_cast<V const*>(value); },
    std::is_same_v<V, String8>,
    hasFixedSize<V> ? sizeof(V) : 0,
};

}  // namespace Vorl
