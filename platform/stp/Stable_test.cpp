/*
 * Runs the file calls against the real file system, under a name with the process id so that
 * parallel runs don't collide, and checks the packet functions byte by byte.
 */
#include "stp/Stable.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>

#include "vorl/Exception.h"

namespace Stp {

using Vorl::String8;

TEST(Stable, theFileIsThereOrNot) {
  String8 const file = testing::TempDir() + "stable" + std::to_string(getpid());
  auto const isThere = [&] { return access(file.c_str(), F_OK) == 0; };
  for (int again = 0; again < 2; ++again) {
    createStableFile(file);
    EXPECT_TRUE(isThere());
  }
  for (int again = 0; again < 2; ++again) {
    removeStableFile(file);
    EXPECT_FALSE(isThere());
  }
  // The file was removed above, so the path has no parent directory and open fails with ENOENT;
  // were the file still there, it would be ENOTDIR.
  try {
    createStableFile(file + "/none");
    FAIL();
  } catch (Vorl::ErrnoException const& exception) {
    EXPECT_EQ(exception.error(), ENOENT);
    EXPECT_EQ(exception.message(), file + "/none: No such file or directory");
  }
}

TEST(Stable, requestsAreToldFromAnswers) {
  // The length is given because the last byte is NUL, where a plain literal would end.
  String8 const request("udpStpStable\x80\xC0\x80\x07\x00", 17);
  EXPECT_TRUE(validStpStablePkt(request));
  EXPECT_TRUE(validStpStablePkt(request + "more"));
  EXPECT_FALSE(validStpStablePkt(request.substr(0, 16)));
  // Only the case of the first letter differs.
  EXPECT_FALSE(validStpStablePkt("UdpStpStable" + request.substr(12)));
  auto const answer = newStpStablePkt(7, true);
  EXPECT_FALSE(validStpStablePkt(answer));
  EXPECT_EQ(answer.substr(15), String8("\x07\x01", 2));
}

}  // namespace Stp
