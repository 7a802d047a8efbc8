#pragma once

#include <cstdint>
#include <vector>

#include "tools/dates/date_time.h"
#include "tools/string.h"

// A measurement that one number cannot hold. Each kind is a value of its own: copies share nothing.
// The base by itself is a number with status flags, whose meaning its producer defines.
class QDValueComplex {
 public:
  enum Kind : uint8_t {
    kPlain = 1,
    kWaveform = 2,
    kHarmonics = 3,
    kQualityEvent = 4,
    kInterval = 5,
    kImage = 6,
    kClosures = 7,
    kDatedWaveform = 8,
    kExtendedQualityEvent = 9,
  };

  QDValueComplex() = default;
  QDValueComplex(const QDValueComplex&) = default;
  QDValueComplex& operator=(const QDValueComplex&) = default;
  virtual ~QDValueComplex() = default;

  // Makes it as new.
  virtual void Reset() { *this = QDValueComplex(); }
  virtual int Type() const { return kPlain; }

  void SetValue(double value) { value_ = value; }
  double Value() const { return value_; }
  void SetFlags(uint32_t flags) { flags_ = flags; }
  uint32_t Flags() const { return flags_; }

 private:
  double value_ = 0;
  uint32_t flags_ = 0;
};

// A waveform: samples with their offsets from its start, in milliseconds.
class QDValueComplexFO : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexFO(); }
  int Type() const override { return kWaveform; }

  void AddValue(double value, double msecond) { samples_.push_back({value, msecond}); }
  int Size() const { return static_cast<int>(samples_.size()); }
  double Value(int index) const { return samples_[index].value; }
  double MSecond(int index) const { return samples_[index].msecond; }

 private:
  struct Sample {
    double value;
    double msecond;
  };
  std::vector<Sample> samples_;
};

// A harmonic spectrum: amplitudes with their orders, 1 being the fundamental.
class QDValueComplexARM : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexARM(); }
  int Type() const override { return kHarmonics; }

  void AddValue(double value, int harmonic) { harmonics_.push_back({value, harmonic}); }
  int Size() const { return static_cast<int>(harmonics_.size()); }
  double Value(int index) const { return harmonics_[index].value; }
  int Harmonic(int index) const { return harmonics_[index].order; }

 private:
  struct Entry {
    double value;
    int order;
  };
  std::vector<Entry> harmonics_;
};

// A power-quality event: its value is the extreme one reached, its duration in milliseconds.
class QDValueComplexEVQ : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexEVQ(); }
  int Type() const override { return kQualityEvent; }

  void SetPhase(int phase) { phase_ = phase; }
  int Phase() const { return phase_; }
  void SetDuration(double duration) { duration_ = duration; }
  double Duration() const { return duration_; }
  void SetAverageValue(double value) { average_value_ = value; }
  double AverageValue() const { return average_value_; }
  // The value before the event.
  void SetPreviousValue(double value) { previous_value_ = value; }
  double PreviousValue() const { return previous_value_; }
  void SetEventType(int type) { event_type_ = type; }
  int EventType() const { return event_type_; }
  void SetEndForced(bool forced) { end_forced_ = forced; }
  bool EndForced() const { return end_forced_; }

  void AddSemicycleVoltage(const QDDateTime& time, double value) {
    semicycles_.push_back({time, value});
  }
  int SemicycleVoltageSize() const { return static_cast<int>(semicycles_.size()); }
  const QDDateTime& SemicycleVoltageDate(int index) const { return semicycles_[index].time; }
  double SemicycleVoltageValue(int index) const { return semicycles_[index].value; }

 private:
  struct Semicycle {
    QDDateTime time;
    double value;
  };
  int phase_ = 0;
  double duration_ = 0;
  double average_value_ = 0;
  double previous_value_ = 0;
  int event_type_ = 0;
  bool end_forced_ = false;
  std::vector<Semicycle> semicycles_;
};

// What lies between two instants, each with flags of its own.
class QDValueComplexInterval : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexInterval(); }
  int Type() const override { return kInterval; }

  void SetBegin(const QDDateTime& begin, uint32_t flags) {
    begin_ = begin;
    begin_flags_ = flags;
  }
  void SetEnd(const QDDateTime& end, uint32_t flags) {
    end_ = end;
    end_flags_ = flags;
  }
  const QDDateTime& Begin() const { return begin_; }
  uint32_t BeginFlags() const { return begin_flags_; }
  const QDDateTime& End() const { return end_; }
  uint32_t EndFlags() const { return end_flags_; }

  // False, and the span as it was, when an end is missing or the begin is the later one.
  bool Interval(QDDateTimeSpan& span) const;

 private:
  QDDateTime begin_;
  QDDateTime end_;
  uint32_t begin_flags_ = 0;
  uint32_t end_flags_ = 0;
};

