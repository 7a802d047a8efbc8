#include "driversupport/parking/bus_device.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/common/modbus_station.h"
#include "driversupport/devices/common/model_tables.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace bus_command;

namespace {

constexpr int kRateAttempts = 3;

// 0 for a speed that the bus does not have.
int RateCommand(int baud) {
  return baud == 4800    ? kSet4800Baud
         : baud == 9600  ? kSet9600Baud
         : baud == 19200 ? kSet19200Baud
                         : 0;
}

}  // namespace

int Truncated(double value) {
  return std::isnan(value) ? 0 : static_cast<int>(std::clamp<double>(value, INT_MIN, INT_MAX));
}

QDParkingDevice::QDParkingDevice(const Family& family)
    : QDDriverDevice(family.tables.Size()), family_(family) {
  // A place whose sensor is given up is no longer free: a floor must not be full because its bus is
  // silent for some seconds.
  silence_.SetAttempts({.on_silent_line = 3});
  for (int i = 0; i < family.tables.Size(); ++i) SetVariable(i, family.tables.MakeVariable(i));
  Variable(L"VDTTM")->SetValue(QDDateTime::LTC().OleDateTime());
  Variable(L"STATUS")->SetValue(kStatusStarting);
}

const wchar_t* QDParkingDevice::Class() const { return family_.tables.Model().type; }

bool QDParkingDevice::Start() {
  SetFlags(family_.tables.Model().flags);
  return QDDriverDevice::Start();
}

int QDParkingDevice::GenerateParkingSetup(std::vector<BYTE>& out) {
  out.push_back(static_cast<BYTE>(StNum() >> 8));
  out.push_back(static_cast<BYTE>(StNum()));
  return 2;
}

const QDParkingDevice::KnownModel* QDParkingDevice::FindModel(int code) const {
  const auto found = std::ranges::find(family_.models, code, &KnownModel::code);
  return found == family_.models.end() ? nullptr : &*found;
}

bool QDParkingDevice::ReadVersion(QDDriverConnection& connection, bool probe) {
  BusStation station = Station(connection);
  if (!station.Send(kIdentify)) return false;
  if (!probe || KeepsProbedModel()) {
    model_ = station.Reply()[0];
    firmware_ = station.Reply()[1];
  }
  if (probe) return true;
  if (!FindModel(model_)) return RefuseModel();
  SetFlags(family_.tables.Model().flags);
  return Identified(connection);
}

bool QDParkingDevice::Identified(QDDriverConnection&) { return true; }

bool QDParkingDevice::CanBaudRateCommunicate(int baud) {
  const int command = RateCommand(baud);
  return command == kSet4800Baud || (command != 0 && KnowsFastRates());
}

bool QDParkingDevice::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                int baud) {
  if (station >= 1 && station != StNum()) return false;
  if (baud == 0) return true;
  return CanBaudRateCommunicate(baud) && SendToAll(connection, [baud](BusStation& one) {
           return Attempt(kRateAttempts, [&] { return one.Send(RateCommand(baud)); });
         });
}

bool QDParkingDevice::IsBehindController(const QDDriverConnection& connection) {
  return std::wstring_view(connection.Class()) == driver_type::kComParking;
}

std::vector<int> QDParkingDevice::Addresses(const QDDriverConnection&) { return {StNum()}; }

bool QDParkingDevice::SendToAll(QDDriverConnection& connection,
                                const std::function<bool(BusStation&)>& send) {
  for (const int address : Addresses(connection)) {
    BusStation station = Station(connection, address);
    if (!send(station)) return false;
  }
  return true;
}

void QDParkingDevice::SetNumber(int index, double value) {
  const CSingleLock lock(&mutex_, TRUE);
  Variable(index)->SetValue(value);
}

double QDParkingDevice::Number(int index) const { return Variable(index)->Value(); }

void QDParkingDevice::AskToForce(int index, double value) {
  QDValue number;
  number.SetNumeric(value);
  SetValue(index, number);
}

bool QDParkingDevice::Settle(const ForcedValue& forced, bool sent) {
  sent ? SetNumber(forced.index, forced.value) : RetryForcedValue(forced);
  return sent;
}

bool QDParkingDevice::ForceBrightness(QDDriverConnection& connection, const ForcedValue& forced) {
  const int percent = std::clamp(Truncated(forced.value), 0, 100);
  const int byte = kLeastBrightness + percent * (kMostBrightness - kLeastBrightness) / 100;
  return Settle(
      forced, SendToAll(connection, [byte](BusStation& one) { return one.SendBrightness(byte); }));
}

int QDParkingDevice::CompletePass() {
  silence_.NoteValues();
  CompleteCycle();
  SetStatus(kStatusCommunicating);
  return kTurnOver;
}

bool QDParkingDevice::Attempts(int steps, QDDriverConnection& connection, QDProgress& progress,
                               const CfgAttempt& attempt) {
  progress.SetRange(0, steps);
  const bool done = Attempt(request_tries_, [&] {
    progress.SetPos(0);
    return !progress.Cancelled() && attempt(connection, progress);
  });
  if (done) progress.SetPos(steps);
  return done;
}

bool QDParkingDevice::GetDeviceCfg(QDDeviceCfg& cfg) {
  const CfgAttempt read = [&](QDDriverConnection& connection, QDProgress& progress) {
    cfg.Create();
    BusStation station = Station(connection);
    return ReadInformation(station, *cfg.Document().Root(), progress);
  };
  return RequestWithProgress(605_text, true, [&](auto& connection, QDProgress& progress) {
    return Attempts(family_.read_steps, connection, progress, read);
  });
}

bool QDParkingDevice::ReadInformation(BusStation& station, XmlNode& root, QDProgress& progress) {
  XmlNode& information = *root.NewChild(L"information");
  information.SetValue(L"name", Name());
  information.SetValue(L"description", Description());
  information.SetValue(L"stNum",
                       QDFormat(family_.width == BusStation::kWide ? L"%04X" : L"%02X", StNum()));
  if (!station.Send(kIdentify)) return false;
  const int model = station.Reply()[0], firmware = station.Reply()[1];
  const KnownModel* known = FindModel(model);
  information.SetValue(L"model", !known        ? L"?"
                                 : known->name ? known->name
                                               : QDMeridaneSetup::Get().DriverName(Class()));
  information.SetValue(L"version", QDFormat(L"%d.%d", firmware / 10, firmware % 10));
  return ReadDeviceCfg(station, model, firmware, root, progress);
}

bool QDParkingDevice::RequestWrite(int steps, const CfgAttempt& attempt) {
  return RequestWithProgress(606_text, false, [&](auto& connection, QDProgress& progress) {
    return Attempts(steps, connection, progress, attempt);
  });
}

bool QDParkingDevice::ReadBrightness(BusStation& station, XmlNode& root) {
  if (!station.Send(kReadBrightness)) return false;
  root.SetValue(L"brightness/value", int{station.Reply()[0]});
  root.SetValue(L"brightness/minValue", kLeastBrightness);
  root.SetValue(L"brightness/maxValue", kMostBrightness);
  return true;
}

int QDParkingDevice::CfgValue(const QDDeviceCfg& cfg, const wchar_t* node) {
  const XmlNode* found = cfg.Document().Node(node);
  return found ? ReadInt(found->Value(L"value", L"-1")) : -1;
}
