#pragma once

#include <cstddef>

/// How often memory was taken from the heap so far.
std::size_t allocations();
