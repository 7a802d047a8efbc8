#include "driversupport/transactions/parking_transactions.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace {

struct ReplyLength {
  int command;
  int narrow;
  int wide;
};
constexpr ReplyLength kReplyLengths[] = {
    {5, 4, 5},  {6, 4, 4},  {17, 4, 4}, {16, 3, 4}, {66, 3, 4}, {25, 2, 2},  {26, 2, 2},
    {27, 2, 2}, {32, 3, 3}, {49, 3, 3}, {70, 3, 3}, {98, 3, 3}, {100, 3, 3}, {33, 6, 6},
    {34, 6, 6}, {48, 1, 1}, {64, 1, 1}, {68, 1, 1}, {69, 1, 1}, {97, 1, 1},  {99, 1, 1},
};
constexpr ReplyLength kOtherReply{0, 1, 2};

// Whether a command's reply begins with a status; nothing for a command that is not known.
std::optional<bool> HasStatus(int command) {
  switch (command) {
    case 0x19:
    case 0x20:
    case 0x21:
    case 0x22:
    case 0x23:
    case 0x34:
    case 0x41:
      return true;
    case 0x00:
    case 0x10:
    case 0x11:
    case 0x12:
    case 0x30:
    case 0x31:
    case 0x40:
    case 0x50:
      return false;
    default:
      return {};
  }
}

constexpr int kSendPiece = 0x21;

}  // namespace

int QDParkingDeviceTransaction::ExpectedReplyLength(int command) const {
  const auto found = std::find_if(std::begin(kReplyLengths), std::end(kReplyLengths),
                                  [command](const ReplyLength& r) { return r.command == command; });
  const ReplyLength& reply = found == std::end(kReplyLengths) ? kOtherReply : *found;
  return wide_ ? reply.wide : reply.narrow;
}

int QDParkingDeviceTransaction::Checksum(const BYTE* bytes, int n) {
  return std::accumulate(bytes, bytes + n, 0);
}

bool QDParkingDeviceTransaction::CheckReply(const BYTE* bytes, int n) {
  return n > 0 && bytes[n - 1] == static_cast<BYTE>(~Checksum(bytes, n - 1));
}

void QDParkingDeviceTransaction::BuildRequest(int address, int command, const BYTE* data,
                                              int length) {
  wide_ = false;
  address_ = {static_cast<BYTE>(address)};
  Build(command, data, length);
}

void QDParkingDeviceTransaction::BuildWideRequest(int address, int command, const BYTE* data,
                                                  int length) {
  wide_ = true;
  address_ = {static_cast<BYTE>(address >> 8), static_cast<BYTE>(address)};
  Build(command, data, length);
}

void QDParkingDeviceTransaction::Build(int command, const BYTE* data, int length) {
  Clear();
  const int total = AddressSize() + length + 2;
  if (length < 0 || total > static_cast<int>(frame_.size())) return;
  BYTE* at = std::copy_n(address_.begin(), AddressSize(), frame_.data());
  *at++ = static_cast<BYTE>(command);
  at = std::copy_n(data, length, at);
  *at = static_cast<BYTE>(Checksum(frame_.data(), total - 1));
  request_length_ = total;
  expected_length_ = ExpectedReplyLength(command);
  state_ = kBusy;
}

void QDParkingDeviceTransaction::Receive(const BYTE* bytes, int n) {
  Append(bytes, n);
  if (received_ < expected_length_) return;
  // Another device's reply: ours may still come.
  if (!std::equal(address_.begin(), address_.begin() + AddressSize(), frame_.begin())) return;
  // A reply of the address alone only acknowledges.
  const bool good = expected_length_ <= AddressSize() || CheckReply(frame_.data(), received_);
  state_ = good ? kComplete : kBadChecksum;
}

void QDParkingConnectionTransaction::BuildCommand(DWORD, DWORD sequence, int command,
                                                  const BYTE* data, int length) {
  Clear();
  if (length < 0 || length > 0xFF) return;
  BYTE* at = frame_.data();
  *at++ = static_cast<BYTE>(command);
  if (command == kSendPiece) {
    for (int shift = 24; shift >= 0; shift -= 8) *at++ = static_cast<BYTE>(sequence >> shift);
  }
  *at++ = static_cast<BYTE>(length);
  at = std::copy_n(data, length, at);
  request_length_ = static_cast<int>(at - frame_.data());
  command_ = command;
  has_status_ = HasStatus(command).value_or(has_status_);
  state_ = kBusy;
}

void QDParkingConnectionTransaction::Receive(const BYTE* bytes, int n) {
  Append(bytes, n);
  if (received_ < 2) return;
  const int length = frame_[1];
  if (frame_[0] != command_) {
    state_ = kError;
  } else if (length == 0) {
    state_ = kComplete;
  } else if (received_ == length + 2) {
    state_ = has_status_ && frame_[2] != 0 ? kError : kComplete;
  }
}
