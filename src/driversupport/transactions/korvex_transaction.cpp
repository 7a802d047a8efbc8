#include "driversupport/transactions/korvex_transaction.h"

#include <cstdio>
#include <cstring>
#include <numeric>
#include <string>

#include "tools/hex.h"

namespace {

constexpr int kTail = 3;  // two checksum digits and the line feed

BYTE Sum(const BYTE* bytes, int n) { return std::accumulate(bytes, bytes + n, BYTE{0}); }

}  // namespace

void QDKorvexTransaction::AppendChecksum(char* text, int n) {
  BtoH(Sum(reinterpret_cast<const BYTE*>(text), n), text + n);
  text[n + 2] = '\n';
  text[n + 3] = 0;
}

bool QDKorvexTransaction::CheckReply(const BYTE* reply, int n) {
  return n >= kTail && Sum(reply, n - kTail) == HtoB(reply + n - kTail);
}

void QDKorvexTransaction::Command(int station, const char* command, int expected_length,
                                  bool acknowledge) {
  Build(station, command, {}, expected_length, acknowledge);
}

void QDKorvexTransaction::Command(int station, const char* command, bool acknowledge) {
  Build(station, command, {}, kAnyLength, acknowledge);
}

void QDKorvexTransaction::CommandData(int station, const char* command, const char* data,
                                      int expected_length, bool acknowledge) {
  Build(station, command, data, expected_length, acknowledge);
}

void QDKorvexTransaction::CommandData(int station, const char* command, const char* data,
                                      bool acknowledge) {
  Build(station, command, data, kAnyLength, acknowledge);
}

void QDKorvexTransaction::ReadCommand(int station, const char* command, int address, int count,
                                      bool single) {
  char data[32];
  snprintf(data, sizeof data, "%04d%02d", address, count);
  Build(station, command, data, (single ? 1 : 8) * count + 10, false);
}

void QDKorvexTransaction::Build(int station, std::string_view command, std::string_view data,
                                int expected_length, bool acknowledge) {
  char head[16];
  snprintf(head, sizeof head, "$%02d", station);
  const std::string text = std::string(head).append(command).append(data);
  const int n = static_cast<int>(text.size());
  Clear();
  if (text.size() + kTail + 1 > frame_.size()) return;

  char* request = reinterpret_cast<char*>(frame_.data());
  memcpy(request, text.data(), text.size());
  AppendChecksum(request, n);
  request_length_ = n + kTail;
  expected_length_ = expected_length;
  station_ = station;
  any_station_ = station > 99;
  acknowledge_ = acknowledge;
  state_ = kBusy;
}

int QDKorvexTransaction::PendingBytes() const {
  // Byte by byte when only the line feed tells the end.
  return expected_length_ <= 0 ? 1 : std::max(0, expected_length_ - received_);
}

int QDKorvexTransaction::Station() const {
  // No reply has one byte only: such a request just gives the instrument time to start again.
  return expected_length_ == 1 ? kRepliesDiffer : station_;
}

std::string QDKorvexTransaction::ReplyHead() const {
  if (expected_length_ <= 0) return "$";
  return {'$', static_cast<char>(expected_length_ >> 8), static_cast<char>(expected_length_)};
}

void QDKorvexTransaction::Receive(const BYTE* bytes, int n) {
  for (const BYTE* end = bytes + n; bytes != end && received_ < static_cast<int>(frame_.size());) {
    frame_[received_++] = *bytes;
    if (*bytes++ == '\n') {
      state_ = Judge();
      return;
    }
  }
  if (received_ == static_cast<int>(frame_.size())) state_ = kError;
}

int QDKorvexTransaction::Judge() const {
  constexpr int kAnswerAt = 3;  // behind "$" and the station
  const BYTE head[] = {'$', static_cast<BYTE>('0' + station_ / 10 % 10),
                       static_cast<BYTE>('0' + station_ % 10)};
  // A late answer of a neighbour may have the right length.
  const int checked = any_station_ ? 1 : kAnswerAt;
  if (received_ < kAnswerAt || !std::equal(head, head + checked, frame_.begin())) return kError;
  if (expected_length_ > 0 && received_ != expected_length_) return kError;
  if (!CheckReply(frame_.data(), received_)) return kBadChecksum;
  if (acknowledge_ &&
      (received_ < kAnswerAt + 3 + kTail || memcmp(frame_.data() + kAnswerAt, "ACK", 3) != 0)) {
    return kException;
  }
  return kComplete;
}
