// Replies that are framed well and hold anything, as an instrument of another make might send.
#include <gtest/gtest.h>

#include "driversupport/devices/analysers/corrin.h"
#include "driversupport/devices/analysers/eskel.h"
#include "driversupport/devices/analysers/falko.h"
#include "driversupport/devices/analysers/gorran.h"
#include "driversupport/devices/analysers/istrel.h"
#include "driversupport/devices/analysers/lomant.h"
#include "driversupport/devices/analysers/novrel.h"
#include "driversupport/devices/analysers/tariff_analyser.h"
#include "driversupport/devices/modules/hadrel.h"
#include "fuzz/devices/answering_line.h"
#include "fuzz/fuzz.h"
#include "support/meridane_setup.h"

namespace {

// The first byte tells the model; what identifies it follows.
TEST(Fuzz, AnalysersReplies) {
  constexpr int (*kModels[])(std::string_view) = {
      &Poll<QDDriverDeviceEskel>,  &Poll<QDDriverDeviceFalko>,  &Poll<QDDriverDeviceGorran>,
      &Poll<QDDriverDeviceIstrel>, &Poll<QDDriverDeviceNovrel>, &Poll<QDDriverDeviceLomant>,
      &Poll<QDDriverDeviceDunmar>, &Poll<QDDriverDeviceBosk>,   &Poll<QDDriverDeviceCorrin>,
      &Poll<QDDriverDeviceHadrel>};
  const std::string options(11, '\xFF'), demand("\0\2\0\17", 4);
  QDMeridaneSetup setup;
  ThrowAt(
      [&](std::string_view bytes) {
        if (bytes.size() < 2) return;
        kModels[static_cast<uint8_t>(bytes[0] - '0') % std::size(kModels)](bytes.substr(1));
      },
      {"0\x11\xB4\x01\x01"
       "F1.04 " +
           options + "\xFF" + demand,
       "1\x14\x72\x01\x01"
       "F1.04 \xFF\xFF\xFF\x01" +
           options.substr(3) + demand,
       "2\x12\x3E\x01\x01"
       " 1.23 " +
           options + "\xFF" + demand,
       "3\xED\x3B\x01\x01"
       " 1.00 " +
           options + "\x02" + demand,
       "4\x17\x02\x01\x01"
       "F1.04 " +
           options + "\xFF" + demand,
       "5xxx474" + options + demand, "6Bi31152002311ACK", "7343C152602310ACK", "8r405ACK", "9T510",
       "95T10010001"});
}

}  // namespace
