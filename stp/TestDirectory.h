#pragma once

#include <stdlib.h>

#include <filesystem>

#include "vorl/String8.h"

namespace Stp {

/// For tests: a directory that only they know, for as long as this lives.
class TestDirectory {
 public:
  TestDirectory() { mkdtemp(path_.data()); }
  TestDirectory(TestDirectory const&) = delete;
  ~TestDirectory() { std::filesystem::remove_all(path_); }

  Vorl::String8 file(Vorl::String8 const& name) const { return path_ + "/" + name; }

 private:
  std::string path_ = std::filesystem::temp_directory_path() / "stableXXXXXX";
};

}  // namespace Stp
