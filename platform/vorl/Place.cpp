#include "vorl/Place.h"

#include <cstring>

namespace Vorl {

namespace {

template <class Word>
U64 wordAt(char const* bytes) {
  Word word;
  std::memcpy(&word, bytes, sizeof word);
  return word;
}

/// All bytes of a text of less than eight, some of them twice.
U64 shortText(char const* bytes, std::size_t size) {
  if (size >= 4) return wordAt<U32>(bytes) << 32 | wordAt<U32>(bytes + size - 4);
  if (size >= 2) return wordAt<U16>(bytes) << 32 | wordAt<U16>(bytes + size - 2);
  return size ? wordAt<U8>(bytes) : 0;
}

}  // namespace

U32 vorlPlace(String8 const& key) {
  char const* const begin = key.data();
  std::size_t const size = key.size();
  U64 bits = size * 0x9e3779b97f4a7c15;
  if (size < 8) return mixedPlace(bits ^ shortText(begin, size));

  // The last eight bytes may overlap those before them.
  char const* const last = begin + size - 8;
  for (char const* next = begin; next < last; next += 8) {
    bits = (bits ^ wordAt<U64>(next)) * 0x9e3779b97f4a7c15;
    bits ^= bits >> 32;
  }
  return mixedPlace(bits ^ wordAt<U64>(last));
}

}  // namespace Vorl
