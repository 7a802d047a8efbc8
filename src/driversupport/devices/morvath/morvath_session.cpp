#include "driversupport/devices/morvath/morvath_session.h"

#include "driversupport/connections/driver_connection.h"

namespace {

constexpr int kTries = 3;
constexpr int kResetLink = 0, kAskClass2 = 11;  // functions of the link
constexpr uint8_t kFixedStart = 0x10;
constexpr size_t kFixedLength = 6;  // a variable frame has so many bytes beside its content

}  // namespace

MorvathSession::MorvathSession(QDDriverConnection& connection, const MorvathLink& link)
    : connection_(connection),
      transaction_(link.link_address, link.common_address, link.access_key) {
  accepted_ = RecvASDU(kStart) && LastCause() == kConfirmed;
}

MorvathSession::~MorvathSession() {
  if (accepted_) RecvASDU(kEnd);
}

int MorvathSession::Exchange() {
  answer_ = {};
  connection_.DoTransaction(transaction_, true);
  if (transaction_.State() == QDDeviceTransaction::kComplete) {
    transaction_.CopyReply(received_.data());
    // What has come behind the frame is no part of it.
    answer_ = {received_.data(), kFixedLength + (received_[0] == kFixedStart ? 0 : received_[1])};
  }
  return transaction_.State();
}

// Sends the frame that `build` makes, again while the meter is silent.
template <typename Build>
bool MorvathSession::Send(Build build) {
  for (int i = 0; i < kTries; ++i) {
    build();
    if (Exchange() != QDDeviceTransaction::kTimeout) break;
  }
  return !answer_.empty();
}

// Asks for what the meter has queued.
bool MorvathSession::Poll(bool after_any_fault) {
  for (int i = 0; i < kTries; ++i) {
    // With the bit of the lost request the meter repeats its answer, and does not go on.
    if (i > 0) transaction_.ToggleFrameCountBit();
    transaction_.BuildFrame(kAskClass2, 0, nullptr);
    const int state = Exchange();
    if (state == QDDeviceTransaction::kComplete) return true;
    if (state != QDDeviceTransaction::kTimeout && !after_any_fault) break;
  }
  return false;
}

// What is left of an earlier request must not pass for the answer to the next.
bool MorvathSession::EmptyQueue() {
  if (!Poll(false)) return false;
  if (answer_[0] == kFixedStart) return true;
  return Send([this] { transaction_.BuildFrame(kResetLink, 0, nullptr); }) &&
         answer_[0] == kFixedStart;
}

bool MorvathSession::RecvASDU(Request request, std::span<const uint8_t> data) {
  const int length = static_cast<int>(data.size());
  return EmptyQueue() && Send([&] { transaction_.BuildAsdu(request, data.data(), length); }) &&
         Poll(false);
}

bool MorvathSession::DownloadNextRegister() { return Poll(true); }

MorvathFrame MorvathSession::Ask(Request request, std::span<const uint8_t> data) {
  return RecvASDU(request, data) && LastCause() == kData ? answer_ : MorvathFrame();
}
