#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "events/event_server.h"
#include "support/meridane_setup.h"
#include "testing/idle_driver.h"
#include "testing/temporary_root.h"
#include "tools/guid.h"

// What the tests of events share.

// The id of the n-th event or group of a test.
inline std::string TestId(int n) { return Format("%08X-0000-0000-0000-000000000000", n); }
inline GUID TestGuid(int n) { return {static_cast<uint32_t>(n)}; }

inline std::string EventXml(int n, const std::string& name, const std::string& rest,
                            const std::string& condition = "[Plc.A]==1") {
  return Format("<event><id>%s</id><name>%s</name><condition>%s</condition>%s</event>", TestId(n),
                name, condition, rest);
}

// The texts of all elements of that tag, as they are written.
inline std::vector<std::string> TextsOf(const std::string& xml, const std::string& tag) {
  std::vector<std::string> texts;
  for (size_t at = 0; (at = xml.find('<' + tag + '>', at)) != xml.npos;) {
    at += tag.size() + 2;
    texts.push_back(xml.substr(at, xml.find("</" + tag + '>', at) - at));
  }
  return texts;
}

// The device "Plc": the inputs A and B, which are 0 at first, the output Level, which takes nothing
// above 1000, and the switch Out.
class TestPlc : public IdleDriver {
 public:
  TestPlc() : IdleDriver(4) {
    const auto add = [this]<typename Kind>(int index, const wchar_t* name) {
      SetVariable(index,
                  std::make_unique<Kind>(name, nullptr, kSampleLast, 0, 0, 0, kNotStored, 0, 0));
      Set(name, 0);
    };
    add.operator()<CVariable>(0, L"A");
    add.operator()<CVariable>(1, L"B");
    add.operator()<COutputVariable>(2, L"Level");
    add.operator()<COutputVariable>(kSwitch, L"Out");
    SetName(L"Plc");
  }
  void Set(const wchar_t* name, double value) {
    const CSingleLock lock(&mutex_, TRUE);
    Variable(name)->SetValue(value);
  }
  void Offer(const wchar_t* name, bool offer) {
    offer ? Variable(name)->Enable() : Variable(name)->Disable();
  }
  using IdleDriver::TakeForcedValues;
  bool SetValue(unsigned index, const QDValue& value) override {
    if (!IdleDriver::SetValue(index, value)) return false;
    forced.push_back(value.Numeric());
    if (answers) TakeForcedValues();
    return true;
  }
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override {
    IdleDriver::VariableValueInfo(index, info);
    if (index == kSwitch)
      info.enum_texts = {"<textId>IDS_00607</textId>", "<textId>IDS_00608</textId>"};
    return true;
  }
  bool TakesValue(unsigned, double number) override { return number < 1000; }

  std::vector<double> forced;  // what its outputs were told
  bool answers = true;         // else that does not arrive

 private:
  static constexpr int kSwitch = 3;
};

// An event server whose checks the test makes itself.
struct EventsPlant {
  explicit EventsPlant(int mail_port = kSmtpPort) : server(mail_port) {
    setup.SetCfgPath(L"C:\\Cfg\\");
    setup.SetDataPath(L"C:\\Data\\");
    setup.SetProgramName(L"Meridane");
  }

  // The groups 1 "Heat" and 2 "Power" are always there.
  void Load(const std::string& events, const std::string& time_tables = "") {
    root.Write(L"C:\\Cfg\\default.xeve",
               Format("<main><eventsGroups><g><id>%s</id><name>Power</name></g><g><id>%s</id>"
                      "<name>Heat</name></g></eventsGroups><events>%s</events></main>",
                      TestId(2), TestId(1), events));
    root.Write(L"C:\\Cfg\\default.xtmt", "<main>" + time_tables + "</main>");
    server.LoadCfg();
  }
  void SetMailServer() {
    XmlDocument smtp;
    smtp.Parse("<SMTP><Server>127.0.0.1</Server><From>m@plant</From></SMTP>");
    setup.ReadSmtpSetup(smtp.Root());
  }
  // How many events are active after a check with A at that value.
  int Check(double a, const QDDateTime& now = QDDateTime::LTC()) {
    plc.Set(L"A", a);
    server.CheckEvents(now);
    return server.ActiveEventsCount();
  }
  std::string Ask(bool (QDEventServer::*service)(const QDHttpRequest&, QDHttpResponse&)) {
    QDHttpResponseText response;
    (server.*service)(QDHttpRequest(), response);
    return response.text.Text();
  }
  std::string Notified() { return Ask(&QDEventServer::ProcessHttpServiceEventsNotified); }
  bool Acknowledge(const std::string& id) {
    return server.ProcessHttpServiceAck(("<eventsAck><id>" + id + "</id></eventsAck>").c_str());
  }

  TemporaryRoot root;
  QDMeridaneSetup setup;
  TestPlc plc;
  QDEventServer server;
};
