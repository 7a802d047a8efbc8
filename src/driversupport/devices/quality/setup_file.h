#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "driversupport/devices/quality/analyser_options.h"

class AnalyserStation;

// A field of the set-up file, with its accessors. In a public part.
#define SETUP_FIELD(Name, Width, block, position)                \
  int Name() const { return ReadSetup##Width(block, position); } \
  void Set##Name(int value) { WriteSetup##Width(block, position, value); }

// The whole programming of a quality analyser, as its file "STD-PROG.SET" has it: a row of blocks
// with big-endian fields, and check bytes. What we don't understand goes back as it came. Copies
// share nothing.
class QDJandorSetupFile {
 public:
  enum Model { kJandor, kKestrom };
  // The file may end after the list, or after one of the next three.
  enum Block {
    kHeader = 0,
    kList = 1,  // of the variables that it records
    kZab = 3,
    kDigitalInputs = 4,
    kWindFarm = 6,  // a Kestrom's
  };
  enum Statuses {
    kClosed = 1,
    kValid = 2,
    kNoTransfer = 20,
    kDamaged = 36,
    kOldFormat = 68,
    kBadFile = 260,  // cut short, or lost on its way
  };

  explicit QDJandorSetupFile(Model model = kJandor) : model_(model) {}

  // Of the last reading or writing.
  int Status() const { return status_; }
  bool IsValid() const { return status_ == kValid; }
  int SetupType() const { return -1; }

  // Takes a whole file. False, and no block is left, unless all of it is sound.
  bool FromBytes(std::string_view file);
  // The file, with new check bytes for all that may have been changed.
  std::string Bytes() const;
  // From and to the analyser, on the polling thread; one try each.
  bool Read(AnalyserStation& analyser);
  bool Write(AnalyserStation& analyser);

  // How many variables an analyser of these options is to record, the date included.
  int GetDriverMaxVariables(const AnalyserOptions& options) const;
  // Whether an analyser of these options was told to record what we expect; and telling it so.
  bool CheckValidFile(const AnalyserOptions& options) const;
  void CreateValidFile(const AnalyserOptions& options);

  // Fields. What lies in no block that is there reads as 0 or empty, and is not written.

  bool HasBlock(Block block) const { return !blocks_[block].empty(); }
  bool HasZABBlock() const { return HasBlock(kZab); }
  bool HasDigitalInputsBlock() const { return HasBlock(kDigitalInputs); }
  bool HasWindFarmBlock() const { return HasBlock(kWindFarm); }

  // Signed 32 bits, unsigned 16 bits, and a byte.
  int ReadSetupLong(Block block, int position) const;
  void WriteSetupLong(Block block, int position, int value);
  int ReadSetupInteger(Block block, int position) const;
  void WriteSetupInteger(Block block, int position, int value);
  int ReadSetupByte(Block block, int position) const;
  void WriteSetupByte(Block block, int position, int value);
  // A text ends at a zero. One that is written is cut, or filled up with spaces.
  std::string ReadSetupString(Block block, int position, int width) const;
  void WriteSetupString(Block block, int position, int width, std::string_view text);

  std::string SerialNumber() const { return ReadSetupString(kHeader, 0, 10); }
  std::string Version() const { return ReadSetupString(kHeader, 10, 6); }
  std::string MeasurePoint() const { return ReadSetupString(kHeader, 80, 8); }
  void SetMeasurePoint(std::string_view text) { WriteSetupString(kHeader, 80, 8, text); }
  std::string Commentary() const { return ReadSetupString(kHeader, 88, 16); }
  void SetCommentary(std::string_view text) { WriteSetupString(kHeader, 88, 16, text); }

  SETUP_FIELD(PrimaryVoltage, Long, kHeader, 32)    // V
  SETUP_FIELD(SecondaryVoltage, Long, kHeader, 36)  // 0.1 V
  SETUP_FIELD(PrimaryCurrent, Long, kHeader, 40)    // A, as the next three
  SETUP_FIELD(SecondaryCurrent, Long, kHeader, 44)
  SETUP_FIELD(PrimaryNeutralCurrent, Long, kHeader, 48)
  SETUP_FIELD(SecondaryNeutralCurrent, Long, kHeader, 52)
  SETUP_FIELD(NominalVoltage, Long, kHeader, 56)           // 0.01 V
  SETUP_FIELD(NominalHz, Integer, kHeader, 60)             // 0.1 Hz
  SETUP_FIELD(Circuit, Integer, kHeader, 62)               // 0 three-phase, 1 Aron
  SETUP_FIELD(Connection, Integer, kHeader, 64)            // 0 delta, else star
  SETUP_FIELD(ThresholdOverVoltage, Integer, kHeader, 68)  // 0.1 %, as the next five
  SETUP_FIELD(ThresholdSag, Integer, kHeader, 70)
  SETUP_FIELD(ThresholdInterruption, Integer, kHeader, 72)
  SETUP_FIELD(HysteresisOverVoltage, Integer, kHeader, 74)
  SETUP_FIELD(HysteresisSag, Integer, kHeader, 76)
  SETUP_FIELD(HysteresisInterruption, Integer, kHeader, 78)
  SETUP_FIELD(Period, Integer, kHeader, 142)  // s

  // A Jandor's.
  SETUP_FIELD(ZABPeriod, Integer, kZab, 0)  // s
  static constexpr int kMostDigitalInputs = 20;
  int DigitalInputs() const;

  // A Kestrom's.
  SETUP_FIELD(HzMinimum, Integer, kWindFarm, 0)  // 0.01 Hz
  SETUP_FIELD(HzMaximum, Integer, kWindFarm, 2)
  SETUP_FIELD(NominalPower, Long, kWindFarm, 4)    // W
  SETUP_FIELD(NominalCurrent, Long, kWindFarm, 8)  // mA

 private:
  int Parse(std::string_view file);
  int CheckHeader() const;
  bool Has(Block block, int position, int width) const;
  std::vector<uint16_t> RecordingList(const AnalyserOptions& options) const;

  Model model_;
  int status_ = kClosed;
  std::array<std::vector<uint8_t>, 8> blocks_;  // the last one is whatever follows the model's
};

#undef SETUP_FIELD
