#include "driversupport/devices/quality/file_transfer.h"

#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/common/modbus_station.h"
#include "platform/system/storage/files.h"

namespace {

using Frames = QDZModemTransaction;

constexpr int kTries = 3;
constexpr int kNoReply = -1;

// Sends what was built last; gives the kind of its reply.
int Exchange(QDDriverConnection& connection, Frames& frames) {
  if (frames.State() == Frames::kBusy) connection.DoTransaction(frames, true);
  return frames.State() == Frames::kComplete ? frames.ReceiveStatus() : kNoReply;
}

}  // namespace

TemporaryImage::TemporaryImage(std::string_view bytes)
    : path_(GetTempFileNameW(GetTempPathW().c_str(), L"Jandor")) {
  if (path_.empty()) return;
  const ScopedFile file(_wopen(Path(), O_WRONLY));
  written_ = file.IsOpen() && _write(file, bytes.data(), bytes.size()) == std::ssize(bytes);
}

TemporaryImage::~TemporaryImage() {
  if (!path_.empty()) _wremove(Path());
}

TransferResult QDJandorFileReceiver::Receive(std::string& file) {
  file.clear();
  TransferResult result = AwaitFileHeader();
  if (result == TransferResult::kEmpty) DeclineEmptyFile();
  if (result == TransferResult::kDone) result = ReceiveData(file);
  if (result == TransferResult::kFailed && cancel_) {
    Abort();
    result = TransferResult::kCancelled;
  }
  if (result != TransferResult::kDone) file.clear();
  return result;
}

TransferResult QDJandorFileReceiver::AwaitFileHeader() {
  constexpr int kMostGreetings = 5;
  for (int failures = 0, greetings = 0;
       failures < kTries && greetings < kMostGreetings && !cancel_;) {
    // We take 1024 bytes at a time, with checks of 32 bits.
    frames_.BuildHexHeader(Frames::kZRINIT, 0x00, 0x04, 0x00, 0x22);
    switch (Exchange(connection_, frames_)) {
      case Frames::kAccepted:
        return frames_.FileSize() < 1 ? TransferResult::kEmpty : TransferResult::kDone;
      case Frames::kCancelled:
        return TransferResult::kRefused;
      case Frames::kRequestToReceive:
        ++greetings;
        break;
      default:
        ++failures;
    }
  }
  return TransferResult::kFailed;
}

TransferResult QDJandorFileReceiver::ReceiveData(std::string& file) {
  const auto total = static_cast<size_t>(frames_.FileSize());
  int tries = kTries, idle = 0;
  for (int reply = kNoReply; reply != Frames::kEndOfFile;) {
    if (cancel_ || file.size() > total) return TransferResult::kFailed;
    AskForData(reply, file.size());
    reply = Exchange(connection_, frames_);
    if (reply == Frames::kCancelled) return TransferResult::kRefused;

    const bool sound = reply != kNoReply && reply != Frames::kBadFrame;
    if (sound && (!frames_.Data().empty() || reply == Frames::kEndOfFile)) {
      file.append(frames_.Data().begin(), frames_.Data().end());
      tries = kTries;
    } else if (sound && file.size() == total) {
      // Some analysers never tell that the file has ended.
      if (++idle <= kTries) continue;
      SayGoodbye();
      return TransferResult::kDone;
    } else if (--tries == 0) {
      if (reply != Frames::kBadFrame || file.size() != total) return TransferResult::kFailed;
      break;
    }
  }
  Finish();
  return file.size() == total ? TransferResult::kDone : TransferResult::kFailed;
}

void QDJandorFileReceiver::AskForData(int last_reply, size_t received) {
  frames_.SetOffset(static_cast<int>(received));
  if (last_reply == Frames::kDataGoesOn) return frames_.Restart(true);
  if (last_reply == Frames::kDataIfAnswered) return frames_.BuildReceiveInit();
  const bool lost = last_reply == kNoReply || last_reply == Frames::kBadFrame;
  const auto byte = [received](int n) { return static_cast<BYTE>(received >> 8 * n); };
  frames_.BuildHexHeader(lost ? Frames::kZRPOS : Frames::kZACK, byte(0), byte(1), byte(2), byte(3));
}

void QDJandorFileReceiver::DeclineEmptyFile() {
  int reply = kNoReply;
  Attempt(kTries, [&] {
    frames_.BuildHexHeader(Frames::kZFIN, 0, 0, 0, 0);
    reply = Exchange(connection_, frames_);
    return reply == Frames::kFinished || reply == Frames::kCancelled;
  });
  if (reply == Frames::kFinished) SayGoodbye();
}

// The file is here, however the conversation ends.
void QDJandorFileReceiver::Finish() {
  const auto ready_again = [this] {
    frames_.BuildHexHeader(Frames::kZRINIT, 0x00, 0x00, 0x00, 0x23);
    const int reply = Exchange(connection_, frames_);
    return reply == Frames::kAccepted || reply == Frames::kFinished;
  };
  if (Attempt(kTries, ready_again)) SayGoodbye();
}

void QDJandorFileReceiver::SayGoodbye() {
  frames_.BuildHexHeaderData(Frames::kZFIN, 0, 0, 0, 0);
  Exchange(connection_, frames_);
}

void QDJandorFileReceiver::Abort() {
  for (int i = 0; i < kTries; ++i) {
    frames_.BuildAbort();
    connection_.DoTransaction(frames_, false);
  }
}

TransferResult QDJandorFileSender::Send(const wchar_t* path, const char* remote_name) {
  const auto answered = [this](int wanted, auto build) {
    return Attempt(kTries, [&] {
      build();
      return Exchange(connection_, frames_) == wanted;
    });
  };
  const ScopedFile file(_wopen(path, O_RDONLY));
  if (!file.IsOpen()) return TransferResult::kFailed;
  const auto size = static_cast<int>(_filelength(file));
  if (!answered(Frames::kAccepted, [&] { frames_.BuildSendRequest(); }) ||
      !answered(Frames::kAccepted, [&] { frames_.BuildFileHeader(remote_name, size); })) {
    return TransferResult::kFailed;
  }
  if (const TransferResult result = SendData(file); result != TransferResult::kDone) return result;
  if (!answered(Frames::kFinished, [&] { frames_.BuildHexHeader(Frames::kZFIN, 0, 0, 0, 0); })) {
    return TransferResult::kFailed;
  }
  frames_.BuildOverAndOut();
  connection_.DoTransaction(frames_, false);
  return TransferResult::kDone;
}

// Only a place that was never reached before renews the tries: the transfer must come to an end.
TransferResult QDJandorFileSender::SendData(int file) {
  for (int tries = kTries, furthest = 0; tries > 0;) {
    const int from = frames_.Offset();
    if (!frames_.BuildDataFrame(file)) break;
    const int reply = Exchange(connection_, frames_);
    if (reply == Frames::kReadyAgain) return TransferResult::kDone;
    if (reply == Frames::kCancelled) return TransferResult::kRefused;
    if (reply == kNoReply) frames_.SetOffset(from);

    if (frames_.Offset() <= from || frames_.Offset() > _filelength(file)) {
      --tries;
    } else if (frames_.Offset() > furthest) {
      furthest = frames_.Offset();
      tries = kTries;
    }
  }
  return TransferResult::kFailed;
}
