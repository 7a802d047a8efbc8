#pragma once

#include <cmath>

#include "driversupport/driver_variable.h"
#include "driversupport/logged/logger_data.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"
#include "tools/format.h"

// A driver called "Dev" on a machine of its own.
template <typename Driver>
class OutsideTest : public testing::Test {
 protected:
  // What `elements` say counts before the rest.
  void Load(const std::string& elements, const std::string& variables = "") {
    XmlDocument document;
    EXPECT_TRUE(document.Parse(("<Device>" + elements +
                                "<Id>1</Id><Name>Dev</Name><STDPath>C:\\data\\</STDPath>"
                                "<variables>" +
                                variables + "</variables></Device>")
                                   .c_str()));
    EXPECT_TRUE(device_.LoadCfg(*document.Root()));
  }
  void Halt() {
    device_.Stop();
    EXPECT_TRUE(WaitFor([&] { return device_.Stopped(); }));
  }

  // NaN when it has no value.
  static double Read(const wchar_t* code) {
    QDDriverVariable variable(QDFormat(L"Dev.%s", code));
    QDValue value;
    return variable.Lock() && variable.ReadValue(value) ? value.Numeric() : NAN;
  }
  static bool Becomes(const wchar_t* code, double value) {
    return WaitFor([&] { return Read(code) == value; });
  }
  bool Force(const wchar_t* code, double number) {
    unsigned index = 0;
    QDValue value;
    value.SetNumeric(number);
    return device_.LockVariable(code, index) && device_.SetValue(index, value);
  }
  // A variable's stored values, by the seconds from `from` to their rows.
  static std::map<int, double> History(const wchar_t* code, QDDateTime from, QDDateTime to) {
    QDLoggerInfo wanted;
    wanted.AddVariable(QDFormat(L"Dev.%s", code));
    QDLoggerData data;
    data.Setup(wanted);
    data.SelectData(from, to);
    std::map<int, double> rows;
    for (const auto& record : data.RecordGroup(data.Period())) {
      if (record.IsValid(0)) rows[(record.Time() - from).TotalSeconds()] = record.Value(0);
    }
    return rows;
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  Driver device_;
};
