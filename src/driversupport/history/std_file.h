#pragma once

#include "driversupport/history/std_record_file.h"

// One device's stored month: its records, and an index that gives them in time order. Every device
// writes its history through it, and every loader reads it.
// Used by one thread at a time; every reader opens its own.
class QDStdFile : public StdRecordFile {
 public:
  using CNewFileTemplate = StdFileTemplate;
  using QDStdHeaderVariable = StdHeaderVariable;
  using QDStdRecordVariable = StdRecordVariable;
  using QDStdIndexFile = IndexFile;

  // A block of values behind a record that needs more than its fixed fields.
  class QDStdExtraValue {
   public:
    virtual ~QDStdExtraValue() = default;
    enum { kVoltage = 1, kSamples = 2 };
    virtual int Kind() const = 0;
    // Its length in the file.
    virtual int Size() const = 0;
    // False, and the values undefined, when the bytes are damaged.
    virtual bool FromBytes(const uint8_t* bytes, int length) = 0;
    // False unless the length is Size().
    virtual bool ToBytes(uint8_t* bytes, int length) const = 0;
    virtual std::unique_ptr<QDStdExtraValue> Copy() const = 0;
  };

  class QDStdExtraValueVoltage : public QDStdExtraValue {
   public:
    int Kind() const override { return kVoltage; }
    int Size() const override { return static_cast<int>(Values.size()) * 2 + 2; }
    bool FromBytes(const uint8_t* bytes, int length) override;
    bool ToBytes(uint8_t* bytes, int length) const override;
    std::unique_ptr<QDStdExtraValue> Copy() const override;

    std::vector<uint16_t> Values;
  };

  // The waveforms around an event, a channel each.
  class QDStdExtraValueSamples : public QDStdExtraValue {
   public:
    struct Channel {
      uint16_t key = 0;  // 1 to 3 the voltages of the phases, 4 to 6 their currents
      std::vector<int16_t> samples;
    };

    int Kind() const override { return kSamples; }
    int Size() const override;
    bool FromBytes(const uint8_t* bytes, int length) override;
    bool ToBytes(uint8_t* bytes, int length) const override;
    std::unique_ptr<QDStdExtraValue> Copy() const override;
    // The channel's samples, or null.
    const std::vector<int16_t>* Samples(int key) const;

    // In half cycles; the file has tenths. Reading lowers the first two to their bounds.
    double PreTrigger = 0;  // recorded before the event
    double PreTriggerBound = 0;
    double Recorded = 0;  // covered by each channel
    double RecordedBound = 0;
    uint32_t SamplesPerChannel = 0;
    uint32_t ValidSamples = 0;
    std::vector<Channel> Channels;
  };

  // The flag has no effect: extra values are always kept.
  explicit QDStdFile(bool = true) : StdRecordFile(IndexLayout::kThreeNumbers, 1, false) {}

  // Makes a new file with its index, and the folders it needs. An existing file is moved aside.
  static bool Create(const wchar_t* path, const CNewFileTemplate& header) {
    return CreateFile(path, header);
  }
  static bool RenameStdFile(const wchar_t* path) { return RenameFile(path); }

  // The number of a record by its time (see SearchMode); -1 when there is none, -2 when the file's
  // records have no date.
  int SearchByTime(const QDDateTime& time, int mode) { return SearchByTimePhase(time, 0, mode); }
  int SearchByTimePhase(const QDDateTime& time, uint8_t phase, int mode);

  // The current record's date with its milliseconds; false, and the time invalid, without one.
  bool RecordDate(QDDateTime& time) const;
  // 1 to 16; 0 in a file without phases.
  uint32_t RecordPhase() const;

  // The current record's extra block, or null. The file owns it, until the record changes.
  const QDStdExtraValue* ExtraValues() const { return extra_.get(); }
  // Keeps a copy of the block, or none. It is stored with the record's values, not by itself.
  void SetExtraValues(const QDStdExtraValue* values);

  // Block checks by the file's format word: 0 and 1 mean the check byte, any other fails.
  static bool SealRecord(int format_word, uint8_t* bytes, int length);
  static bool CheckRecord(int length, const uint8_t* bytes, int format_word);

 private:
  bool ReadHeader() override;
  bool RecordKey(IndexKey& key) const override;
  int ExtraSize() const override { return extra_ ? extra_->Size() : 0; }
  bool WriteExtra(uint8_t* bytes, int size) const override { return extra_->ToBytes(bytes, size); }
  void ReadExtra(const uint8_t* bytes, int size) override;
  void ClearExtra() override { extra_.reset(); }
  uint32_t RecordMSecond() const;

  std::unique_ptr<QDStdExtraValue> extra_;
  int extra_kind_ = 0;
  int milliseconds_index_ = -1;
  int microseconds_index_ = -1;
  int event_index_ = -1;
  int half_cycle_index_ = -1;
  int half_cycles_index_ = -1;
};

// Of the current record: the larger one of value c and the product of a and b in thousands.
double StdProductOrValue(const QDStdFile& file, int a, int b, int c);

// Whether records of one open file may be stored in the other: the same tag, header and variables.
bool SameStdFileLayout(const QDStdFile& a, const QDStdFile& b);
inline bool StdFileLayoutDiffers(const QDStdFile& a, const QDStdFile& b) {
  return !SameStdFileLayout(a, b);
}
