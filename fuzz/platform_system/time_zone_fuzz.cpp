#include <cstdlib>
#include <fstream>

#include "fuzz/fuzz.h"
#include "platform/system/time/time.h"
#include "testing/temporary_folder.h"

namespace {

using namespace std::string_literals;

// What precedes each of the two parts of a zone file: how many changes of clock, kinds of time and
// letters of their names it has.
std::string Head(char changes, char kinds, char letters) {
  return "TZif2"s + std::string(15 + 3 * 4, '\0') + "\0\0\0"s + changes + "\0\0\0"s + kinds +
         "\0\0\0"s + letters;
}

// Whatever it is made of, its clocks differ from UTC by hours, and its rules name real days.
void ExpectSound(const TimeZone& zone) {
  constexpr int64_t kYear = 31'556'952, kMost = 26 * 3600;
  for (const int year : {-10000, -70, 0, 30, 59, 1000}) {
    const int64_t time = year * kYear;
    EXPECT_LE(std::abs(zone.ToLocal(time) - time), kMost);
    EXPECT_LE(std::abs(zone.ToUtc(time) - time), kMost);
  }
  const REG_TZI_FORMAT& rules = zone.Rules();
  for (const SYSTEMTIME& change : {rules.StandardDate, rules.DaylightDate}) {
    EXPECT_TRUE(change.wMonth <= 12 && change.wDay <= 5 && change.wDayOfWeek < 7);
    EXPECT_TRUE(change.wHour < 24 && change.wMinute < 60 && change.wSecond < 60);
  }
}

}  // namespace

TEST(Fuzz, TimeZone) {
  const TemporaryFolder folder;
  const std::string path = folder.Path() + "/zone";
  const std::string winter = "\0\0\x0E\x10\0\0"s, summer = "\0\0\x1C\x20\1\4"s;
  const std::string file = Head(0, 0, 0) + Head(2, 2, 9) + "\0\0\0\0\x0D\xA4\x63\x90"s +
                           "\0\0\0\0\x0F\x88\x5F\x90"s + "\1\0"s + winter + summer + "CET\0CEST\0"s;
  ThrowAt(
      [&](std::string_view bytes) {
        std::ofstream(path, std::ios::binary) << bytes;
        if (const auto zone = TimeZone::Load(path)) ExpectSound(*zone);
        // The rule at the file's end also stands alone.
        const std::string rule(bytes.substr(bytes.rfind('\n', bytes.size() - 2) + 1));
        if (const auto zone = TimeZone::Load(rule.substr(0, rule.find('\n')))) ExpectSound(*zone);
      },
      {file + "\nCET-1CEST,M3.5.0,M10.5.0/3\n", file + "\n<-02>2<-01>,M3.5.0/-1,M10.5.0/167\n",
       file + "\nIST-1GMT0,M10.5.0,M3.5.0/1\n"});
}
