/*
 * Prints trace lines to stderr up to a facility's level, and records the text in Lumlog whenever
 * that is open, whatever the level.
 */
#include "vorl/Trace.h"

#include <cstdio>

#include "vorl/Now.h"

namespace Vorl {

void writeLine(String8 const& name, int level, String8 const& text) {
  std::fprintf(stderr, "%.6f %s %d %s\n", now(), name.c_str(), level, printable(text).c_str());
}

bool TraceHandle::levelIs(std::string_view name, int level) {
  TraceHandle* const facility = find(name);
  if (facility) facility->levelIs(level);
  // False when no facility has that name.
  return facility;
}

void TraceHandle::trace(int level, String8 const& text) const {
  if (level <= level_) write(level, text);
  if (Lumlog::isOpen()) Lumlog::recordText(text);
}

}  // namespace Vorl
