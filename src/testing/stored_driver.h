#pragma once

#include <string>
#include <utility>
#include <vector>

#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/logged/logger_data.h"
#include "testing/idle_driver.h"

// A driver whose stored history is a list of records. Its events are the values, whatever is asked.
class StoredDriver : public IdleDriver {
 public:
  struct Column {
    const wchar_t* name;
    int sample_mode = kSampleLast;
  };
  struct Record {
    QDDateTime time;
    std::vector<double> values;  // by variable
  };

  StoredDriver(const wchar_t* name, std::vector<Column> columns,
               QDDateTimeSpan period = {0, 0, 0, 30, 0, 0})
      : IdleDriver(static_cast<int>(columns.size())), period_(period) {
    for (size_t i = 0; i < columns.size(); ++i) {
      SetVariable(static_cast<int>(i),
                  std::make_unique<CVariable>(columns[i].name, nullptr, columns[i].sample_mode, 0,
                                              0, 0, uint16_t{0}, uint16_t{0}, kFlagDiscriminable));
    }
    SetId((std::wstring(L"id-") + name).c_str());
    SetName(name);
  }

  bool VariableInfo(unsigned index, tagSVariableInfo& info) override {
    const bool is_there = IdleDriver::VariableInfo(index, info);
    info.period = period_.TotalSeconds();
    return is_there;
  }
  using QDDriver::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
    loads.push_back({from, to});
    data.SetPeriod(period_);
    int index = -1;
    for (auto wanted = data.Info().VarsBegin(); wanted != data.Info().VarsEnd(); ++wanted) {
      ++index;
      const auto* variable = dynamic_cast<QDDriverVariable*>(wanted->get());
      if (!variable || variable->Driver() != this || variable->Flags() & 1) continue;
      for (const Record& record : records) {
        if (record.time < from || record.time >= to) continue;
        data.NewRecord(record.time).SetValue(index, record.values[variable->Id()]);
      }
    }
    return loads_well;
  }
  bool Load(QDEveLoggerData& data, const QDDateTime&, const QDDateTime&) override {
    for (const Record& record : records) {
      for (const double event : record.values) data.NewRecord(record.time).SetValue(0, event);
    }
    return loads_well;
  }

  // Takes a new value while others may be reading.
  void Take(int index, double value) {
    CSingleLock lock(&mutex_, TRUE);
    Variable(index)->SetValue(value);
  }

  std::vector<Record> records;
  std::vector<std::pair<QDDateTime, QDDateTime>> loads;
  bool loads_well = true;

 private:
  const QDDateTimeSpan period_;
};
