#pragma once

#include <thread>

#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/history/std_file.h"
#include "driversupport/logged/logger_data.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

// A device named "Line 1" and its instrument, whose first registers hold their own addresses.
template <typename Device>
class ModelTest : public testing::Test {
 protected:
  static constexpr auto kCoils = SimulatedModbusUnit::kCoils;
  static constexpr auto kHolding = SimulatedModbusUnit::kHoldingRegisters;
  static constexpr auto kInput = SimulatedModbusUnit::kInputRegisters;

  ModelTest() {
    for (int i = 0; i < 400; ++i) Set(i, i);
    // Tests count requests: a slow machine must not make the device ask twice.
    cfg_.Create(L"Line");
    instrument_.connection.SaveCfg(*cfg_.Root());
    cfg_.Root()->SetValue(L"TimeOut", 10'000);
    instrument_.connection.LoadCfg(*cfg_.Root());
    Configure("");
  }

  // With these elements besides the usual ones. A gateway stays stopped: the test polls it.
  void Configure(const std::string& elements) {
    ASSERT_TRUE(cfg_.Parse(("<Device><Driver>Xarel</Driver><Type>ModbusTCP</Type><Name>Line "
                            "1</Name><Id>1</Id><StNum>1</StNum><STDPath>C:\\data\\</STDPath>" +
                            elements + "</Device>")
                               .c_str()));
    ASSERT_TRUE(device_.LoadCfg(*cfg_.Root()));
    device_.QDModelDevice::Start();
  }

  // The instrument. A register is set for both functions that read it.

  void Set(int address, int value) {
    for (auto table : {kHolding, kInput}) unit_.Set(table, address, value);
  }
  void Set32(int address, uint32_t value) {
    for (auto table : {kHolding, kInput}) unit_.Set32(table, address, value);
  }
  std::vector<int> Written(int first, int count) const {
    std::vector<int> values;
    for (int i = 0; i < count; ++i) values.push_back(unit_.Get(kHolding, first + i));
    return values;
  }
  // Gives the number of requests.
  int Pass() {
    const int before = unit_.Requests();
    instrument_.Pass(device_);
    return unit_.Requests() - before;
  }
  // What the request answers, which the device serves meanwhile. It does nothing else.
  template <typename Request>
  bool Serve(Request request) {
    std::atomic<bool> done = false;
    std::jthread polling([&] {
      while (!done) {
        if (!device_.request_.Serve(instrument_.connection)) std::this_thread::yield();
      }
    });
    const bool answer = request();
    done = true;
    return answer;
  }

  // Variables.

  bool Offers(const wchar_t* name) {
    unsigned index = 0;
    return device_.LockVariable(name, index);
  }
  unsigned Index(const wchar_t* name) {
    unsigned index = 0;
    EXPECT_TRUE(device_.LockVariable(name, index)) << WideToUtf8(name);
    return index;
  }
  bool Force(const wchar_t* name, double number) {
    QDValue value;
    value.SetNumeric(number);
    return device_.SetValue(Index(name), value);
  }
  tagSVariableValueInfo Info(const wchar_t* name, bool forcing = false) {
    tagSVariableValueInfo info;
    info.forcing = forcing;
    EXPECT_TRUE(device_.VariableValueInfo(Index(name), info));
    return info;
  }

  // History. Times are minutes from noon of 10 May 2024.

  static QDDateTime At(int minutes, int seconds = 0) {
    return QDDateTime::FromSeconds(QDDateTime(2024, 5, 10, 12, 0, 0, 0, 0).Seconds() +
                                   60 * minutes + seconds);
  }
  // Polls, and stores the record of that time.
  void Store(int minutes) {
    device_.DoOneHzCall(At(minutes, -1));
    Pass();
    device_.DoOneHzCall(At(minutes));
  }
  // A file of the month as earlier versions wrote it: its columns, and a record a quarter of an
  // hour from minute 0 on.
  void WriteFile(const std::vector<uint16_t>& words,
                 const std::vector<std::vector<double>>& records) {
    const wchar_t* path = L"C:\\data\\2024\\05\\Line 1 05-2024.std";
    StdFileTemplate header("Drv", "Alpha", 1);
    header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
    for (uint16_t word : words) header.AddRecordVariable(word & kStdTypeMask, word & kStdCodeMask);
    QDStdFile file;
    ASSERT_TRUE(QDStdFile::Create(path, header) && file.Open(path, false));
    for (int i = 0; i < std::ssize(records); ++i) {
      ASSERT_TRUE(file.NewRecord());
      file.SetValue(0, At(15 * i).OleDateTime());
      for (int column = 0; column < std::ssize(words); ++column)
        file.SetValue(column + 1, records[i][column]);
      ASSERT_TRUE(file.Update());
    }
  }
  // The rows of the day, each ended by ";", with "-" for no value.
  std::string History(std::initializer_list<const wchar_t*> variables) {
    QDLoggerInfo info;
    for (const wchar_t* name : variables)
      info.AddVariable((std::wstring(L"Line 1.") + name).c_str());
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(At(-720), At(720));
    std::string out;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      for (unsigned i = 0; i < variables.size(); ++i) {
        out += record.IsValid(i) ? Format("%.2f", record.Value(i)) : "-";
        out += i + 1 < variables.size() ? " " : ";";
      }
    }
    return out;
  }

  struct OpenDevice : Device {
    using Device::forced_values_;
    using Device::identity_lasts_;
    using Device::request_;
  };

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  PolledInstrument instrument_;
  SimulatedModbusUnit& unit_ = instrument_.unit;
  XmlDocument cfg_;
  OpenDevice device_;
};

using Registers = std::vector<int>;
