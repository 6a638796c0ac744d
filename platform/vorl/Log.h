#pragma once

#include <initializer_list>

#include "vorl/String8.h"
#include "vorl/Text.h"
#include "vorl/Trace.h"
#include "vorl/Types.h"

namespace Vorl {

/// As syslog counts: 4 is a warning, 6 information.
using LogSeverity = int;

/// The recommended action of an event that needs none.
inline constexpr char NoActionRequired[] = "No action is required.";

/// An event that the operator may hear of.
class LogHandle : public LineSource<LogHandle> {
 public:
  /// Each "%s" in the format stands for an argument. The last three values have no effect here.
  LogHandle(String8 name, LogSeverity severity, String8 format, String8 explanation,
            String8 recommendedAction, F64, F64, U8);

  LogSeverity severity() const { return severity_; }
  String8 const& format() const { return format_; }
  String8 const& explanation() const { return explanation_; }
  String8 const& recommendedAction() const { return recommendedAction_; }

  /// Puts each argument in the place of one "%s", in order. A place without argument stays as it is, an
  /// argument without place is left out.
  void emit(std::initializer_list<String8> arguments) const;

 private:
  LogSeverity severity_;
  String8 format_;
  String8 explanation_;
  String8 recommendedAction_;
};

/// Reports an event, with anything that has an operator<< as arguments.
template <class... Arguments>
void log(LogHandle const& event, Arguments const&... arguments) {
  event.emit({printed(arguments)...});
}

}  // namespace Vorl
