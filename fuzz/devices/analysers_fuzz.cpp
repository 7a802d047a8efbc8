// Replies that are framed well and hold anything, as an instrument of another make might send.
#include <gtest/gtest.h>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/corrin.h"
#include "driversupport/devices/eskel.h"
#include "driversupport/devices/falko.h"
#include "driversupport/devices/gorran.h"
#include "driversupport/devices/hadrel.h"
#include "driversupport/devices/istrel.h"
#include "driversupport/devices/lomant.h"
#include "driversupport/devices/novrel.h"
#include "driversupport/devices/tariff_analyser.h"
#include "fuzz/fuzz.h"
#include "support/meridane_setup.h"

namespace {

// Answers each request with as much data as it asks for: the bytes, round and round.
class AnsweringLine : public QDDriverConnection {
 public:
  explicit AnsweringLine(std::string_view bytes) : bytes_(bytes) {}
  ~AnsweringLine() override { StopAndWait(); }

  void DoTransaction(QDDeviceTransaction& transaction, bool) override {
    const bool korvex = transaction.Protocol() == QDDeviceTransaction::kKorvex;
    const std::string reply = korvex ? KorvexReply(transaction) : ModbusReply(transaction);
    transaction.Receive(reinterpret_cast<const BYTE*>(reply.data()),
                        static_cast<int>(reply.size()));
  }
  const wchar_t* Class() const override { return driver_type::kComSerial; }
  bool CanDoTransaction() const override { return true; }
  bool Open() override { return true; }
  void Close() override {}
  bool CanSetOutput() const override { return false; }
  void SetOutput(int, int, int, int) override {}

 private:
  std::string Data(int count) {
    std::string data;
    while (count-- > 0) data += bytes_[next_++ % bytes_.size()];
    return data;
  }
  std::string KorvexReply(QDDeviceTransaction& request) {
    std::string reply = "$00" + Data(request.PendingBytes() - 6) + "ccn";
    QDKorvexTransaction::AppendChecksum(reply.data(), static_cast<int>(reply.size()) - 3);
    return reply;
  }
  std::string ModbusReply(QDDeviceTransaction& request) {
    const int count = request.PendingBytes() - 5;
    std::string reply = {0, static_cast<char>(request.Request()[1]), static_cast<char>(count)};
    reply += Data(count);
    const int crc =
        QDModBusTransaction::ComputeCrc(reinterpret_cast<const BYTE*>(reply.data()), count + 3);
    return reply + static_cast<char>(crc >> 8) + static_cast<char>(crc);
  }

  std::string_view bytes_;
  size_t next_ = 0;
};

template <typename Device>
void Poll(std::string_view bytes) {
  constexpr int kMostCalls = 200;
  Device device;
  AnsweringLine line(bytes);
  device.Start();
  for (int pass = 0; pass < 2; ++pass) {
    int calls = 0;
    while (device.Work(line) == 1) ASSERT_LT(++calls, kMostCalls);
  }
}

// The first byte tells the model; what identifies it follows.
TEST(Fuzz, AnalysersReplies) {
  constexpr void (*kModels[])(std::string_view) = {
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
