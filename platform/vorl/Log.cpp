/*
 * Fills the placeholders of an event's format and hands the finished line, with its severity, to
 * the write() inherited from LineSource.
 */
#include "vorl/Log.h"

#include <string_view>
#include <utility>

namespace Vorl {

LogHandle::LogHandle(String8 name, LogSeverity severity, String8 format, String8 explanation,
                     String8 recommendedAction, F64, F64, U8)
    : LineSource(std::move(name)),
      severity_(severity),
      format_(std::move(format)),
      explanation_(std::move(explanation)),
      recommendedAction_(std::move(recommendedAction)) {}

void LogHandle::emit(std::initializer_list<String8> arguments) const {
  String8 text;
  std::string_view rest = format_;
  for (String8 const& argument : arguments) {
    std::size_t const place = rest.find("%s");
    if (place == std::string_view::npos) break;
    text.append(rest.substr(0, place)).append(argument);
    // The search goes on behind the place and in the format only, so an argument that itself holds
    // "%s" is not filled by the next one.
    rest.remove_prefix(place + 2);
  }
  text.append(rest);
  write(severity_, text);
}

}  // namespace Vorl
