// Switches of a pair are upgraded one after the other, so two releases talk for minutes or days. stream.txt
// beside this file has all that they must take alike. The model compiler writes the same of the models as
// they stand.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <set>

namespace MlagP2p {

namespace {

using Lines = std::set<std::string>;

Lines linesOf(std::filesystem::path const& file) {
  std::ifstream stream(file);
  EXPECT_TRUE(stream) << file;
  Lines lines;
  for (std::string line; std::getline(stream, line);) {
    bool const isExample = line.starts_with("Garden::") || line.starts_with("Later::");
    if (!isExample) lines.insert(line);
  }
  return lines;
}

/// Those that the others lack.
std::string onlyIn(Lines const& some, Lines const& others) {
  std::string text;
  for (auto const& line : some) text += others.contains(line) ? "" : line + "\n";
  return text;
}

}  // namespace

TEST(TwoReleases, takeTheStreamAlike) {
  auto const written = std::filesystem::read_symlink("/proc/self/exe").replace_filename("models/stream.txt");
  auto const kept = std::filesystem::path(__FILE__).replace_filename("stream.txt");
  auto const models = linesOf(written), released = linesOf(kept);

  auto const lost = onlyIn(released, models), added = onlyIn(models, released);
  ASSERT_TRUE(lost.empty())
      << "A peer of the former release still speaks like this:\n"
      << lost
      << "So the models have to as well:\n"
         "- What is there stays in its place, even when nobody uses it any more.\n"
         "- A new member comes last in its type. Where another type derives from that one, it would take "
         "the\n"
         "  numbers of that one's members: put it into the directory that holds the entities, by their key.\n"
         "- Values get no more fields, and entities are made from no more than before: what is new stands in "
         "a\n"
         "  member of its own.\n"
         "A mere change of name is harmless: change the line in "
      << kept;
  EXPECT_TRUE(added.empty()) << "This is new, and there to stay. Add it to " << kept << ":\n" << added;
}

}  // namespace MlagP2p