// A picture: any bytes, as many as the string's length tells.
class QDValueComplexImageBuffer : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexImageBuffer(); }
  int Type() const override { return kImage; }

  void SetImage(const QDString& image) { image_ = image; }
  const QDString& Image() const { return image_; }

 private:
  QDString image_;
};

// The closures of a billing period of an energy meter, one a contract and tariff.
class QDValueComplexKVT : public QDValueComplex {
 public:
  // The producer fills the 19 numbers in this order.
  struct CClosure {
    int32_t Contract = 0;  // 1 to 3
    int32_t Tariff = 0;    // 0 is the total of all, 1 to 9
    // Energies since ever and of the period: active, inductive, capacitive.
    int32_t AEABS = 0;
    int32_t AEINC = 0;
    int32_t IEABS = 0;
    int32_t IEINC = 0;
    int32_t CEABS = 0;
    int32_t CEINC = 0;
    int32_t MD = 0;  // maximum demand
    int32_t EXC = 0;
    int32_t Amounts[9] = {};
    QDDateTime MDDate;
    QDDateTime EndDate;
  };

  void Reset() override { *this = QDValueComplexKVT(); }
  int Type() const override { return kClosures; }

  std::vector<CClosure> Closures;
};

// A waveform whose samples carry their instants; its duration in milliseconds.
class QDValueComplexXFO : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexXFO(); }
  int Type() const override { return kDatedWaveform; }

  // How many half cycles it covers.
  void SetWaveformSemicycles(double semicycles) { semicycles_ = semicycles; }
  double WaveformSemicycles() const { return semicycles_; }
  void SetDuration(double duration) { duration_ = duration; }
  double Duration() const { return duration_; }

  void AddValue(double value, const QDDateTime& time) { samples_.push_back({value, time}); }
  int Size() const { return static_cast<int>(samples_.size()); }
  double Value(int index) const { return samples_[index].value; }
  const QDDateTime& Date(int index) const { return samples_[index].time; }

 private:
  struct Sample {
    double value;
    QDDateTime time;
  };
  double semicycles_ = 0;
  double duration_ = 0;
  std::vector<Sample> samples_;
};

// A power-quality event with the phases where it began and ended, and the nominal values and
// thresholds it was judged by.
class QDValueComplexXEVQ : public QDValueComplex {
 public:
  void Reset() override { *this = QDValueComplexXEVQ(); }
  int Type() const override { return kExtendedQualityEvent; }

  void SetBeginPhase(uint8_t phase) { fields_.begin_phase = phase; }
  uint8_t BeginPhase() const { return fields_.begin_phase; }
  void SetEndPhase(uint8_t phase) { fields_.end_phase = phase; }
  uint8_t EndPhase() const { return fields_.end_phase; }
  void SetEventType(uint8_t type) { fields_.event_type = type; }
  uint8_t EventType() const { return fields_.event_type; }
  void SetDuration(double duration) { fields_.duration = duration; }
  double Duration() const { return fields_.duration; }
  void SetEndForced(uint8_t forced) { fields_.end_forced = forced; }
  uint8_t EndForced() const { return fields_.end_forced; }

  void SetHzNominal(double value) { fields_.hz = value; }
  double HzNominal() const { return fields_.hz; }
  void SetVNominal(double value) { fields_.v = value; }
  double VNominal() const { return fields_.v; }
  void SetVNominalL1(double value) { fields_.v_l1 = value; }
  double VNominalL1() const { return fields_.v_l1; }
  void SetVNominalL2(double value) { fields_.v_l2 = value; }
  double VNominalL2() const { return fields_.v_l2; }
  void SetVNominalL3(double value) { fields_.v_l3 = value; }
  double VNominalL3() const { return fields_.v_l3; }
  void SetANominal(double value) { fields_.a = value; }
  double ANominal() const { return fields_.a; }
  void SetPNominal(double value) { fields_.p = value; }
  double PNominal() const { return fields_.p; }
  void SetOvervoltageThreshold(double value) { fields_.overvoltage = value; }
  double OvervoltageThreshold() const { return fields_.overvoltage; }
  void SetSagThreshold(double value) { fields_.sag = value; }
  double SagThreshold() const { return fields_.sag; }
  void SetInterruptionThreshold(double value) { fields_.interruption = value; }
  double InterruptionThreshold() const { return fields_.interruption; }

  bool operator==(const QDValueComplexXEVQ& other) const { return fields_ == other.fields_; }

 private:
  struct Fields {
    uint8_t begin_phase = 0;
    uint8_t end_phase = 0;
    uint8_t event_type = 0;
    uint8_t end_forced = 0;
    double duration = 0;
    double hz = 0;
    double v = 0;
    double v_l1 = 0;
    double v_l2 = 0;
    double v_l3 = 0;
    double a = 0;
    double p = 0;
    double overvoltage = 0;
    double sag = 0;
    double interruption = 0;
    bool operator==(const Fields&) const = default;
  };
  Fields fields_;
};
