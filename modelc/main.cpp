#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

#include "modelc/Emit.h"

// modelc --out FOLDER [--root FOLDER]… MODEL…
//
// Reads all models and writes their C++ below the output folder, with the names of the headers in
// headers.txt and what crosses the stream in stream.txt. A root is a folder that the code's includes start
// from. Files whose text would stay the same are left alone, so that nothing is built again for them.

namespace {

std::string read(std::filesystem::path const& file) {
  std::ifstream stream(file, std::ios::binary);
  if (!stream) throw std::runtime_error(file.string() + ": cannot be read");
  return {std::istreambuf_iterator<char>(stream), {}};
}

void write(std::filesystem::path const& file, std::string const& text) {
  if (std::filesystem::exists(file) && read(file) == text) return;
  std::filesystem::create_directories(file.parent_path());
  std::ofstream stream(file, std::ios::binary);
  stream << text;
  stream.close();
  if (!stream) throw std::runtime_error(file.string() + ": cannot be written");
}

int run(std::vector<std::string> const& arguments) {
  Modelc::Models models;
  std::vector<std::string> roots;
  std::filesystem::path out;
  for (std::size_t at = 0; at < arguments.size(); ++at) {
    bool const hasValue = at + 1 < arguments.size();
    if (arguments[at] == "--out" && hasValue) {
      out = arguments[++at];
    } else if (arguments[at] == "--root" && hasValue) {
      roots.push_back(arguments[++at]);
    } else {
      Modelc::parse(models, arguments[at], read(arguments[at]));
    }
  }
  if (out.empty() || models.files.empty())
    throw std::runtime_error("usage: modelc --out FOLDER [--root FOLDER]… MODEL…");

  Modelc::check(models);
  for (auto const& error : models.errors) {
    std::cerr << *error.place.file << ":" << error.place.line << ":" << error.place.column << ": "
              << error.text << "\n";
  }
  if (!models.errors.empty()) return 1;
  std::string headers;
  for (auto const& [file, text] : Modelc::emit(models, Modelc::Headers(roots))) {
    write(out / std::filesystem::path(file).relative_path(), text);
    if (file.ends_with(".h")) headers += file + "\n";
  }
  write(out / "headers.txt", headers);
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  try {
    return run({arguments + 1, arguments + count});
  } catch (std::exception const& exception) {
    std::cerr << exception.what() << "\n";
    return 1;
  }
}
