#include "vorl/Trace.h"

#include <gtest/gtest.h>

#include <cmath>

#include "vorl/Now.h"

namespace Vorl {
namespace {

struct CountedPart {
  int& printed;
};

std::ostream& operator<<(std::ostream& out, CountedPart const& part) { return out << ++part.printed; }

struct TraceTest : testing::Test {
  TraceTest() {
    TraceHandle::targetIs([this](String8 const& name, int level, String8 const& text) {
      lines.push_back(printed(name, ' ', level, ' ', text));
    });
    nowSourceIs([this] { return time; });
  }
  ~TraceTest() override {
    TraceHandle::targetIs({});
    nowSourceIs({});
    Lumlog::open(0);
    Lumlog::close();
  }

  std::vector<String8> ringTexts() const {
    std::vector<String8> texts;
    for (Lumlog::Record const& record : Lumlog::records()) texts.push_back(record.text);
    return texts;
  }

  using Texts = std::vector<String8>;
  TraceHandle facility{"Facility"};
  Texts lines;
  Seconds time = 100;
};

TEST_F(TraceTest, FormatsOnlyWhatIsWritten) {
  int printed = 0;
  facility(1, CountedPart{printed});
  facility.levelIs(7);
  facility(8, CountedPart{printed});
  EXPECT_EQ(printed, 0);

  facility(7, "part ", CountedPart{printed});
  EXPECT_EQ(lines, Texts{"Facility 7 part 1"});
}

TEST_F(TraceTest, FacilityIsFoundByNameWhileItLives) {
  {
    TraceHandle other("Other");
    EXPECT_TRUE(TraceHandle::levelIs("Other", 9));
    EXPECT_EQ(other.level(), 9);
    EXPECT_EQ(facility.level(), 0);
  }
  EXPECT_FALSE(TraceHandle::levelIs("Other", 9));
}

TEST_F(TraceTest, PartsPrintAsAReaderExpects) {
  facility.levelIs(9);
  facility(1, true, ' ', false, ' ', U8{65}, ' ', 1234567.890123, ' ', HUGE_VAL, ' ', String8("%s%n"));
  EXPECT_EQ(lines, Texts{"Facility 1 1 0 65 1234567.89012 inf %s%n"});
}

TEST_F(TraceTest, TextFromOutsideStaysOnItsLine) {
  TraceHandle::targetIs({});
  facility.levelIs(9);
  testing::internal::CaptureStderr();
  facility(8, "mlag ", "7\n0.0 Forged 0 line");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "100.000000 Facility 8 mlag 7\\x0a0.0 Forged 0 line\n");
}

TEST_F(TraceTest, OpenRingKeepsTheLatestRecords) {
  Lumlog::record("before it opens");
  Lumlog::open(2);
  facility(8, "dropped");
  facility(8, "facility is ", "off");
  Lumlog::record("ring only ", 1);
  Lumlog::close();
  facility(8, "after it closed");

  EXPECT_EQ(ringTexts(), (Texts{"facility is off", "ring only 1"}));
  EXPECT_TRUE(lines.empty());
}

TEST_F(TraceTest, RingRecordsHowLongABlockTook) {
  Lumlog::open(9);
  {
    Lumlog::BlockTimerMsg timer("pass");
    time += 2.5;
  }
  EXPECT_EQ(ringTexts(), Texts{"pass took 2.5 s"});
  EXPECT_EQ(Lumlog::records().front().time, 102.5);
}

TEST(Now, SourcesComeAndGo) {
  nowSourceIs([] { return -1.0; });
  utcNowSourceIs([] { return -2.0; });
  EXPECT_EQ(now(), -1.0);
  EXPECT_EQ(utcNow(), -2.0);

  nowSourceIs({});
  utcNowSourceIs({});
  EXPECT_GT(now(), 0);
  EXPECT_GT(utcNow(), 0);
}

}  // namespace
}  // namespace Vorl
