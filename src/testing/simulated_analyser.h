#pragma once

#include "testing/simulated_line.h"
#include "testing/simulated_zmodem.h"

// One of the files that a quality analyser keeps. Times are seconds since 1970 in UTC.
class AnalyserFile {
 public:
  // A type and a storage code, and the number as it is stored.
  using Variable = std::pair<uint16_t, double>;

  // One of events, each a small number.
  AnalyserFile();
  // One of measurements. Each record has its date, and these columns.
  AnalyserFile(const std::vector<Variable>& header, std::vector<uint16_t> columns);

  // Records are added in order of time. A waveform takes as many numbers as the header's 426 says;
  // what is missing is 0. `block` follows the record, whose column 896 has to tell its length.
  void Add(int64_t time, const std::vector<double>& numbers, const std::string& block = "");
  // Such blocks: 16-bit words; and channels from 1 on, of which so many half cycles were recorded.
  static std::string VoltageBlock(const std::vector<int>& words);
  static std::string SampleBlock(double before_event, double recorded,
                                 const std::vector<std::vector<int>>& channels);

  bool IsEmpty() const { return records_.empty(); }
  int64_t First() const { return records_.front().first; }
  int64_t Last() const { return records_.back().first; }
  // The file with the records of that time, both ends included.
  std::string Image(int64_t from = 0, int64_t to = INT64_MAX) const;

 private:
  std::string header_;
  std::vector<uint16_t> columns_;
  int samples_ = 0;
  std::vector<std::pair<int64_t, std::string>> records_;
};

// A power-quality analyser: commands in Korvex frames behind a password, files by ZModem. It goes
// on a line that is kUnframed, alone.
class SimulatedAnalyser : public SimulatedUnit {
 public:
  enum Model { kJandoral, kJandorin, kKestrom };

  struct State {
    int station = 1;
    std::string access_code = "0000", read_password = "8573", write_password = "8573";
    // Five bytes in hexadecimal: 50 harmonics, both unbalances, phase angles and waveforms. A
    // Jandoral has its energies among its measurements, and no current unbalance.
    std::string options;
    std::string rate = "9600";
    std::string captures = "00/00/92/00:00:00 0000 00/00/92/00:00:00 0000";
    int64_t clock_ahead = 0;  // seconds

    // The answer with the values of the moment, from its "$" on: 230.1, 230.2 and 230.3 V, 10, 20
    // and 30 A, 2, 4 and 6 kW, 50 Hz, 1234.567 kWh.
    std::string values;
    void SetValue(size_t at, int digits, int64_t number);

    // Its set-up file: serial number "PQ12345678", version "V2.10", transformers of 1 V to 1 V and
    // 100 A to 5 A, 230 V, 50 Hz, star, thresholds 110, 90 and 10 %, a record each ten minutes.
    // Its list of variables is too short to need programming. A file that it is sent replaces this
    // with the command that applies it.
    std::string setup;
    // Of so many bytes in the header; the check bytes follow.
    void SetSetup(size_t at, int bytes, int64_t number);
    int64_t SetupField(size_t at, int bytes) const;

    // By the letters of their names: "STD", "EVQ", "H24", "EVE", "ZAB".
    std::map<std::string, AnalyserFile> files;
    // Whether a time without records gives a file of no bytes, rather than a header.
    bool empty_files = false;

    // Sees each command before it is served; true leaves it without an answer.
    std::function<bool(const std::string& command)> ignores;
    // See each file before it is sent, and each answer of a transfer.
    std::function<void(std::string& file)> spoil_file;
    std::function<void(std::string& frames)> spoil_frames;

    // What it was told, without the passwords.
    std::vector<std::string> commands;
    // How many of them begin so.
    int Count(std::string_view beginning) const;

    // The transfer that it was last asked for, and the set-up that waits to be applied.
    std::optional<SimulatedZModem> transfer;
    std::string sent_setup;
    int given_up = 0;  // transfers that the other end has cancelled
  };

  explicit SimulatedAnalyser(Model model = kJandoral, int station = 1);

  // Reads or changes the state while nobody else does.
  template <typename Use>
  auto With(Use use) {
    const std::lock_guard lock(state_mutex_);
    return use(state_);
  }
  // Has it record voltages, currents and the active energy from so many days ago on, and go on with
  // that; the values of the moment follow the same load. This takes the place of State::ignores.
  void KeepRecording(int days);
  // A set-up as above, with room for so many variables and none of them in its list.
  static std::string UnprogrammedSetup(Model model, int capacity);

  Bytes Answer(const Bytes& bytes) override;

 private:
  std::string AnswerLine(const std::string& line);
  std::string Tell(const std::string& command);
  std::string Obey(const std::string& command);
  std::string TellSpan(const std::string& letters) const;
  std::string Offer(const std::string& name, std::string file);

  std::mutex state_mutex_;  // guards all below
  State state_;
  std::string received_;
};
