// The counters of every model, behind a gateway that answers for an instrument which it does not
// hear.
#include "app/every_type_testing.h"
#include "driversupport/devices/common/model_device.h"
#include "driversupport/logged/logger_data.h"
#include "system/comm_system.h"

namespace {

using every_type::Row;

struct Tabled : QDModelDevice {
  using QDModelDevice::Tables;
};

// A device of that type, from its first record on.
class Life {
 public:
  explicit Life(const Row& row)
      : unit_(row.instrument()),
        registers_(dynamic_cast<SimulatedModbusUnit*>(unit_.get())),
        line_(*unit_),
        driver_(row.line.connection ? QDCommSystem::NewChildDriver(row.type)
                                    : QDCommSystem::NewParentDriver(row.type),
                &QDDriver::DeleteDriver),
        device_(dynamic_cast<QDModelDevice*>(driver_.get())) {
    if (!device_ || !registers_) return;
    // A card that counts by tariff.
    if (auto* korvex = dynamic_cast<KorvexUnit*>(registers_)) korvex->Say("TAR", "02310");
    const ModelTables& tables = (device_->*&Tabled::Tables)();
    for (int block = 0; block < std::ssize(tables.Model().blocks); ++block) {
      for (const ModelTables::BlockField& field : tables.Fields(block)) {
        if (!tables.CounterOf(field.variable)) continue;
        counters_.push_back(field);
        info_.AddVariable(
            Format(L"Line 1.%s", tables.MakeVariable(field.variable)->Name()).c_str());
      }
    }
    XmlDocument cfg;
    EXPECT_TRUE(
        cfg.Parse(Format("<Device><Driver>%s</Driver><Type>%s</Type><Name>Line 1</Name><Id>1</Id>"
                         "<StNum>1</StNum><STDPath>C:\\data\\</STDPath>"
                         "<Address>127.0.0.1</Address><Socket>1</Socket></Device>",
                         WideToUtf8(row.type), row.line.own_type)
                      .c_str()));
    EXPECT_TRUE(device_->LoadCfg(*cfg.Root()));
    // One with a line of its own is polled over this one, too.
    row.line.connection ? device_->Start() : device_->QDModelDevice::Start();
  }

  bool HasCounters() const { return !counters_.empty(); }

  // What all counters have gained together, over a record for each of these. As it is due, they say
  // that in place of a reading.
  double Gain(const std::vector<std::optional<uint32_t>>& told) {
    constexpr uint32_t kUsed = 10;
    const QDDateTimeSpan period(0, 0, 15, 0, 0, 0);
    QDDateTime time = QDDateTime::UTC();
    time.AdjustToPeriod(period);
    const QDDateTime begin = time;
    uint32_t count = 0;
    bool is_lost = false;
    for (const std::optional<uint32_t>& none : told) {
      device_->DoOneHzCall(time);  // sets the time of the next save
      count += kUsed;
      // One that says only 0 is not taken for an instrument.
      if (!none || (*none == 0 && !is_lost)) Say(700'000 + count, 7'000 + count);
      is_lost = none.has_value();
      if (none) Say(*none, *none >> 16);
      time += period;
      device_->DoOneHzCall(time);
    }
    QDLoggerData data;
    data.Setup(info_);
    data.SelectData(begin, time);
    double gain = 0;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      for (unsigned i = 0; i < info_.NVars(); ++i) {
        if (record.IsValid(i)) gain += record.Value(i);
      }
    }
    return gain;
  }

 private:
  // To counters of 32 bits, and to those of 16.
  void Say(uint32_t reading, uint32_t short_reading) {
    for (const auto& counter : counters_) {
      for (const auto table : {registers_->kInputRegisters, registers_->kHoldingRegisters}) {
        counter.raw == Raw::kU16
            ? registers_->Set(table, counter.address, static_cast<int>(short_reading))
            : registers_->Set32(table, counter.address, reading);
      }
    }
    while (device_->Work(line_) == 1) {
    }
  }

  const QDMeridaneSetup setup_;
  const TemporaryRoot root_;
  const std::shared_ptr<SimulatedUnit> unit_;
  SimulatedModbusUnit* const registers_;  // null: it has a protocol of its own
  InstantLine line_;
  const std::unique_ptr<QDDriver, void (*)(QDDriver*)> driver_;
  QDModelDevice* const device_;
  std::vector<ModelTables::BlockField> counters_;
  QDLoggerInfo info_;
};

TEST(EveryCounter, GainsOnlyWhatWasUsedWhateverAGatewaySaysForNoReading) {
  constexpr int kLeast = 20;
  int models = 0;
  for (const Row& row : every_type::Rows()) {
    if (!Life(row).HasCounters()) continue;
    ++models;
    const std::string type = WideToUtf8(row.type);
    const double used = Life(row).Gain({{}, 0, 0xFFFFFFFF, 0x7FFFFFFF, 0x80000000, {}}) / 5;
    EXPECT_GT(used, 0) << type;
    // A history begins with its first reading.
    for (const uint32_t none : {0u, 0xFFFFFFFFu, 0x7FFFFFFFu, 0x80000000u}) {
      EXPECT_NEAR(Life(row).Gain({none, none, {}, {}}), used, 1e-3) << type << ' ' << none;
    }
  }
  EXPECT_GE(models, kLeast);
}

}  // namespace
