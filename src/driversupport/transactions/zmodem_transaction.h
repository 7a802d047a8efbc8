#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "driversupport/transactions/device_transaction.h"

// How a file transfer stands, shared by the thread that runs it and the window that shows it.
class QDZModemStatus {
 public:
  static constexpr BYTE kRead = 255;

  // Stores the status and answers it; kRead only reads.
  BYTE State(BYTE status = kRead) {
    if (status != kRead) state_ = status;
    return state_;
  }
  std::atomic<DWORD> total{0};
  std::atomic<DWORD> done{0};

 private:
  std::atomic<BYTE> state_{3};
};

// The frames of a ZModem file transfer, one request and its reply at a time. Whoever transfers a
// file runs the sequence, repeats what failed, and asks ReceiveStatus() after each complete reply.
class QDZModemTransaction : public QDDeviceTransaction {
 public:
  enum FrameType {
    kZRQINIT = 0,
    kZRINIT = 1,
    kZACK = 3,
    kZFILE = 4,
    kZFIN = 8,
    kZRPOS = 9,
    kZDATA = 10,
    kZEOF = 11,
    kZCAN = 16,
  };
  // What a complete reply was.
  enum Reply {
    kRequestToReceive = 0,
    kReadyAgain = 1,  // the receiver has taken the whole file
    kAccepted = 3,    // a position, a file's name and size, or data after which the sender waits
    kBadFrame = 6,
    kFinished = 8,
    kEndOfFile = 11,
    kCancelled = 16,
    kDataGoesOn = 105,      // without waiting
    kDataIfAnswered = 106,  // after the answer of BuildReceiveInit
  };

  // Each of these begins a new exchange.

  // Sends nothing. With `data_goes_on` the reply goes on with data, else with the sender's "rz".
  void Restart(bool data_goes_on);
  void BuildHexHeader(int type, BYTE b0, BYTE b1, BYTE b2, BYTE b3);
  // A header to be answered by "OO": the end of the conversation.
  void BuildHexHeaderData(int type, BYTE b0, BYTE b1, BYTE b2, BYTE b3);
  // Answers data that waits for it; more data follow.
  void BuildReceiveInit();
  // Asks the device to receive a file.
  void BuildSendRequest();
  void BuildFileHeader(const char* name, int size);
  // What the device wants next of the open file, and its end when it is reached. False when the
  // file cannot be read; the transaction is then idle.
  bool BuildDataFrame(int file);
  // These two get no reply.
  void BuildOverAndOut();
  void BuildAbort();

  int ReceiveStatus() const { return reply_; }
  // The data of the last reply, until the next exchange.
  const std::vector<BYTE>& Data() const { return data_; }
  double FileSize() const { return file_info_[0]; }
  // Where in the file the transfer stands.
  int Offset() const { return offset_; }
  void SetOffset(int offset) { offset_ = offset; }

  int State() const override { return state_; }
  int RequestLength() const override { return static_cast<int>(request_.size()); }
  BYTE* Request() override { return request_.data(); }
  void Receive(const BYTE* bytes, int n) override;
  int PendingBytes() const override { return pending_; }
  int SendDelay() const override { return 40; }
  // An analyser may need minutes to find a file, but not to go on with it.
  int ReplyTimeout() const override { return is_offered_ ? 10'000 : 180'000; }
  // Called with an error or a time-out, it also leaves the request of BuildAbort ready to be sent.
  void SetState(int state) override;
  int Protocol() const override { return kZModem; }

 private:
  // What the next byte of the reply belongs to.
  enum Step { kEcho, kHeaderStart, kHexHeader, kBinaryHeader, kSubpacket, kSubpacketCrc, kOver };

  void Begin(Step step);
  void BeginPart(Step step);
  void Take(BYTE byte);
  void FindHeader();
  void TakeHexHeader();
  void TakeBinaryHeader();
  void TakeSubpacket();
  void Complete(Reply reply);
  size_t CrcSize() const { return crc32_ ? 4 : 2; }
  // Whether `part_` ends in the right checksum of the subpacket's data and all before it.
  bool CrcIsGood() const;
  bool ReadFileInfo();

  void AddHexHeader(int type, const std::array<BYTE, 4>& content);
  void AddBinaryHeader(int type, int position);
  void AddSubpacket(const std::vector<BYTE>& data, BYTE end);
  void AddEscaped(BYTE byte);

  std::vector<BYTE> request_;
  int state_ = kIdle;
  int pending_ = 0;
  Reply reply_ = kBadFrame;

  Step step_ = kHeaderStart;
  std::array<BYTE, 3> last_{};  // bytes received, the latest last
  int cancels_ = 0;             // in a row
  std::vector<BYTE> part_;      // a header, or a subpacket's end with its checksum
  std::vector<BYTE> data_;
  std::vector<BYTE> surplus_;  // what came behind a complete reply
  bool escaped_ = false;       // the next byte is
  bool crc32_ = false;         // as the last binary header said
  bool is_file_info_ = false;  // the subpacket belongs to a ZFILE header
  bool in_place_ = true;       // the subpacket's data begin at the offset

  int offset_ = 0;
  int receiver_size_ = 1024;
  bool end_sent_ = false;
  std::array<double, 7> file_info_{};
  bool is_offered_ = false;  // its name and size have come
};
