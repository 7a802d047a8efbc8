#pragma once

#include <atomic>
#include <sstream>
#include <thread>

#include "driversupport/device.h"
#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/history/std_file.h"
#include "driversupport/logged/logger_data.h"
#include "driversupport/variable.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

// What two registers make that hold their own addresses.
constexpr double PairAt(int address) { return address * 65536.0 + address + 1; }

// A driver whose variables a test may look at.
template <typename Device>
class Opened : public Device {
 public:
  using Device::Device;
  using QDDriver::Variable;
};

// A variable as the model's description has it.
struct Described {
  int index;
  const wchar_t* name;
  uint16_t type, code;
  int samples, user_decimals;
  uint32_t flags;
};
template <typename Device, size_t n>
void ExpectVariables(const Opened<Device>& device, int count, const Described (&rows)[n]) {
  ASSERT_EQ(device.NVars(), count);
  for (const Described& row : rows) {
    const QDDriver::CVariable& v = *device.Variable(row.index);
    EXPECT_STREQ(v.Name(), row.name);
    EXPECT_EQ(std::tuple(v.StdType(), v.StdCode(), v.SampleMode(), v.UserDecimals(), v.Flags()),
              std::tuple(row.type, row.code, row.samples, row.user_decimals, row.flags))
        << WideToUtf8(row.name);
  }
}

// Those of the names, set apart by spaces, that the device offers.
inline std::string Offered(QDDriver& device, const std::string& names) {
  std::istringstream words(names);
  std::string offered;
  for (std::string name; words >> name;) {
    unsigned index = 0;
    if (!device.LockVariable(Utf8ToWide(name).c_str(), index)) continue;
    offered += (offered.empty() ? "" : " ") + name;
  }
  return offered;
}

inline unsigned IndexOf(QDDriver& device, const wchar_t* name) {
  unsigned index = UINT32_MAX;
  EXPECT_TRUE(device.LockVariable(name, index)) << WideToUtf8(name);
  return index;
}

inline tagSVariableInfo InfoOf(QDDriver& device, const wchar_t* name) {
  tagSVariableInfo info;
  device.VariableInfo(IndexOf(device, name), info);
  return info;
}

inline bool Force(QDDriver& device, const wchar_t* name, double number) {
  QDValue value;
  value.SetNumeric(number);
  return device.SetValue(IndexOf(device, name), value);
}

// Configure, with further keys.
inline void ConfigureWith(QDDriver& device, const std::string& keys) {
  XmlDocument cfg;
  EXPECT_TRUE(cfg.Parse(("<Device><Name>Line 1</Name><Id>1</Id><StNum>1</StNum>"
                         "<STDPath>C:\\data\\</STDPath>" +
                         keys + "</Device>")
                            .c_str()));
  EXPECT_TRUE(device.LoadCfg(*cfg.Root()));
  EXPECT_TRUE(device.Start());
}

// Makes a user's request while another thread polls the device.
template <typename Request>
bool WhilePolled(QDDriver& device, QDDriverConnection& connection, Request request) {
  std::atomic<bool> polls{true};
  std::thread polling([&] {
    while (polls) device.Work(connection);
  });
  const bool done = request();
  polls = false;
  polling.join();
  return done;
}

// Tests of a device that stores a record each quarter of an hour, in a folder of its own.
class StoringTest : public testing::Test {
 protected:
  // Ends the next save period.
  void Save(QDDriver& device) { device.DoOneHzCall(Quarter(++saves_)); }

  // A line for each row from that quarter on: the values with three decimals, "-" where there is
  // none.
  std::string History(std::initializer_list<const wchar_t*> variables, int first = 0) {
    QDLoggerInfo info;
    for (const wchar_t* variable : variables) {
      info.AddVariable((std::wstring(L"Line 1.") + variable).c_str());
    }
    data_.Setup(info);
    EXPECT_TRUE(data_.SelectData(Quarter(first), Quarter(saves_)));
    std::string out;
    for (const QDLoggerData::CDataRecord& record : data_.RecordGroup({})) {
      for (unsigned i = 0; i < info.NVars(); ++i) {
        out += record.IsValid(i) ? Format("%.3f", record.Value(i)) : "-";
        out += i + 1 < info.NVars() ? " " : "\n";
      }
    }
    data_.ReleaseDrivers();
    return out;
  }

  // Of the month of the records.
  QDWString Path(const QDDriverDevice& device) const {
    QDWString path;
    device.FileName(path, Quarter(0), QDDriverDevice::kFileStd);
    return path;
  }
  // The file's tag, and "code=value" of its header from the template's own entry on.
  std::string Header(const QDDriverDevice& device) const {
    QDStdFile file;
    EXPECT_TRUE(file.Open(Path(device), true));
    std::string out = file.SerialNumber();
    for (int i = 1; i < file.NHdrVars(); ++i) {
      out += Format(" %d=%d", file.HdrVarStdCode(i),
                    static_cast<int>(file.HdrVariable(i).value.Numeric()));
    }
    return out;
  }

  // From the beginning of a month to come on.
  QDDateTime Quarter(int number) const {
    return start_ + QDDateTimeSpan(0, 0, 15 * number, 0, 0, 0);
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  QDLoggerData data_;

 private:
  const QDDateTime start_{QDDateTime::UTC().Year() + 2, 3, 1, 0, 0, 0, 0, 0};
  int saves_ = 0;
};

// Tests of a panel analyser, each of whose registers holds its own address at first.
class AnalyserTest : public StoringTest {
 protected:
  AnalyserTest() { analyser_.FillWithAddresses(2200); }

  // Six characters of firmware, and the option bits that are set.
  void Become(uint32_t number, const char* firmware, const std::vector<int>& options) {
    Set32(10000, number);
    for (int i = 0; i < 3; ++i) analyser_.Set(1400 + i, firmware[2 * i] << 8 | firmware[2 * i + 1]);
    for (int bit = 0; bit < 96; ++bit) {
      analyser_.unit.Set(SimulatedModbusUnit::kCoils, 10000 + (bit ^ 7),
                         std::ranges::count(options, 10000 + bit) > 0);
    }
  }
  void Set32(int address, int64_t value) {
    analyser_.unit.Set32(SimulatedModbusUnit::kInputRegisters, address,
                         static_cast<uint32_t>(value));
  }
  // One pair after the other.
  void Set32(int address, std::initializer_list<int> values) {
    for (int value : values) Set32(std::exchange(address, address + 2), value);
  }
  // Whether the coil was switched on since the last look.
  bool TakeCoil(int address) {
    const bool on = analyser_.Coil(address);
    analyser_.unit.Set(SimulatedModbusUnit::kCoils, address, 0);
    return on;
  }
  std::vector<int> Written(int address, int count) const {
    std::vector<int> values;
    for (int i = 0; i < count; ++i) {
      values.push_back(analyser_.unit.Get(SimulatedModbusUnit::kHoldingRegisters, address + i));
    }
    return values;
  }
  // How many requests a pass takes.
  int Pass(QDDriver& device) {
    const int before = analyser_.unit.Requests();
    analyser_.Pass(device);
    return analyser_.unit.Requests() - before;
  }
  template <typename Device, typename Cfg>
  bool Read(Device& device, Cfg& cfg) {
    return WhilePolled(device, analyser_.connection, [&] { return device.GetDeviceCfg(cfg); });
  }
  template <typename Device, typename Cfg>
  bool Write(Device& device, Cfg& cfg) {
    return WhilePolled(device, analyser_.connection, [&] { return device.SetDeviceCfg(cfg); });
  }

  PolledInstrument analyser_;
};
