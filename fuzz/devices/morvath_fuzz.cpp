#include "driversupport/devices/morvath/morvath_frames.h"
#include "fuzz/fuzz.h"

namespace {

const std::string kTag = {30, static_cast<char>(0x8C), 0x2F, 7, 24};

std::string Frame(int type, const std::string& data) {
  std::string frame(13, '\x02');
  frame[7] = static_cast<char>(type);
  return frame + data + "\x01\x16";
}

}  // namespace

// The billing meter's answers: its curve in both forms, closures, and what it says of itself.
TEST(Fuzz, MorvathFrames) {
  const std::string interval = std::string(40, 'v') + kTag;
  ThrowAt(
      [](std::string_view bytes) {
        const MorvathFrame frame(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
        MorvathClock clock({-60, 0, -60, {}, {}});
        clock.ReadDaylightDates(frame);
        ReadMorvathIntegrationPeriod(frame);
        for (const auto& power : ReadMorvathContractedPowers(frame)) {
          EXPECT_TRUE(power.period >= 0 && power.period < 9);
        }
        if (const auto bill = ReadMorvathBill(frame, clock)) {
          EXPECT_GE(frame.size(), 78u);
          EXPECT_TRUE(bill->begin.Valid() && bill->end.Valid());
        }
        for (auto format : {MorvathCurveFormat::kBlocks, MorvathCurveFormat::kObjects}) {
          std::vector<MorvathCurveRecord> curve;
          ReadMorvathCurve(frame, format, clock, curve);
          EXPECT_LE(curve.size() * 45, frame.size());
          for (size_t i = 0; i < curve.size(); ++i) {
            EXPECT_TRUE(curve[i].time.Valid() && (i == 0 || curve[i].time > curve[i - 1].time));
          }
        }
      },
      {Frame(140, "\x09" + interval + interval), Frame(8, std::string(48, 'v') + kTag),
       Frame(136, std::string(42, '\x15') + kTag + "qvvvvq" + kTag + kTag), Frame(131, kTag + kTag),
       Frame(142, std::string(246, 15)), Frame(145, "\x15vvvv\x1Dvvvv")});
}
