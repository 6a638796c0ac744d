#pragma once

#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "vorl/Lumlog.h"
#include "vorl/String8.h"
#include "vorl/Text.h"

namespace Vorl {

/// Takes the lines of trace facilities or log events, each with the name and the level of its source.
using LineTarget = std::function<void(String8 const& name, int level, String8 const& text)>;

/// Writes to stderr: time, name, level, text.
void writeLine(String8 const& name, int level, String8 const& text);

/// What trace facilities and log events have in common. One is found by its name as long as it lives.
template <class T>
class LineSource {
 public:
  LineSource(LineSource const&) = delete;

  String8 const& name() const { return name_; }

  /// Null when there is none of that name.
  static T* find(std::string_view name) {
    for (T* source : all()) {
      if (source->name() == name) return source;
    }
    return nullptr;
  }

  /// Where all lines of this kind go; an empty target stands for stderr.
  static void targetIs(LineTarget target) { target_ = std::move(target); }

 protected:
  explicit LineSource(String8 name) : name_(std::move(name)) { all().push_back(static_cast<T*>(this)); }
  ~LineSource() { std::erase(all(), static_cast<T*>(this)); }

  void write(int level, String8 const& text) const {
    if (target_) return target_(name_, level, text);
    writeLine(name_, level, text);
  }

 private:
  static std::vector<T*>& all() {
    static auto& sources = *new std::vector<T*>;  // outlives every library that has some
    return sources;
  }

  static inline LineTarget target_;

  String8 name_;
};

/// A trace facility: handlers tell it what they do, as in
///
///   Trace::MlagAgentLag(8, "LagKovraToP2pSm::handleLag ", intfId);
///
/// A statement has a level from 0 to 9; failures are at level 0, which alone is on from the start. It becomes
/// a line when the facility is on at its level, and a record when the trace ring is open; else it costs two
/// comparisons.
///
/// The texts are fixed: operators and their tools look for them. So they stay as they are, even where one
/// names a function that has another name here or none.
class TraceHandle : public LineSource<TraceHandle> {
 public:
  static constexpr int off = -1;

  explicit TraceHandle(String8 name) : LineSource(std::move(name)) {}

  /// Turns on all levels up to this one.
  void levelIs(int level) const { level_ = level; }
  int level() const { return level_; }
  /// False when there is no facility of that name.
  static bool levelIs(std::string_view name, int level);

  template <class... Parts>
  void operator()(int level, Parts const&... parts) const {
    if (level <= level_ || Lumlog::isOpen()) trace(level, printed(parts...));
  }

 private:
  void trace(int level, String8 const& text) const;

  mutable int level_ = 0;  ///< set by name, even when the handle is a constant
};

}  // namespace Vorl
