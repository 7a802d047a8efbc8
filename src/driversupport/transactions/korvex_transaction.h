#pragma once

#include <string_view>

#include "driversupport/transactions/buffer_transaction.h"

// The ASCII field bus of the older analysers and I/O modules: "$", the station in two digits, a
// command, its data, a checksum in two digits and a line feed.
class QDKorvexTransaction : public QDBufferTransaction<1024> {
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

  // For a command that changes the station: the instrument may answer with either.
  void AcceptAnyStation() { any_station_ = true; }

  int ReceivedCount() const { return received_; }

  // Writes checksum, line feed and a final zero behind the n bytes of the text.
  static void AppendChecksum(char* text, int n);
  // Whether the checksum in front of the reply's line feed is right.
  static bool CheckReply(const BYTE* reply, int n);

  void Receive(const BYTE* bytes, int n) override;
  int PendingBytes() const override;
  int SendDelay() const override { return 40; }
  int ReplyTimeout() const override { return 4000; }
  int Protocol() const override { return kKorvex; }
  int Station() const override;
  // Replies differ in their lengths, where these are known.
  std::string ReplyHead() const override;

 private:
  void Build(int station, std::string_view command, std::string_view data, int expected_length,
             bool acknowledge);
  int Judge() const;

  int station_ = 0;
  bool any_station_ = false;
  bool acknowledge_ = false;
};
