#include "obrit/IntfId.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>
#include <utility>

#include "vorl/Fields.h"
#include "vorl/Trace.h"

namespace Obrit {

namespace {

Vorl::TraceHandle const trace("Obrit");

/// A name: its kind, then so many numbers of so many bits, with slashes between them.
struct Form {
  std::string_view kind;
  int numbers;
  int width;
};

constexpr int numbersWidth = 28;

/// The place in this list stands above the numbers in an identifier. The peer must read it as this switch
/// does: only add to the end.
constexpr Form forms[] = {
    {"", 0, 0},
    {"Ethernet", 1, 28},
    {"Ethernet", 2, 14},
    {"Ethernet", 3, 9},
    {"Port-Channel", 1, 28},
    {"PeerEthernet", 1, 28},
    {"PeerEthernet", 2, 14},
    {"PeerEthernet", 3, 9},
    {"PeerPort-Channel", 1, 28},
    {"Mlag", 1, 28},
    {"Cpu", 0, 0},
    {"Vxlan", 1, 28},
    {"Internal", 1, 28},
    {"Test", 1, 28},
};

/// Writes out the two halves of an identifier that stands for no other text.
constexpr Form pairForm{"Unknown", 2, 32};

/// Takes a number off the front of a text, if it is written as this system writes it.
std::optional<U64> takeNumber(std::string_view& text, int width) {
  U64 number = 0;
  auto const [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  auto const digits = rest - text.data();
  bool const hasLeadingZero = digits > 1 && text[0] == '0';
  if (error != std::errc{} || hasLeadingZero || number >> width) return {};
  text.remove_prefix(digits);
  return number;
}

std::optional<U64> readNumbers(Form const& form, std::string_view name) {
  if (!name.starts_with(form.kind)) return {};
  name.remove_prefix(form.kind.size());
  U64 numbers = 0;
  for (int i = 0; i < form.numbers; ++i) {
    if (i > 0 && !name.starts_with('/')) return {};
    if (i > 0) name.remove_prefix(1);
    auto const number = takeNumber(name, form.width);
    if (!number) return {};
    numbers = numbers << form.width | *number;
  }
  if (!name.empty()) return {};
  return numbers;
}

Vorl::String8 writeName(Form const& form, U64 numbers) {
  Vorl::String8 name = form.kind;
  for (int i = form.numbers - 1; i >= 0; --i) {
    U64 const number = numbers >> i * form.width & ((U64{1} << form.width) - 1);
    name += std::to_string(number);
    if (i > 0) name += '/';
  }
  return name;
}

U64 numbersOf(U64 bits) { return bits & ((1 << numbersWidth) - 1); }

/// Null when the bits are no name of a known kind.
Form const* formOf(U64 bits) {
  U64 const place = bits >> numbersWidth;
  if (place >= std::size(forms)) return nullptr;
  Form const& form = forms[place];
  bool const hasSpareBits = numbersOf(bits) >> form.numbers * form.width;
  return hasSpareBits ? nullptr : &form;
}

std::optional<U64> readKnownName(std::string_view name) {
  for (U64 place = 0; place < std::size(forms); ++place) {
    if (auto const numbers = readNumbers(forms[place], name)) return place << numbersWidth | *numbers;
  }
  return {};
}

/// The texts that are no names of a known kind. None is ever given up: nobody knows who still holds an
/// identifier.
class OtherTexts {
 public:
  /// There is a limit to those of the peer. They count once, whoever asked first.
  U64 bitsOf(Vorl::String8 const& text, bool isPeers) {
    if (auto const entry = bits_.find(text); entry != bits_.end()) return entry->second;
    if (text.size() > maxSize || (isPeers && peers_ == maxCount)) return refuse(text);
    peers_ += isPeers;
    if (auto const pair = readNumbers(pairForm, text); pair && isFree(*pair)) return enter(text, *pair);
    // The place of the text, which is the same in every run, and whatever makes it unique.
    U64 bits = U64{bits_.size() + 1} << 32 | vorlPlace(text);
    while (!isFree(bits)) bits += U64{1} << 32;
    return enter(text, bits);
  }

  Vorl::String8 textOf(U64 bits) {
    if (auto const entry = texts_.find(bits); entry != texts_.end()) return *entry->second;
    Vorl::String8 const text = writeName(pairForm, bits);
    enter(text, bits);
    return text;
  }

 private:
  static constexpr std::size_t maxCount = 65536;
  static constexpr std::size_t maxSize = 255;

  bool isFree(U64 bits) const { return !formOf(bits) && !texts_.contains(bits); }

  /// A number of 32 bits needs no room: no other text gets one.
  U64 enter(Vorl::String8 const& text, U64 bits) {
    if (bits >> 32) texts_[bits] = &bits_.emplace(text, bits).first->first;
    return bits;
  }

  U64 refuse(Vorl::String8 const& text) {
    if (!std::exchange(hasRefused_, true)) {
      trace(0, "No identifier for an interface name of ", text.size(), " bytes, with ", peers_,
            " of the peer in use");
    }
    return 0;
  }

  std::map<Vorl::String8, U64> bits_;
  std::map<U64, Vorl::String8 const*> texts_;
  std::size_t peers_ = 0;
  bool hasRefused_ = false;
};

/// Never destroyed: identifiers are still shown while the process ends.
OtherTexts& otherTexts() {
  static auto& texts = *new OtherTexts;
  return texts;
}

}  // namespace

IntfId::IntfId(Vorl::String8 const& text) {
  auto const known = readKnownName(text);
  bits_ = known ? *known : otherTexts().bitsOf(text, false);
}

IntfId IntfId::ofKnownKind(Vorl::String8 const& text) {
  IntfId id;
  id.bits_ = readKnownName(text).value_or(0);
  return id;
}

IntfId IntfId::ofPeer(Vorl::String8 const& text) {
  IntfId id;
  auto const known = readKnownName(text);
  id.bits_ = known ? *known : otherTexts().bitsOf(text, true);
  return id;
}

Vorl::String8 IntfId::stringValue() const {
  Form const* const form = formOf(bits_);
  return form ? writeName(*form, numbersOf(bits_)) : otherTexts().textOf(bits_);
}

std::string_view IntfId::kind() const {
  Form const* const form = formOf(bits_);
  return form ? form->kind : "";
}

IntfId IntfId::withKind(std::string_view from, std::string_view to) const {
  Form const* const form = formOf(bits_);
  if (!form || form->kind != from) return {};
  auto const isTwin = [&](Form const& other) { return other.kind == to && other.numbers == form->numbers; };
  U64 const place = std::ranges::find_if(forms, isTwin) - forms;
  IntfId id;
  id.bits_ = place << numbersWidth | numbersOf(bits_);
  return id;
}

U32 vorlPlace(IntfId const& key) { return key.high() ? key.low() : Vorl::mixedPlace(key.low()); }

Vorl::NboAttrLog::In& operator>>(Vorl::NboAttrLog::In& in, IntfId& value) {
  value = IntfId::ofPeer(Vorl::nextValue<Vorl::String8>(in));
  return in;
}

}  // namespace Obrit
