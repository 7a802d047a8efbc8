// How the connection of a car park answers its devices' frames.
#include "driversupport/parking/bus_commands.h"
#include "driversupport/parking/controller_commands.h"
#include "driversupport/parking/heights.h"
#include "driversupport/parking/parking_connection.h"
#include "driversupport/transactions/parking_transactions.h"

using namespace bus_command;
using namespace controller_command;

namespace {

constexpr BYTE kSensorBit = 1, kDisplayBit = 2, kModuleBit = 4;

BYTE High(int word) { return static_cast<BYTE>(word >> 8); }
BYTE Low(int word) { return static_cast<BYTE>(word); }

}  // namespace

// A device's request, and the ways to answer it.
class QDDriverConnectionParking::Frame {
 public:
  explicit Frame(QDParkingDeviceTransaction& transaction)
      : transaction_(transaction),
        bytes_(transaction.Request(), transaction.Request() + transaction.RequestLength()),
        address_size_(transaction.IsWide() ? 2 : 1) {}

  const Bytes& Whole() const { return bytes_; }
  int Address() const { return address_size_ == 2 ? bytes_[0] << 8 | bytes_[1] : bytes_[0]; }
  BYTE Command() const { return bytes_[address_size_]; }
  // 0 for what it lacks.
  BYTE Data(size_t i) const {
    return address_size_ + 1 + i < bytes_.size() - 1 ? bytes_[address_size_ + 1 + i] : BYTE{0};
  }

  void Receive(std::span<const BYTE> reply) {
    transaction_.Receive(reply.data(), static_cast<int>(reply.size()));
  }
  void Acknowledge() { Receive(std::span(bytes_).first(address_size_)); }
  void Answer(std::span<const BYTE> data) {
    Bytes reply(bytes_.data(), bytes_.data() + address_size_);
    for (const BYTE byte : data) reply.push_back(byte);
    const int size = static_cast<int>(reply.size());
    reply.push_back(Low(~QDParkingDeviceTransaction::Checksum(reply.data(), size)));
    Receive(reply);
  }
  // With a part of what the controller last told of the device.
  void AnswerFrom(const Entry& entry, size_t at, size_t size = 1) {
    entry.status.empty() ? TimeOut() : Answer(std::span(entry.status).subspan(at, size));
  }
  void TimeOut() { transaction_.SetState(QDDeviceTransaction::kTimeout); }

 private:
  QDParkingDeviceTransaction& transaction_;
  const Bytes bytes_;  // the reply overwrites the transaction's
  const size_t address_size_;
};

void QDDriverConnectionParking::DoTransaction(QDDeviceTransaction& transaction, bool) {
  if (transaction.State() == QDDeviceTransaction::kIdle) return;
  if (auto* const request = dynamic_cast<QDParkingDeviceTransaction*>(&transaction)) {
    Frame frame(*request);
    if (request->IsWide()) {
      if (const Entry* sensor = Find(kSensors, frame.Address()))
        return AnswerSensor(frame, *sensor);
    } else if (const Entry* display = Find(kDisplays, frame.Address())) {
      return AnswerDisplay(frame, *display);
    } else if (const Entry* module = Find(kModules, frame.Address())) {
      return AnswerModule(frame, *module);
    }
  }
  transaction.SetState(QDDeviceTransaction::kError);
}

void QDDriverConnectionParking::AnswerSensor(Frame& frame, const Entry& sensor) {
  const BYTE high = High(frame.Address()), low = Low(frame.Address());
  switch (frame.Command()) {
    case kIdentify:
      return AnswerIdentity(frame, kSensorBit);
    case kReadState:
      return frame.AnswerFrom(sensor, 0);
    case kWriteHeight: {
      const int height = LeastHeight(frame.Data(0));
      if (Ask(kSetHeight, Bytes{High(height), Low(height), high, low}, 0)) frame.Answer(Bytes{0});
      return;
    }
    case kShowFree:
    case kShowOccupied:
    case kShowReserved:
      return AnswerOrder(frame, kSetLamp, {high, low, frame.Command()});
    case kWriteBrightness:
      return AnswerOrder(frame, kSetBrightness, {frame.Data(1), high, low});
    case kReadHeight:
    case kReadBrightness:
    case kSet4800Baud:
    case kSet9600Baud:
    case kSet19200Baud:
      return PassOn(frame);
  }
}

void QDDriverConnectionParking::AnswerDisplay(Frame& frame, const Entry& display) {
  switch (frame.Command()) {
    case kIdentify:
      return AnswerIdentity(frame, kDisplayBit);
    case kReadState:
      return display.status.empty() ? frame.TimeOut() : frame.Answer(Bytes{1});
    case kShowNumber: {
      int number = 0;
      for (size_t i = 1; i <= 4; ++i) number = 10 * number + frame.Data(i) - '0';
      const Bytes data = {0, Low(frame.Address()), High(number), Low(number)};
      const std::optional<Bytes> reply = Ask(kSetNumber, data, 1);
      if (!reply) return;
      return reply->front() != 0 || reply->size() < 2
                 ? frame.TimeOut()
                 : frame.Receive(std::span(*reply).subspan(1, 1));
    }
    case kWriteBrightness:
    case kReadBrightness:
      return PassOn(frame);
  }
}

void QDDriverConnectionParking::AnswerModule(Frame& frame, const Entry& module) {
  switch (frame.Command()) {
    case kIdentify:
      return AnswerIdentity(frame, kModuleBit);
    case kReadInputs:
      return frame.AnswerFrom(module, kModuleInputs);
    case kReadOutputs:
      return frame.AnswerFrom(module, kModuleOutputs);
    case kReadFirstCounters:
      return frame.AnswerFrom(module, kModuleCounters, kCounterSetSize);
    case kReadLastCounters:
      return frame.AnswerFrom(module, kModuleCounters + kCounterSetSize, kCounterSetSize);
    case kWriteOutputs:
      return AnswerOutputs(frame, module);
    case kWriteBothWays:
    case kReadBothWays:
    case kWriteNoDirection:
    case kReadNoDirection:
      return PassOn(frame);
  }
}

void QDDriverConnectionParking::AnswerIdentity(Frame& frame, BYTE kind_bit) {
  const Bytes data = {kind_bit, High(frame.Address()), Low(frame.Address())};
  if (const std::optional<Bytes> reply = Ask(kReadIdentity, data, 3)) {
    frame.Answer(std::span(*reply).subspan(1, 2));
  }
}

void QDDriverConnectionParking::AnswerOrder(Frame& frame, int command, const Bytes& data) {
  if (const std::optional<Bytes> reply = Ask(command, data, 1)) {
    reply->front() == 0 ? frame.Acknowledge() : frame.TimeOut();
  }
}

// The controller sets one output at a time, and tells their new states with the next pass.
void QDDriverConnectionParking::AnswerOutputs(Frame& frame, const Entry& module) {
  constexpr int kOutputs = 4;
  if (module.status.empty()) return frame.TimeOut();
  const int wanted = frame.Data(0), changed = wanted ^ module.status[kModuleOutputs];
  for (int i = 0; i < kOutputs; ++i) {
    const Bytes data = {High(frame.Address()), Low(frame.Address()), Low(i + 1),
                        Low(wanted >> i & 1)};
    if (changed >> i & 1 && !Ask(kSetOutput, data, 0)) return;
  }
  frame.Acknowledge();
}

void QDDriverConnectionParking::PassOn(Frame& frame) {
  if (const std::optional<Bytes> reply = Ask(kPassOn, frame.Whole(), 0)) {
    reply->empty() ? frame.TimeOut() : frame.Receive(*reply);
  }
}
