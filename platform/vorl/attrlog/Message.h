#pragma once

#include <limits>

#include "vorl/attrlog/Wire.h"

// What crosses the stream. Each message is a frame: a front, the payload, and a closing byte.
//
//   message                     payload
//   value                       the value
//   text, in pieces             its length, the piece's offset, the piece
//   entry of a collection       key, value
//   reference                   the id of what it names, as a number of 64 bits; 0 for none
//   removal                     key
//   creation of a child         key and further constructor arguments, the child's id
//   announcement of a tree      type, directory, constructor arguments, the tree's id
//   withdrawal of a tree        directory, name
//   end of the collections      none: what an entity still has that was not sent since its creation goes

namespace Vorl::NboAttrLog {

/// Whose message it is, and which.
struct Header {
  static constexpr AttributeId trees = 136;
  static constexpr U32 creation = 151, endOfCollections = 152;

  U32 entity;             ///< 0 for the trees themselves
  AttributeId attribute;  ///< negative for a removal
  U32 fixedSize = 0;      ///< of the payload, for flags and unsigned numbers
  U32 kind = 0;

  /// Whether the payload ends with the id of a new entity.
  bool isCreation() const { return entity ? kind == creation : attribute == trees; }
};

/// The beginning of a frame, byte by byte.
struct [[gnu::packed]] Front {
  U32 length;  ///< of what follows
  U32 valid;   ///< 1, as in every id
  U32 entity;
  AttributeId attribute;
  U8 varies;  ///< whether there is no fixed size
  U32 fixedSize;
  U32 kind;
  U8 trailing;  ///< 0
  U8 opening;   ///< 1
};

constexpr U8 opening = 1, closing = 3;
/// A longer frame is neither sent nor taken in.
constexpr U32 frameLimit = 64 * 1024;
constexpr U32 pieceLimit = 16 * 1024;
/// A longer text is not carried.
constexpr U32 textLimit = frameLimit;

/// How many entities a connection bears.
struct Limits {
  U32 announced = std::numeric_limits<U32>::max();  ///< in all, by each side
  U32 held = 1 << 20;                               ///< of the peer's, at a time
};

/// Appends a message whose payload is written by a call. When that raises an exception, or the frame gets too
/// long, nothing is appended.
template <class Payload>
void appendMessage(std::string& bytes, Header const& header, Payload const& payload) {
  auto const begin = bytes.size();
  try {
    bytes.resize(begin + sizeof(Front));
    Out out(bytes);
    payload(out);
    bytes += closing;
    auto const size = bytes.size() - begin;
    if (size > frameLimit) throwRangeException(format("a message of %zu bytes", size));
    new (bytes.data() + begin) Front{
        .length = inNetworkOrder(static_cast<U32>(size - sizeof(Front::length))),
        .valid = inNetworkOrder(1u),
        .entity = inNetworkOrder(header.entity),
        .attribute = inNetworkOrder(header.attribute),
        .varies = header.fixedSize == 0,
        .fixedSize = inNetworkOrder(header.fixedSize),
        .kind = inNetworkOrder(header.kind),
        .trailing = 0,
        .opening = opening,
    };
  } catch (...) {
    bytes.resize(begin);
    throw;
  }
}

/// Raises RangeException when something from the peer is not right.
inline void need(bool isRight, char const* what) {
  if (!isRight) throwRangeException(what);
}

struct Frame {
  Header header;
  std::string_view payload;
  std::size_t size = 0;
};
/// The frame that some bytes begin with; its size is 0 while it has not arrived whole. Bytes that begin none
/// raise RangeException, as soon as that can be seen.
Frame frameOf(std::string_view bytes);

void writeId(Out& out, U32 entity);
/// Raises RangeException for what can't be an entity's id.
U32 readId(In& in);

}  // namespace Vorl::NboAttrLog
