#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <thread>

#include "driversupport/logged/logger_data.h"
#include "driversupport/parking/cadwel.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/direct_line.h"
#include "testing/simulated_car_park.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_testing.h"

// A line straight to a simulated bus, on which nothing takes time: not even silence.
class InstantLine : public DirectLine {
 public:
  explicit InstantLine(SimulatedParkingBus& bus) : bus_(bus) {}

  void DoTransaction(QDDeviceTransaction& frame, bool) override {
    const Bytes reply = bus_.Answer({frame.Request(), frame.Request() + frame.RequestLength()});
    if (reply.empty()) return frame.SetState(QDDeviceTransaction::kTimeout);
    frame.Receive(reply.data(), static_cast<int>(reply.size()));
  }
  bool CanDoTransaction() const override { return is_open; }

  bool is_open = true;

 private:
  SimulatedParkingBus& bus_;
};

// A device whose users' requests the test serves.
template <typename Device>
struct Served : Device {
  using Device::request_;
};

// A sensor whose clock the test sets: seconds from noon of 31 March 2024 (UTC).
struct ClockedSensor : Served<QDDriverDeviceCadwel> {
  static QDDateTime At(int seconds) {
    return QDDateTime(2024, 3, 31, 12, 0, 0, 0, 0) + QDDateTimeSpan(0, 0, 0, seconds, 0, 0);
  }
  QDDateTime Now() const override { return At(seconds); }
  int seconds = 0;
};

// Devices of a car park that the test polls itself.
class BusTest : public testing::Test {
 protected:
  using Bus = SimulatedParkingBus;
  static constexpr double kNoValue = -999;

  BusTest() {
    setup_.SetDataPath(L"C:\\data\\");
    setup_.SetCfgPath(L"C:\\plant\\");
  }

  static XmlDocument Parsed(const std::string& elements) {
    XmlDocument document;
    EXPECT_TRUE(document.Parse(("<main>" + elements + "</main>").c_str()));
    return document;
  }
  // Its name and id are a "D" and its address.
  static void Configure(QDDriver& device, int address, const std::string& elements = "") {
    const std::string own =
        Format("<Id>D%d</Id><Name>D%d</Name><StNum>%d</StNum>", address, address, address);
    EXPECT_TRUE(device.LoadCfg(*Parsed(own + elements).Root()));
  }
  void Start(QDDriver& device, Bus::Kind kind, int address, const std::string& elements = "") {
    bus_.Add(kind, address);
    Configure(device, address, elements);
    device.Start();
  }

  // Gives what the device has sent.
  std::string Pass(QDDriver& device) {
    bus_.TakeRequests();
    while (device.Work(line_) == 1) continue;
    return bus_.TakeRequests();
  }
  // What the request answers, which the device serves meanwhile. It does nothing else.
  template <typename Device, typename Request>
  static bool Serve(Device& device, QDDriverConnection& line, Request request) {
    const std::jthread polling([&](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        if (!device.request_.Serve(line)) std::this_thread::yield();
      }
    });
    return request();
  }
  // The set-up without its information; "failed" when it cannot be read.
  template <typename Device>
  std::string ReadSetup(Device& device) {
    if (!Serve(device, line_, [&] { return device.GetDeviceCfg(cfg_); })) return "failed";
    std::string text;
    for (const XmlNode* node : cfg_.Document().Root()->Childs()) {
      if (node->Tag() != L"information") text += XmlOf(node);
    }
    return text;
  }
  // What was sent for it; "failed" stands behind it when the device says so.
  template <typename Device>
  std::string WriteSetup(Device& device, const std::string& elements) {
    cfg_.Document() = Parsed(elements);
    bus_.TakeRequests();
    const bool written = Serve(device, line_, [&] { return device.SetDeviceCfg(cfg_); });
    return bus_.TakeRequests() + (written ? "" : " failed");
  }

  static bool Offers(const wchar_t* variable) { return QDDriverVariable(variable).Lock(); }
  static double Read(const wchar_t* name) {
    QDDriverVariable variable(name);
    QDValue value;
    return variable.Lock() && variable.ReadValue(value) ? value.Numeric() : kNoValue;
  }
  static void Force(const wchar_t* name, double number) {
    QDDriverVariable variable(name);
    ASSERT_TRUE(variable.Lock());
    QDValue value;
    value.SetNumeric(number);
    variable.SetValue(value);
  }
  static tagSVariableValueInfo Info(const wchar_t* name) {
    QDDriverVariable variable(name);
    tagSVariableValueInfo info;
    EXPECT_TRUE(variable.Lock());
    variable.ValueInfo(info);
    return info;
  }
  // The rows between two times of ClockedSensor, each with its time and ended by ";".
  static std::string History(std::initializer_list<const wchar_t*> variables, int from, int to) {
    QDLoggerInfo info;
    for (const wchar_t* name : variables) info.AddVariable(name);
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(ClockedSensor::At(from), ClockedSensor::At(to));
    std::string rows;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      rows += Format("%d:", (record.Time() - ClockedSensor::At(0)).TotalSeconds());
      for (unsigned i = 0; i < variables.size(); ++i) {
        rows += record.IsValid(i) ? (std::ostringstream() << " " << record.Value(i)).str() : " -";
      }
      rows += ";";
    }
    return rows;
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  Bus bus_;
  InstantLine line_{bus_};
  QDDriverDevice::QDDeviceCfg cfg_;
};
