#pragma once

#include <atomic>
#include <string>
#include <string_view>

#include "driversupport/transactions/zmodem_transaction.h"

class QDDriverConnection;

// Whole files to and from a quality analyser, by ZModem over the connection of its commands. On the
// polling thread, which a transfer keeps until it has ended; an object serves one transfer.

enum class TransferResult {
  kDone = 0,
  kFailed = 1,
  kRefused = 2,    // the analyser has cancelled
  kEmpty = 5,      // it announced a file without bytes
  kCancelled = 6,  // by us
};

// What the polling thread shares with the one that stops the analyser.
struct TransferState {
  std::atomic<bool> cancelled{false};
  std::atomic<bool> running{false};  // from the command that asks for it on
};

// Bytes as a file among the temporary ones, for as long as this lives.
class TemporaryImage {
 public:
  explicit TemporaryImage(std::string_view bytes);
  TemporaryImage(const TemporaryImage&) = delete;
  TemporaryImage& operator=(const TemporaryImage&) = delete;
  ~TemporaryImage();

  bool IsWritten() const { return written_; }
  const wchar_t* Path() const { return path_.c_str(); }

 private:
  std::wstring path_;
  bool written_ = false;
};

class QDJandorFileReceiver {
 public:
  // `cancel` is looked at before each step; any thread may set it.
  QDJandorFileReceiver(QDDriverConnection& connection, const std::atomic<bool>& cancel)
      : connection_(connection), cancel_(cancel) {}

  // With kDone, `file` has just as many bytes as the analyser announced; else it is empty.
  TransferResult Receive(std::string& file);

 private:
  TransferResult AwaitFileHeader();
  TransferResult ReceiveData(std::string& file);
  void AskForData(int last_reply, size_t received);
  void DeclineEmptyFile();
  void Finish();
  void SayGoodbye();
  void Abort();

  QDDriverConnection& connection_;
  const std::atomic<bool>& cancel_;
  QDZModemTransaction frames_;
};

class QDJandorFileSender {
 public:
  explicit QDJandorFileSender(QDDriverConnection& connection) : connection_(connection) {}

  TransferResult Send(const wchar_t* path, const char* remote_name);

 private:
  TransferResult SendData(int file);

  QDDriverConnection& connection_;
  QDZModemTransaction frames_;
};
