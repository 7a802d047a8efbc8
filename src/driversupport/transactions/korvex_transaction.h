#pragma once

#include <array>
#include <string_view>

#include "driversupport/transactions/device_transaction.h"

// The ASCII field bus of the older analysers and I/O modules: "$", the station in two digits, a
// command, its data, a checksum in two digits and a line feed.
class QDKorvexTransaction : public QDDeviceTransaction {
 public:
  // As expected length: the reply ends at its line feed, however long it is.
  static constexpr int kAnyLength = -1;

  // Each of these begins a new exchange. With `acknowledge` only "ACK" counts as a good reply.
  // A text that exceeds the buffer leaves the transaction idle.
  void Command(int station, const char* command, int expected_length, bool acknowledge);
  void Command(int station, const char* command, bool acknowledge);
  void CommandData(int station, const char* command, const char* data, int expected_length,
                   bool acknowledge);
  void CommandData(int station, const char* command, const char* data, bool acknowledge);
  // Values of one character each with `single`, else of eight.
  void ReadCommand(int station, const char* command, int address, int count, bool single);

  int ReceivedCount() const { return received_; }

  // Writes checksum, line feed and a final zero behind the n bytes of the text.
  static void AppendChecksum(char* text, int n);
  // Whether the checksum in front of the reply's line feed is right.
  static bool CheckReply(const BYTE* reply, int n);

  int State() const override { return state_; }
  int RequestLength() const override { return request_length_; }
  BYTE* Request() override { return frame_.data(); }
  void Receive(const BYTE* bytes, int n) override;
  int PendingBytes() const override;
  int SendDelay() const override { return 40; }
  int ReplyTimeout() const override { return 4000; }
  void SetState(int state) override { state_ = state; }
  int Protocol() const override { return kKorvex; }

 private:
  void Build(int station, std::string_view command, std::string_view data, int expected_length,
             bool acknowledge);
  int Judge() const;

  std::array<BYTE, 1024> frame_{};
  int state_ = kIdle;
  int request_length_ = 0;
  int expected_length_ = kAnyLength;
  int received_ = 0;
  bool acknowledge_ = false;
};
