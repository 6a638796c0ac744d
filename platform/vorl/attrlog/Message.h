#pragma once

#include "vorl/attrlog/Wire.h"

// What crosses the stream. Each message is a frame:
//
//   length of what follows      U32
//   header                      see Header; written as 1, entity; attribute; 1 or 0 with a fixed size; kind;
//   0 1, payload, 3               the ones around the payload a byte each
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

struct Header {
  static constexpr AttributeId trees = 136;
  static constexpr U32 creation = 151, endOfCollections = 152;

  U32 entity;             ///< whose message it is; 0 for the trees themselves
  AttributeId attribute;  ///< negative for a removal
  U32 fixedSize = 0;      ///< of the payload, for flags and unsigned numbers
  U32 kind = 0;
};

/// Without its length. A longer frame is neither sent nor taken in.
constexpr U32 frameLimit = 64 * 1024;
constexpr U32 pieceLimit = 16 * 1024;
/// A longer text is not carried.
constexpr U32 textLimit = 1024 * 1024;

/// A message as it is composed, from its header on.
class Message {
 public:
  /// Begins anew.
  Out& begin(Header const& header);
  /// The whole frame. Raises RangeException when it is too long.
  std::string_view end();

 private:
  std::string bytes_;
  Out out_{bytes_};
};

/// Reads the header of a frame, given without its length, and leaves its payload. What is no message raises
/// RangeException.
Header readHeader(std::string_view& frame);

void writeId(Out& out, U32 entity);
/// Raises RangeException for what can't be an entity's id.
U32 readId(In& in);

}  // namespace Vorl::NboAttrLog
