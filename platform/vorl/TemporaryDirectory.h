#pragma once

#include <stdlib.h>

#include <cerrno>
#include <filesystem>

#include "vorl/Exception.h"

namespace Vorl {

/// A directory that only its owner knows, for as long as this lives.
class TemporaryDirectory {
 public:
  TemporaryDirectory() {
    if (!mkdtemp(path_.data())) throw ErrnoException(errno, path_);
  }
  TemporaryDirectory(TemporaryDirectory const&) = delete;
  ~TemporaryDirectory() { std::filesystem::remove_all(path_); }

  String8 file(String8 const& name) const { return path_ + "/" + name; }

 private:
  std::string path_ = std::filesystem::temp_directory_path() / "mlagXXXXXX";
};

}  // namespace Vorl
