#pragma once

#include <cstddef>
#include <deque>

#include "vorl/String8.h"
#include "vorl/Text.h"
#include "vorl/Types.h"

/// The trace ring: keeps the latest records in memory while it is open.
class Lumlog {
 public:
  struct Record {
    Vorl::Seconds time;
    Vorl::String8 text;
  };

  /// Records the duration of the scope it stands in. The name has to outlive it.
  class [[nodiscard]] BlockTimerMsg {
   public:
    explicit BlockTimerMsg(char const* name);
    BlockTimerMsg(BlockTimerMsg const&) = delete;
    ~BlockTimerMsg();

   private:
    char const* name_;
    Vorl::Seconds start_;
  };

  /// Starts afresh, with room for that many records.
  static void open(std::size_t capacity);
  /// Ends recording; the records stay readable.
  static void close() { isOpen_ = false; }
  static bool isOpen() { return isOpen_; }

  /// Oldest first.
  static std::deque<Record> const& records();

  /// Joins the parts as a trace does, for what has no line of its own in a trace.
  template <class... Parts>
  static void record(Parts const&... parts) {
    if (isOpen_) recordText(Vorl::printed(parts...));
  }
  static void recordText(Vorl::String8 text);

 private:
  static inline bool isOpen_ = false;
};
