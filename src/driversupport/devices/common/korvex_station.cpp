#include "driversupport/devices/common/korvex_station.h"

#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/modbus_station.h"
#include "platform/system/text/text.h"

namespace {

constexpr int kTries = 3;
constexpr int kHead = 3, kTail = 3;  // "$" and the station; the checksum and a line feed
constexpr int kAcknowledgement = kHead + 3 + kTail;

// The first four digits of the speed.
std::string RateText(int baud) { return std::to_string(baud).substr(0, 4); }

}  // namespace

bool KorvexStation::CarriesKorvex(const QDDriverConnection& connection) {
  return !dynamic_cast<const QDDriverConnectionModbusTCP*>(&connection) &&
         !dynamic_cast<const QDDriverConnectionGMBTCP*>(&connection);
}

bool KorvexStation::Exchange() {
  connection_.DoTransaction(reply_, true);
  received_ = {reinterpret_cast<const char*>(reply_.Request()),
               static_cast<size_t>(reply_.ReceivedCount())};
  return reply_.State() == QDDeviceTransaction::kComplete;
}

bool KorvexStation::Ask(const std::string& command, int characters) {
  reply_.Command(station_, command.c_str(), kHead + characters + kTail, false);
  return Exchange();
}

bool KorvexStation::AskToWriteBack(const std::string& command, int characters) {
  return ReadAlikeTwice([&] {
    return Ask(command, characters) ? std::optional(std::string(received_)) : std::nullopt;
  });
}

bool KorvexStation::Ask(const std::string& command) {
  reply_.Command(station_, command.c_str(), false);
  return Exchange() && received_.size() >= kHead + kTail;
}

bool KorvexStation::ReadValues(const char* command, int address, int count, bool single) {
  reply_.ReadCommand(station_, command, address, count, single);
  return Exchange();
}

bool KorvexStation::Order(const std::string& command) {
  reply_.Command(station_, command.c_str(), kAcknowledgement, true);
  return Exchange();
}

std::string_view KorvexStation::Text(int at, int count) const {
  return received_.substr(kHead + at, count);
}

int KorvexStation::Number(int at, int count) const {
  return ReadInt(std::string(Text(at, count)).c_str());
}

std::string_view KorvexStation::Reply() const {
  return received_.substr(0, std::max<size_t>(received_.size(), kTail) - kTail);
}

bool KorvexStation::ReadTransformers(TransformerCfg& cfg) {
  if (!AskToWriteBack("RRT", 14)) return false;
  cfg.SetPrimaryVoltage(Number(0, 6));
  cfg.SetSecondaryVoltage(Number(6, 3));
  cfg.SetPrimaryCurrent(Number(9, 5));
  return true;
}

bool KorvexStation::WriteTransformers(const TransformerCfg& cfg) {
  return Order(Format("WRT%06d%03d%05d", cfg.PrimaryVoltage(), cfg.SecondaryVoltage(),
                      cfg.PrimaryCurrent()));
}

bool KorvexStation::WriteLineSettings(int station, int baud, bool& restarted) {
  restarted = false;
  if (!Attempt(kTries, [&] { return AskToWriteBack("RRS", 13); })) return false;
  const std::string present(Text(5, 4));
  std::string rate = baud == 0 ? present : RateText(baud);
  if (rate == present && station < 1) return true;

  if (std::ranges::none_of(kRates, [&](int known) { return RateText(known) == rate; })) {
    rate = RateText(19200);
  }
  const std::string command =
      Format("WRS%02d081%s9600", station < 1 ? station_ : station, rate.c_str());
  const auto write = [&] {
    reply_.Command(station_, command.c_str(), kAcknowledgement, false);
    reply_.AcceptAnyStation();
    return Exchange() && Text(0, 2) == "AC";
  };
  if (!Attempt(kTries, write)) return false;
  // The instrument restarts without an answer.
  for (int i = 0; i < 2; ++i) {
    reply_.Command(station_, "INI", 1, false);
    Exchange();
  }
  restarted = true;
  return true;
}

bool KorvexStation::SelectKorvex() {
  return CarriesKorvex(connection_) &&
         Attempt(kTries, [&] { return ModbusStation(connection_, station_).WriteRegister(0, 0); });
}

bool KorvexStation::SelectModbus() {
  // When only its reply got lost, the instrument is in Modbus already, and does not hear Korvex.
  ModbusStation modbus(connection_, station_);
  const auto is_in_modbus = [&] {
    return modbus.ReadRegisters(0, 1) || modbus.AnsweredWithError();
  };
  return CarriesKorvex(connection_) &&
         Attempt(kTries, [&] { return Ask("MBS", 3) || is_in_modbus(); });
}

bool KorvexStation::Enter() {
  return CarriesKorvex(connection_) && (AskVersion() || SelectKorvex());
}
