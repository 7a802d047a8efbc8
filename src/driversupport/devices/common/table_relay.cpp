#include "driversupport/devices/common/table_relay.h"

#include "support/value.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

QDTableRelay::QDTableRelay(const ModelTables& tables, Frame frame, int channels,
                           std::span<const Family> families)
    : QDLeakageRelay(tables, 3, channels, families), frame_(frame) {}

bool QDTableRelay::Start() {
  tables_read_ = false;
  ForgetTables();
  return QDLeakageRelay::Start();
}

void QDTableRelay::LearnTables(QDDriverConnection& connection) {
  if (tables_read_) return;
  ModbusStation station = Station(connection);
  tables_read_ = ReadTables(station);
  if (tables_read_) InvalidateDriverGUID();
}

bool QDTableRelay::PreparePolling(QDDriverConnection& connection) {
  if (step_ == 0) LearnTables(connection);
  return true;
}

bool QDTableRelay::Offers(size_t threshold, size_t delay) const {
  const std::optional<int> milliamperes = Row(thresholds_, threshold);
  return milliamperes && Row(delays_, delay) && (delay == 0 || !ProtectsPeople(*milliamperes));
}

std::optional<double> QDTableRelay::ThresholdAt(int row) const {
  const std::optional<int> milliamperes = Row(thresholds_, row);
  return milliamperes ? std::optional(*milliamperes / 1000.0) : std::nullopt;
}

std::vector<int> QDTableRelay::DefaultDelays() {
  return {1, 2, 20, 100, 200, 300, 400, 500, 750, 1000, 3000, 5000, 10000};
}

QDTableRelay::Sequences QDTableRelay::DefaultSequences(std::initializer_list<int> rows) {
  const Sequences all = {
      {},
      {6, 15, {{1, 8}, {1, 16}, {1, 30}, {1, 59}, {1, 115}, {1, 224}}},
      {30, 15, {{1, 20}, {1, 40}, {28, 300}}},
      {6, 15, {{6, 8}}},
      {6, 5, {{1, 10}, {1, 20}, {1, 30}, {1, 60}, {1, 130}, {1, 600}}},
      {6, 15, {{1, 120}, {1, 240}, {4, 480}}},
      {7, 15, {{1, 30}, {1, 60}, {1, 120}, {1, 180}, {1, 240}, {1, 480}, {1, 960}}},
      {10, 30, {{10, 60}}},
      {10, 30, {{10, 90}}},
      {6, 15, {{1, 120}, {1, 240}, {4, 360}}},
      {10, 30, {{10, 180}}},
      {10, 60, {{10, 60}}},
      {10, 60, {{10, 90}}},
      {8, 15, {{1, 30}, {1, 60}, {1, 120}, {1, 180}, {1, 240}, {1, 300}, {1, 360}, {1, 420}}},
  };
  Sequences chosen;
  for (int row : rows) chosen.push_back(all.at(row));
  return chosen;
}

QDWString& QDTableRelay::ThresholdCurrentString(double amperes, QDWString& text) {
  FormatNumber(text, amperes, -3, true);
  return text;
}

QDWString& QDTableRelay::DelayTimeString(int delay, QDWString& text) {
  if (delay == 1 || delay == 2) return text = QDLoadString(delay == 1 ? 32171_text : 32148_text);
  FormatNumber(text, delay >= 1000 ? delay / 1000.0 : delay, -3, true);
  text += delay >= 1000 ? L" s" : L" ms";
  return text;
}

QDWString& QDTableRelay::ReconnectionSequenceString(const QDReconnectionSequence& sequence,
                                                    QDWString& text) {
  if (sequence.count < 0) return text = L"";
  if (sequence.count == 0) return text = QDLoadString(358_text);
  std::wstring steps;
  for (const auto& [attempts, seconds] : sequence.steps) {
    if (!steps.empty()) steps += L", ";
    steps += seconds % 60 == 0 ? Format(L"%d' (%d)", seconds / 60, attempts)
                               : Format(L"%d\" (%d)", seconds, attempts);
  }
  return text = QDFormat(L"%d - %s - %d'", sequence.count, steps.c_str(), sequence.final_time);
}

void QDTableRelay::SetPreAlarm(int index, bool has_special) {
  constexpr int kPerCent[] = {0, 50, 60, 70, 80};
  constexpr int kSpecial = 5;
  const int value = index < kSpecial ? kPerCent[index] : 0;
  pre_alarm_value_ = value;
  pre_alarm_type_ = has_special && index == kSpecial ? 2 : value != 0;
}

bool QDTableRelay::TakesValue(unsigned, double number) { return number == 0 || number == 1; }

bool QDTableRelay::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDLeakageRelay::VariableValueInfo(index, info)) return false;
  if (Variable(index)->CanForce()) {
    AddChoice(info, 0, 32168_text);
    AddChoice(info, 1, 64430_text);
  }
  return true;
}

void QDTableRelay::WriteForcedOutputs(QDDriverConnection& connection) {
  ModbusStation station = Station(connection);
  for (const ForcedValue& forced : TakeForcedValues()) {
    bool refused = false;
    const auto write = [&] { return WriteCommand(station, forced.index, forced.value == 1); };
    if (!Attempt(kTries, station, refused, write)) NotForced(forced, refused);
  }
}

bool QDTableRelay::OpenFrame(ModbusStation& station) const {
  return Attempt(kTries, [&] { return station.WriteRegister(frame_.address, 0); });
}

bool QDTableRelay::CloseFrame(ModbusStation& station) const {
  station.Pause(frame_.pause);
  return Attempt(kTries, [&] { return station.WriteRegister(frame_.address, 0xFFFF); });
}

bool QDTableRelay::WriteSetup(QDDriverConnection& connection,
                              const std::function<bool(ModbusStation&)>& writes) {
  ModbusStation station = Station(connection);
  if (!OpenFrame(station)) return false;
  version_pending_ = true;  // also when only an answer gets lost
  if (!writes(station) || !CloseFrame(station)) return false;
  IdentifyAgain();
  return true;
}

bool QDTableRelay::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                             int baud) {
  constexpr int kRate = 1, kUsualCode = 3;
  if (baud != 0 && RateCode(baud) < 0) return false;
  ModbusStation relay = Station(connection);
  if (!Attempt(kTries, [&] { return relay.ReadToWriteBack(kRate, 1); })) return false;
  const int present = relay.Register(kRate);
  int code = baud == 0 ? present : RateCode(baud);
  if (station < 1 && code == present) return true;
  if (code >= std::ssize(Model().rates)) code = kUsualCode;

  const int address = station < 1 ? StNum() : station;
  const uint16_t settings[] = {TwoBytes(0, address), LowWord(code), 0};
  ModbusStation moved(connection, address);
  return OpenFrame(relay) && Attempt(kTries, [&] { return relay.WriteRegisters(0, settings); }) &&
         CloseFrame(moved);
}
