#include "driversupport/devices/quality/quality_testing.h"

namespace {

using Frames = QDZModemTransaction;

std::string HexHeader(int type, int position = 0) {
  Frames frames;
  frames.BuildHexHeader(type, static_cast<BYTE>(position), static_cast<BYTE>(position >> 8), 0, 0);
  return {frames.Request(), frames.Request() + frames.RequestLength()};
}

class FileTransfers : public QualityTest {
 protected:
  using Spoil = std::function<void(int answer, std::string& frames)>;

  FileTransfers() {
    for (int i = 0; i < 3000; ++i) file_ += static_cast<char>(i * 7);
  }

  // Answers count from 0.
  void Begin(SimulatedZModem transfer, const Spoil& spoil) {
    answers_ = 0;
    bench_.state.transfer = std::move(transfer);
    bench_.state.spoil_frames = [this, spoil](std::string& frames) { spoil(answers_++, frames); };
  }

  AnalyserBench bench_{kJandoral};
  std::string file_;
  std::atomic<bool> cancel_ = false;
  int answers_ = 0;
};

TEST_F(FileTransfers, BringTheWholeFileOrNothing) {
  using enum TransferResult;
  const auto from = [](int first, int last, const std::string& instead) -> Spoil {
    return [=](int answer, std::string& frames) {
      if (answer >= first && answer <= last) frames = instead;
    };
  };
  const auto announce = [&](int size) {
    Frames frames;
    frames.BuildFileHeader("STD-PROG.STD", size);
    return from(0, 0, {frames.Request(), frames.Request() + frames.RequestLength()});
  };
  // Its answers are the file's header, three pieces of data, and two that end the conversation.
  struct {
    const char* name;
    Spoil spoil;
    TransferResult result;
  } cases[] = {
      {"four greetings", from(0, 3, HexHeader(Frames::kZRQINIT)), kDone},
      {"five greetings", from(0, 4, HexHeader(Frames::kZRQINIT)), kFailed},
      {"two answers lost", from(2, 3, ""), kDone},
      {"three answers lost", from(2, 4, ""), kFailed},
      {"a bit flipped", [](int n, std::string& frames) { frames[n == 2 ? 500 : 0] ^= n == 2; },
       kDone},
      {"no farewell", from(4, 99, ""), kDone},
      {"cancelled", from(2, 2, std::string(8, '\x18')), kRefused},
      {"answers without data for ever", from(2, INT_MAX, HexHeader(Frames::kZRINIT)), kFailed},
      {"shorter than announced", announce(3001), kFailed},
      {"longer than announced", announce(1500), kFailed},
      {"empty", announce(0), kEmpty},
  };
  for (const auto& c : cases) {
    Begin({"STD-PROG.STD", file_}, c.spoil);
    std::string received = "old";
    EXPECT_EQ(QDJandorFileReceiver(bench_, cancel_).Receive(received), c.result) << c.name;
    EXPECT_TRUE(received == (c.result == kDone ? file_ : "")) << c.name;
  }
}

TEST_F(FileTransfers, HoldTheirLineForSecondsOnlyWhenAnAnswerIsLost) {
  for (const int lost : {2, 5}) {
    Begin({"STD-PROG.STD", file_}, [lost](int answer, std::string& frames) {
      if (answer == lost) frames = "";
    });
    bench_.waited = 0;
    std::string received;
    EXPECT_EQ(QDJandorFileReceiver(bench_, cancel_).Receive(received), TransferResult::kDone);
    EXPECT_TRUE(bench_.waited > 0 && bench_.waited <= 20'000) << lost << ": " << bench_.waited;
  }
}

TEST_F(FileTransfers, TakeAFileWhoseEndIsNeverTold) {
  file_.resize(2048);
  for (const std::string& instead : {HexHeader(Frames::kZRINIT), HexHeader(Frames::kZFILE)}) {
    Begin({"STD-PROG.STD", file_ + "more"}, [&](int answer, std::string& frames) {
      if (answer == 0)
        SimulatedZModem("STD-PROG.STD", file_).Take(frames = HexHeader(1))->swap(frames);
      if (answer > 2) frames = instead;
    });
    std::string received;
    EXPECT_EQ(QDJandorFileReceiver(bench_, cancel_).Receive(received), TransferResult::kDone);
    EXPECT_TRUE(received == file_);
  }
}

TEST_F(FileTransfers, AreAbortedWhenCancelled) {
  Begin({"STD-PROG.STD", file_}, [&](int answer, std::string&) { cancel_ = answer == 1; });
  std::string received;
  EXPECT_EQ(QDJandorFileReceiver(bench_, cancel_).Receive(received), TransferResult::kCancelled);
  EXPECT_EQ(answers_, 2);
  EXPECT_EQ(bench_.unanswered, 3);
}

TEST_F(FileTransfers, SendAgainWhatWasLostButNotForEver) {
  const TemporaryImage image(file_);
  // Two answers come before the first data.
  const std::pair<Spoil, TransferResult> cases[] = {
      {[](int n, std::string& frames) { frames = n == 3 ? "" : frames; }, TransferResult::kDone},
      {[](int n, std::string& frames) { frames = n > 2 ? HexHeader(Frames::kZRPOS) : frames; },
       TransferResult::kFailed},
      {[](int n, std::string& frames) { frames = n > 2 ? HexHeader(Frames::kZACK) : frames; },
       TransferResult::kFailed},
      {[](int n, std::string& frames) { frames = n > 2 ? std::string(8, '\x18') : frames; },
       TransferResult::kRefused},
  };
  for (const auto& [spoil, result] : cases) {
    Begin({}, spoil);
    EXPECT_EQ(QDJandorFileSender(bench_).Send(image.Path(), "STD-PROG.SET"), result);
    EXPECT_TRUE(result != TransferResult::kDone || bench_.state.sent_setup == file_);
    EXPECT_LT(answers_, 20);
  }
}

}  // namespace
