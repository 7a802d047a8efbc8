// Replies that are framed well and hold anything, for the meters, modules and relays.
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/meters/brannoc.h"
#include "driversupport/devices/meters/dovrin.h"
#include "driversupport/devices/meters/energy_meter.h"
#include "driversupport/devices/meters/tamrik.h"
#include "driversupport/devices/meters/varrow.h"
#include "driversupport/devices/meters/wendra.h"
#include "driversupport/devices/modules/fennick.h"
#include "driversupport/devices/modules/pulse_concentrator.h"
#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "fuzz/devices/answering_line.h"
#include "fuzz/fuzz.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

// A serial number that begins with the model's code, as two registers.
std::string Serial(uint32_t number) {
  std::string bytes;
  for (const int shift : {24, 16, 8, 0}) bytes += static_cast<char>(number >> shift);
  return bytes;
}

const struct {
  int (*poll)(std::string_view);
  std::string identity;  // what it must answer first; twice, if two replies must agree
} kModels[] = {
    {&Poll<QDDriverDeviceArvel>, "0430"},
    {&Poll<QDDriverDeviceTamrik>, Serial(326'000'000) + std::string(2 * 7, 1)},
    {&Poll<QDDriverDeviceBrannoc>, Serial(1'110'000'000) + std::string("\0\1", 2)},
    {&Poll<QDDriverDeviceDovrin>, Serial(901'000'000)},
    {&Poll<QDDriverDeviceUlvane>, Serial(4'260'000'000)},
    {&Poll<QDDriverDeviceSorvan>, Serial(1'010'000'000)},
    {&Poll<QDDriverDeviceVarrow>, Serial(1)},
    {&Poll<QDDriverDeviceFennick>, "\x1B"},
    {&Poll<QDDriverDeviceWendra>, ""},
    {&Poll<QDDriverDeviceYalden>, Serial(903'000'000)},
    {&Poll<QDDriverDeviceAbrel>, "\1\1"},
    {&Poll<QDDriverDeviceCO>, std::string("\0\0\0\0\0\2\1\1", 8)},
    {&Poll<QDDriverDeviceOstrak>, Serial(395'000'000)},
    {&Poll<QDDriverDevicePelmar>, Serial(338'000'000) + "\2\1"},
    {&Poll<QDDriverDeviceQuenby>, Serial(1'770'000'000)},
    {&Poll<QDDriverDeviceRastel>, Serial(1'510'000'000)},
};

// The first byte tells the model.
int PollModel(std::string_view bytes) {
  if (bytes.size() < 2) return kStatusUnknown;
  return kModels[static_cast<uint8_t>(bytes[0]) % std::size(kModels)].poll(bytes.substr(1));
}

}  // namespace

TEST(Fuzz, MetersReplies) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  std::vector<std::string> samples;
  for (const auto& model : kModels) {
    std::string sample = static_cast<char>(samples.size()) + model.identity;
    // Long enough that the identity does not come round again among the first replies.
    for (int i = 0; i < 200; ++i) sample += {0, 1};
    EXPECT_TRUE(PollModel(sample) & kStatusCommunicating) << "model " << samples.size();
    samples.push_back(sample);
  }
  ThrowAt(&PollModel, samples);
}
