#pragma once

#include <string>

namespace Modelc {

/// Breaks the lines of C++ that are longer than the project's own, and leaves out blank ones that separate
/// nothing.
std::string fitted(std::string const& text);

}  // namespace Modelc
