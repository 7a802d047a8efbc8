#include "driversupport/transactions/iec8705102_transaction.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

constexpr BYTE kFixedStart = 0x10;
constexpr BYTE kVariableStart = 0x68;
constexpr BYTE kEnd = 0x16;
constexpr int kFixedLength = 6;
constexpr int kCauseAt = 9;

// What follows the header of a request.
enum Content { kZero, kData, kGivenPeriod, kAccessKey };

struct Asdu {
  BYTE type;
  BYTE qualifier;
  BYTE cause;
  Content content = kZero;
};
constexpr Asdu kAsdus[] = {
    {100, 0, 5},
    {102, 0, 6},
    {103, 0, 5},
    {123, 1, 6},
    {134, 1, 6, kData},
    {141, 1, 5},
    {143, 1, 6},
    {144, 0, 5, kGivenPeriod},
    {159, 0, 5},
    {162, 3, 5},
    {181, 1, 6},
    {182, 0, 5},
    {183, 1, 6, kAccessKey},
    {185, 0, 5},
    {187, 0, 6},
    {161, 4, 6},
    {162, 3, 5},
    {190, 1, 6},
    {189, 1, 6, kData},
    {122, 1, 6, kData},
    {161, 3, 6},
    {220, 0, 5},
};

BYTE Low(int value) { return static_cast<BYTE>(value); }
BYTE High(int value) { return static_cast<BYTE>(value >> 8); }

}  // namespace

QDIEC8705102Transaction::QDIEC8705102Transaction(WORD link_address, WORD common_address,
                                                 DWORD access_key)
    : link_address_(link_address), common_address_(common_address), access_key_(access_key) {}

BYTE QDIEC8705102Transaction::Checksum(const BYTE* frame, int end) {
  const bool variable = end > 4 && frame[0] == kVariableStart && frame[3] == kVariableStart;
  const int start = std::min(variable ? 4 : 1, end);
  return std::accumulate(frame + start, frame + end, BYTE{0});
}

void QDIEC8705102Transaction::BuildFrame(int function, int length, const BYTE* data) {
  constexpr int kAddressed = 3;  // control byte and link address count as content
  Clear();
  if (length < 0 || length + kAddressed > 0xFF) return;

  BYTE* at = frame_.data();
  if (length > 0) {
    const BYTE content = Low(length + kAddressed);
    for (const BYTE byte : {kVariableStart, content, content, kVariableStart}) *at++ = byte;
  } else {
    *at++ = kFixedStart;
  }
  *at++ = control_ | Low(function);
  *at++ = Low(link_address_);
  *at++ = High(link_address_);
  at = std::copy_n(data, length, at);
  *at = Checksum(frame_.data(), static_cast<int>(at - frame_.data()));
  *++at = kEnd;

  request_length_ = static_cast<int>(at - frame_.data()) + 1;
  expected_length_ = kFixedLength;
  state_ = kBusy;
  ToggleFrameCountBit();
}

void QDIEC8705102Transaction::BuildAsdu(int row, const BYTE* data, int length) {
  constexpr int kUserData = 3;
  if (row < 0 || row >= static_cast<int>(std::size(kAsdus))) {
    state_ = kIdle;
    return;
  }
  const Asdu& asdu = kAsdus[row];
  std::vector<BYTE> content{asdu.type, asdu.qualifier, asdu.cause, Low(common_address_),
                            High(common_address_)};
  switch (asdu.content) {
    case kData:
      content.insert(content.end(), data, data + length);
      break;
    case kGivenPeriod:
      content.push_back(Low(data[0] - 123));
      break;
    case kAccessKey:
      content.push_back(0);
      for (int shift = 0; shift < 32; shift += 8) {
        content.push_back(static_cast<BYTE>(access_key_ >> shift));
      }
      break;
    case kZero:
      content.push_back(0);
      break;
  }
  BuildFrame(kUserData, static_cast<int>(content.size()), content.data());
}

void QDIEC8705102Transaction::Receive(const BYTE* bytes, int n) {
  Append(bytes, n);
  if (received_ < kFixedLength) return;
  if (frame_[0] != kFixedStart && frame_[0] != kVariableStart) {
    state_ = kException;
    return;
  }
  expected_length_ = frame_[0] == kFixedStart ? kFixedLength : frame_[1] + 6;
  if (received_ >= expected_length_) state_ = Judge();
}

int QDIEC8705102Transaction::Judge() const {
  constexpr int kNotAccepted = 1;
  const int checksum_at = expected_length_ - 2;
  if (Checksum(frame_.data(), checksum_at) != frame_[checksum_at]) return kBadChecksum;
  if (frame_[0] == kFixedStart) {
    return (frame_[1] & 0x0F) == kNotAccepted ? kException : kComplete;
  }
  if (checksum_at <= kCauseAt) return kException;  // too short for any data
  const int cause = frame_[kCauseAt];
  return cause <= 10 || cause == 13 || cause == 14 || cause == 18 ? kComplete : kException;
}

int QDIEC8705102Transaction::ReplyCause() const {
  return received_ > kCauseAt + 1 ? frame_[kCauseAt] : 0xFF;
}

int QDIEC8705102Transaction::CopyReply(BYTE* destination) const {
  std::copy_n(frame_.begin(), received_, destination);
  return received_;
}
