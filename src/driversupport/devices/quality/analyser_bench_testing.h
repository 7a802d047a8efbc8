#pragma once

#include <poll.h>
#include <sys/socket.h>

#include <fstream>

#include "testing/direct_line.h"
#include "testing/processes.h"
#include "testing/simulated_analyser.h"
#include "testing/temporary_folder.h"

// A quality analyser at the other end of a line that takes no time: on a real one each transfer
// waits for a second, and catching up with a month takes hundreds. For tests and measurements.
class AnalyserBench : public DirectLine {
 public:
  explicit AnalyserBench(SimulatedAnalyser::Model model) : analyser(model) {}

  void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) override {
    const Bytes reply = analyser.Answer(
        Bytes(transaction.Request(), transaction.Request() + transaction.RequestLength()));
    if (!wait_reply) return void(++unanswered);
    transaction.Receive(reply.data(), static_cast<int>(reply.size()));
    if (transaction.State() == QDDeviceTransaction::kBusy) {
      waited += transaction.ReplyTimeout();
      transaction.SetState(QDDeviceTransaction::kTimeout);
    }
  }

  SimulatedAnalyser analyser;
  // For as long as no other thread polls.
  SimulatedAnalyser::State& state = *analyser.With([](auto& all) { return &all; });
  int unanswered = 0;  // requests that awaited no reply
  int waited = 0;      // milliseconds, for replies that did not come
};

// An analyser whose files go over the line through the programs sz and rz.
class LrzszBench : public AnalyserBench {
 public:
  using AnalyserBench::AnalyserBench;
  ~LrzszBench() override { EndProgram(); }

  void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) override {
    if (transaction.Protocol() == QDDeviceTransaction::kZModem)
      return Carry(transaction, wait_reply);
    EndProgram();
    AnalyserBench::DoTransaction(transaction, wait_reply);
    if (state.transfer) StartProgram(*state.transfer);
  }

  int programs = 0;  // that were started

 private:
  void StartProgram(const SimulatedZModem& transfer) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
    takes_ = !transfer.Sends();
    if (!takes_) std::ofstream(Path(transfer.Name()), std::ios::binary) << transfer.File();
    process_ = StartProcess({takes_ ? "rz" : "sz", "-q", takes_ ? "-y" : transfer.Name()},
                            {.folder = folder_.Path(),
                             .errors = "/dev/null",
                             .descriptors = {{ends[1], 0}, {ends[1], 1}}});
    close(ends[1]);
    line_ = ends[0];
    ++programs;
    // On a real line its greeting has come and is dropped before the driver speaks.
    constexpr BYTE kXon = 0x11;
    for (BYTE byte = 0; Read(&byte, 1) == 1 && byte != kXon;) continue;
  }

  void EndProgram() {
    if (line_ < 0) return;
    close(std::exchange(line_, -1));
    EndProcess(process_);
    if (!takes_) return;
    std::ifstream file(Path("STD-PROG.SET"), std::ios::binary);
    state.sent_setup.assign(std::istreambuf_iterator<char>(file), {});
  }

  void Carry(QDDeviceTransaction& transaction, bool wait_reply) {
    send(line_, transaction.Request(), transaction.RequestLength(), MSG_NOSIGNAL);
    while (wait_reply && transaction.State() == QDDeviceTransaction::kBusy) {
      BYTE bytes[2048];
      const int n = Read(bytes, sizeof bytes);
      n > 0 ? transaction.Receive(bytes, n) : transaction.SetState(QDDeviceTransaction::kTimeout);
    }
  }

  int Read(BYTE* bytes, size_t most) const {
    pollfd watched = {line_, POLLIN, 0};
    return poll(&watched, 1, 60'000) == 1 ? static_cast<int>(read(line_, bytes, most)) : -1;
  }
  std::string Path(const std::string& name) const { return folder_.Path() + "/" + name; }

  const TemporaryFolder folder_;
  pid_t process_ = -1;
  int line_ = -1;
  bool takes_ = false;
};
