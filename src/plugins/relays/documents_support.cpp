// The values that the relays' screens show beside the drivers' variables.
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "plugins/relays/documents.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/xml/xml_elements.h"

namespace relay {
namespace {

using Reading = std::optional<double>;

// Nothing without the variable or its value.
Reading Read(QDDriver& driver, const wchar_t* code) {
  Reading reading;
  WithVariable(driver, code, [&](unsigned index, const tagSVariableInfo&) {
    if (QDValue value; driver.ReadValue(index, value)) reading = value.Numeric();
  });
  return reading;
}

// Without a value it shows a dash.
void AppendVariable(std::string& xml, QDDriver& driver, const wchar_t* code,
                    std::optional<int> value) {
  xml += "<variable>";
  AppendElement(xml, "id", JoinDriverVariable(driver.Name(), code));
  xml += value ? Format("<text><textValue><value>%d</value></textValue></text>", *value)
               : "<text><textStr>-</textStr></text>";
  xml += "</variable>";
}

// A channel of an Ostrak or Pelmar.
struct LoggingChannel {
  Reading state, pre_alarm, remote_trip;
  bool reconnects = false;

  bool IsClosed() const { return state == 0 || state == 1; }
  bool IsOpen() const { return state == 2 || state == 3; }
  bool WillReconnect() const { return reconnects && state == 2; }

  Led LedValue() const {
    if (IsClosed() && pre_alarm == 0) return kLedNormal;
    if (IsClosed() && pre_alarm == 1) return kLedPreAlarm;
    if (WillReconnect()) return kLedReconnecting;
    return IsOpen() ? kLedTripped : kLedOff;
  }
  Info InfoValue() const {
    if (IsClosed() && pre_alarm == 1) return kInfoPreAlarm;
    if (WillReconnect()) return kInfoReconnecting;
    return IsOpen() && remote_trip.value_or(0) != 0 ? kInfoRemoteTrip : kNoInfo;
  }
  bool ShowDetectedValue() const { return state == 2 || (state == 3 && remote_trip == 0); }
};

}  // namespace

bool LoggingSupportValues(QDDriver* driver, QDString& xml) {
  auto& relay = static_cast<QDLoggingRelay&>(*driver);
  std::string values;
  for (int n = 1; n <= QDLoggingRelay::kChannels; ++n) {
    LoggingChannel channel;
    if (relay.ChannelType(n - 1) != 0) {
      channel = {Read(relay, Code(L"ST", n)), Read(relay, Code(L"DO", n)),
                 Read(relay, Code(L"RFC", n)), relay.ChannelHasReconnection(n - 1)};
    }
    AppendVariable(values, relay, Code(kLedVar, n), channel.LedValue());
    AppendVariable(values, relay, Code(kInfoVar, n), channel.InfoValue());
    AppendVariable(values, relay, Code(kShowDetectedVar, n), channel.ShowDetectedValue());
  }
  xml.Assign(values);
  return true;
}

bool QuenbySupportValues(QDDriver* driver, QDString& xml) {
  std::string values;
  for (int n = 1; n <= QDDriverDeviceQuenby::kChannels; ++n) {
    AppendVariable(values, *driver, Code(kShowDetectedVar, n),
                   Read(*driver, Code(L"DO", n)) == 1 && Read(*driver, Code(L"AELD", n)) > 0);
  }
  xml.Assign(values);
  return true;
}

bool RastelSupportValues(QDDriver* driver, QDString& xml) {
  auto& relay = static_cast<QDTableRelay&>(*driver);
  const bool reconnecting = relay.DriverType() == kReconnecting;
  const Reading state = Read(relay, reconnecting ? L"ST" : L"DO1");
  const bool tripped = reconnecting ? state >= 2 && state <= 6 : state == 1;
  std::string values;
  AppendVariable(values, relay, kShowDetectedVar, tripped && Read(relay, L"AELD") > 0);
  if (reconnecting) {
    const Reading leakage = Read(relay, L"RCTD"), breaker = Read(relay, L"RCTM");
    std::optional<int> total;
    if (leakage && breaker) total = static_cast<int>(*leakage + *breaker);
    AppendVariable(values, relay, kTotalCounterVar, total);
  }
  xml.Assign(values);
  return true;
}

}  // namespace relay
