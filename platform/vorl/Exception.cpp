/*
 * Puts together the text "subject: reason" for failed system calls and throws range errors from
 * one place.
 */
#include "vorl/Exception.h"

#include <cstring>

namespace Vorl {

ErrnoException::ErrnoException(int error, String8 const& subject)
    : Exception(subject + ": " + std::strerror(error)), error_(error) {}

void throwRangeException(String8 const& message) { throw RangeException(message); }

}  // namespace Vorl
