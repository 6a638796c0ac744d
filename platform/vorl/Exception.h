#pragma once

#include <exception>

#include "vorl/String8.h"

namespace Vorl {

/// What the framework and the data model throw. Its text is part of the system's interface.
class Exception : public std::exception {
 public:
  explicit Exception(String8 message) : message_(std::move(message)) {}
  char const* what() const noexcept override { return message_.c_str(); }
  String8 const& message() const { return message_; }

 private:
  String8 message_;
};

/// A value outside its range, a text that cannot be read, or a required pointer that is null.
class RangeException : public Exception {
  using Exception::Exception;
};

/// A held object was asked for again with other constructor arguments.
class NameInUseException : public Exception {
  using Exception::Exception;
};

/// A call by name that does not fit: no such member, a missing, surplus or wrongly typed argument.
class TypeException : public Exception {
  using Exception::Exception;
};

/// A failed call of the operating system: what it was about, and the reason.
class ErrnoException : public Exception {
 public:
  ErrnoException(int error, String8 const& subject);
  int error() const { return error_; }

 private:
  int error_;
};

[[noreturn]] void throwRangeException(String8 const& message);

}  // namespace Vorl
