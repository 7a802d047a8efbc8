#pragma once

#include <mutex>

#include "driversupport/devices/common/leakage_relay.h"

// An earth-leakage relay whose thresholds, delays and reconnections are rows of tables.
// Any thread may read the tables, which are handed out as copies. One that the relay tells itself
// is empty until it has arrived.
class QDTableRelay : public QDLeakageRelay {
  RUNTIME_CLASS_OF(QDTableRelay, QDLeakageRelay)

  struct QDReconnectionSequence {
    struct Step {
      int attempts;
      int seconds;
    };
    int count = 0;       // of reconnections; 0: none
    int final_time = 0;  // minutes
    std::vector<Step> steps = {};
  };
  using Sequences = std::vector<QDReconnectionSequence>;

  bool Start() override;
  // Takes only 0 and 1.
  bool TakesValue(unsigned index, double number) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // 2: the variant that reconnects.
  int DriverType() const { return driver_type_; }
  // Per cent of the threshold.
  double PreAlarmValue() const { return pre_alarm_value_; }
  // 0 none, 1 that value, 2 the relay's special setting.
  int PreAlarmType() const { return pre_alarm_type_; }

  std::vector<int> ThresholdCurrentTable() const { return Copy(thresholds_); }
  // Milliseconds, but for the settings 1 and 2.
  std::vector<int> DelayTimeTable() const { return Copy(delays_); }

  static QDWString& ThresholdCurrentString(double amperes, QDWString& text);
  static QDWString& DelayTimeString(int delay, QDWString& text);
  static QDWString& ReconnectionSequenceString(const QDReconnectionSequence& sequence,
                                               QDWString& text);

 protected:
  // A change of the set-up stands between a 0 and a 0xFFFF in this register; before the second the
  // relay needs a pause.
  struct Frame {
    int address;
    int pause;
  };
  static constexpr int kReconnecting = 2;
  static constexpr uint32_t kModelDivisor = 10'000'000;

  QDTableRelay(const ModelTables& tables, Frame frame, int channels = 1,
               std::span<const Family> families = {});

  // Asks for the relay's own tables, as far as they are missing; true once all are there. Comes
  // with the identification, and before each pass until then.
  virtual bool ReadTables(ModbusStation& station) = 0;
  // Another relay may have come in its place.
  virtual void ForgetTables() = 0;
  void LearnTables(QDDriverConnection& connection);
  bool PreparePolling(QDDriverConnection& connection) override;

  // Whether the relay may be set to these rows: both exist, and protection of people has no delay.
  bool Offers(size_t threshold, size_t delay) const;
  // In amperes; none for a row that the table lacks.
  std::optional<double> ThresholdAt(int row) const;
  // Does the writes within the frame; afterwards the relay is identified again.
  bool WriteSetup(QDDriverConnection& connection,
                  const std::function<bool(ModbusStation&)>& writes);
  void WriteForcedOutputs(QDDriverConnection& connection) override;
  // One attempt to trip or to reset what the variable stands for.
  virtual bool WriteCommand(ModbusStation& station, unsigned variable, bool trip) = 0;
  void SetPreAlarm(int index, bool has_special);

  static std::vector<int> DefaultDelays();
  // The sequences that relays have from the factory; each model lists them in its own order.
  static Sequences DefaultSequences(std::initializer_list<int> rows);

  template <typename Value>
  Value Copy(const Value& guarded) const {
    std::lock_guard lock(tables_mutex_);
    return guarded;
  }
  template <typename Value>
  void Replace(Value& guarded, Value value) {
    std::lock_guard lock(tables_mutex_);
    guarded = std::move(value);
  }
  template <typename Value>
  std::optional<Value> Row(const std::vector<Value>& table, size_t index) const {
    std::lock_guard lock(tables_mutex_);
    return index < table.size() ? std::optional(table[index]) : std::nullopt;
  }

  std::atomic<int> driver_type_{1};
  std::vector<int> thresholds_;  // these two: through Copy, Row and Replace
  std::vector<int> delays_;

 private:
  bool OpenFrame(ModbusStation& station) const;
  bool CloseFrame(ModbusStation& station) const;

  const Frame frame_;
  bool tables_read_ = false;  // the polling thread's
  mutable std::mutex tables_mutex_;
  std::atomic<int> pre_alarm_value_{0};
  std::atomic<int> pre_alarm_type_{0};
};

inline constexpr int kTableRelayRates[] = {2400, 4800, 9600, 19200, 38400, 57600, 115200};

// The rows as a group whose values users see with three decimals.
constexpr VariableGroup ShownInThousandths(std::span<const VariableRow> rows, int channels = 0) {
  return {.rows = rows, .first = channels > 0, .last = channels, .user_decimals = 3};
}
