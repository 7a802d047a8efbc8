#pragma once

#include <gtest/gtest.h>

#include "driversupport/device.h"
#include "driversupport/history/std_file.h"
#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/logged/logger_data.h"
#include "driversupport/variable.h"
#include "driversupport/variable_names.h"

// A device that has stored whatever a test says, every quarter of an hour. The values stay in
// memory; their dates also go into monthly files, where viewers look for the nearest record. Needs
// a TemporaryRoot and a QDMeridaneSetup.
class RecordedDevice : public QDDriverDevice {
 public:
  // Its title is its code, and it has one decimal.
  struct Column {
    const wchar_t* code;
    uint32_t flags = 0;
    int sample_mode = kSampleAverage;
    int units = kUnitsVolt;
    int stored_factor = 0, shown_factor = 0;
  };

  RecordedDevice(const wchar_t* name, const std::vector<Column>& columns)
      : QDDriverDevice(static_cast<int>(columns.size())) {
    int index = 0;
    for (const Column& c : columns) {
      auto variable = std::make_unique<CVariable>(c.code, nullptr, c.sample_mode, c.units,
                                                  c.stored_factor, 1, kNotStored, 0, c.flags);
      variable->SetUserUnits(c.shown_factor, 1);
      SetVariable(index++, std::move(variable));
    }
    SetPeriod({0, 0, 15, 0, 0, 0});
    SetSTDPath(L"C:\\Data\\");
    SetName(name);
  }

  void Store(const wchar_t* code, const QDDateTime& time, double number) {
    NewValue(code, time).SetNumeric(number);
  }
  void Store(const wchar_t* code, const QDDateTime& time, const QDValueComplex& complex) {
    NewValue(code, time).SetComplex(complex);
  }

  using QDDriverDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
    if (!records_.empty()) data.SetPeriod(Period());
    return Fill(data, from, to);
  }
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
    return Fill(data, from, to);
  }

  const wchar_t* Class() const override { return L"Recorded"; }
  bool ReadVersion(QDDriverConnection&, bool) override { return true; }
  bool CanSetBaudRate() const override { return false; }

 private:
  struct Record {
    QDWString name;
    QDDateTime time;
    QDValue value;
  };

  QDValue& NewValue(const wchar_t* code, const QDDateTime& time) {
    const QDWString path = FilePath(time, kFileStd);
    QDStdFile file;
    if (!file.Open(path, false)) {
      EXPECT_TRUE(QDStdFile::Create(path, {"Drv", "Alpha", 1}) && file.Open(path, false));
    }
    file.NewRecord();
    file.SetValue(0, time.OleDateTime());
    file.Update();  // refuses a date that it has already
    Record& record = records_.emplace_back();
    record.name = JoinDriverVariable(Name(), code);
    record.time = time;
    return record.value;
  }

  template <typename Data>
  bool Fill(Data& data, const QDDateTime& from, const QDDateTime& to) const {
    for (const Record& record : records_) {
      const int place = data.Info().VariableIndex(record.name);
      if (place < 0 || record.time < from || record.time >= to) continue;
      data.NewRecord(record.time).SetValue(place, record.value);
    }
    return true;
  }

  std::vector<Record> records_;
};
