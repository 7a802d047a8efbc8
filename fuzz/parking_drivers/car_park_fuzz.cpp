// What the bus of a car park, its controller and the files of its drivers might hold.
#include "driversupport/devices/common/kept_number.h"
#include "driversupport/parking/bus_testing.h"
#include "driversupport/parking/galdor.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/parking/parking_connection.h"
#include "fuzz/fuzz.h"

namespace {

using namespace std::string_literals;

// Replies one behind the other, each with its length in front.
class Replies {
 public:
  explicit Replies(std::string_view bytes) : rest_(bytes) {}

  Bytes Next() {
    if (rest_.empty()) return {};
    const std::string_view reply = rest_.substr(1, static_cast<uint8_t>(rest_[0]));
    rest_.remove_prefix(1 + reply.size());
    return {reply.begin(), reply.end()};
  }

 private:
  std::string_view rest_;
};

std::string Sample(std::initializer_list<std::string> replies) {
  std::string sample;
  for (const std::string& reply : replies) sample += static_cast<char>(reply.size()) + reply;
  return sample;
}

void Give(QDDeviceTransaction& transaction, const Bytes& reply) {
  transaction.Receive(reply.data(), static_cast<int>(reply.size()));
}

// Gives each reply the address and the check that make a device look at it.
class AnsweringBus : public InstantLine {
 public:
  AnsweringBus(SimulatedParkingBus& unused, std::string_view bytes)
      : InstantLine(unused), replies_(bytes) {}

  void DoTransaction(QDDeviceTransaction& frame, bool) override {
    const bool is_wide = static_cast<QDParkingDeviceTransaction&>(frame).IsWide();
    Bytes reply = replies_.Next();
    reply.insert(reply.begin(), frame.Request(), frame.Request() + (is_wide ? 2 : 1));
    const int size = static_cast<int>(reply.size());
    reply.push_back(
        static_cast<uint8_t>(~QDParkingDeviceTransaction::Checksum(reply.data(), size)));
    Give(frame, reply);
  }

 private:
  Replies replies_;
};

// Gives each reply its command and its length.
class AnsweringController : public QDDriverConnectionParking {
 public:
  explicit AnsweringController(std::string_view bytes) : replies_(bytes) {}

  bool CanDoTransaction() const override { return true; }
  void DoParkingTransaction(QDParkingConnectionTransaction& command) override {
    auto reply = replies_.Next();
    reply.insert(reply.begin(), {command.Request()[0], static_cast<uint8_t>(reply.size())});
    Give(command, reply);
  }

 private:
  Replies replies_;
};

class FuzzCarPark : public BusTest {
 protected:
  FuzzCarPark() {
    root_.Write(L"C:\\data", "no folder: events would take all the time");
    for (int address = 1; QDDriver * device : devices_) Configure(*device, address++);
  }
  void StartAll() {
    for (QDDriver* device : devices_) device->Start();
  }

  QDDriverDeviceCadwel sensor_;
  QDDriverDeviceHarrow display_;
  QDDriverDeviceGaldor module_;
  QDDriverDeviceIlvane multi_display_;
  const std::array<QDDriver*, 4> devices_ = {&sensor_, &display_, &module_, &multi_display_};
};

TEST_F(FuzzCarPark, BusReplies) {
  ThrowAt(
      [&](std::string_view bytes) {
        AnsweringBus line(bus_, bytes);
        StartAll();
        for (QDDriver* device : devices_) {
          for (int calls = 0; device->Work(line) == 1;) ASSERT_LT(++calls, 20);
        }
      },
      {Sample({"\x2B\x10", "", "\1", "\x1E\x10", "\x1E\x10", "", "\x23\x10", "\0"s, "\1", "\xFF",
               "\3", "\1\2\3\4", "\5\6\7\x08", "\x37\x10", "\x37\x10", ""})});
}

TEST_F(FuzzCarPark, ControllerReplies) {
  const std::string ok = "\0"s;
  ThrowAt(
      [&](std::string_view bytes) {
        AnsweringController controller(bytes);
        for (QDDriver* device : devices_) controller.Add(device);
        StartAll();
        for (int pass = 0; pass < 2; ++pass) controller.DoWork();
        const int status = sensor_.Status();
        EXPECT_TRUE(status == 1 || status == 4 || status == 34 || status == 66) << status;
      },
      {Sample({"", ok, ok, ok, "", "\2\0\1\2\0\0\x09\1\0"s,
               "\2\0\x09\0\0\3"s + std::string(35, '\7'), "\1\0\2\1\0\0"s, "\1\x2B\x10", ok,
               "\2\x1E\x10", "\0\2"s, "\4\x23\x0F", "\3\1\xFB"})});
}

TEST_F(FuzzCarPark, KeptNumber) {
  const KeptNumber::Kind kind = {L"vpc", L"", L""};
  ThrowAt(
      [&](std::string_view bytes) {
        root_.Write(L"C:\\plant\\Z.vpc", bytes);
        const std::optional<int32_t> number = KeptNumber(kind, L"Z", 100).Read();
        EXPECT_TRUE(!number || (bytes.size() >= 8 && bytes.starts_with("\0\0\0\x64"s)));
      },
      {"\0\0\0\x64\0\0\0\x14"s});
}

}  // namespace
