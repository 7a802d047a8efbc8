#include "driversupport/devices/quality/analyser_station.h"

#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/common/modbus_station.h"
#include "platform/system/text/text.h"
#include "tools/hex.h"

namespace {

constexpr size_t kBody = 3;            // behind "$" and the station
constexpr int kBeforeTransfer = 1000;  // milliseconds

}  // namespace

bool AnalyserStation::Acknowledges(const std::string& text) {
  return korvex_.Ask(text) && Reply().substr(kBody).starts_with("ACK");
}

bool AnalyserStation::Order(const std::string& command, int tries) {
  return Attempt(tries, [&] { return Acknowledges(passwords_.write + command); });
}

int32_t AnalyserStation::Hex(size_t at, int digits) const {
  return Has(at, digits) ? HtoL(Reply().data() + at, digits) : 0;
}

int AnalyserStation::Decimal(size_t at) const {
  return Has(at, 2) ? DtoL(Reply().data() + at, 2) : 0;
}

QDDateTime AnalyserStation::Time(size_t at) const {
  constexpr int kLastYear = 87;  // of this century
  const auto field = [&](int n) { return Decimal(at + 3 * n); };
  const auto within = [&](int n, int most) { return field(n) >= 0 && field(n) <= most; };
  if (!within(2, 99) || !within(3, 23) || !within(4, 59) || !within(5, 59)) return {};
  const int year = field(2) + (field(2) <= kLastYear ? 2000 : 1900);
  return {year, field(1), field(0), field(3), field(4), field(5), 0, 0};
}

bool AnalyserStation::ReadPassword(int tries) {
  constexpr int kCharacters = 23;  // eight bytes in hexadecimal, set apart
  const std::string command = AnalyserAccessCode() + "PAS";
  if (!Attempt(tries, [&] { return korvex_.Ask(command, kCharacters); })) return false;
  std::string both;
  for (size_t i = 0; i < 2 * AnalyserPasswords::kLength; ++i) {
    both += static_cast<char>(Hex(kBody + 3 * i, 2));
  }
  passwords_ = {both.substr(0, AnalyserPasswords::kLength),
                both.substr(AnalyserPasswords::kLength)};
  return true;
}

bool AnalyserStation::WritePasswords(const AnalyserPasswords& passwords) {
  if (!Order("WPS" + passwords.read + passwords.write)) return false;
  // The former passwords no longer work, even if the analyser does not tell the new ones.
  passwords_ = passwords;
  ReadPassword();
  return true;
}

QDDateTime AnalyserStation::ReadClock() {
  constexpr int kCharacters = 17;
  return korvex_.Ask(passwords_.read + "RCL", kCharacters) ? Time(kBody) : QDDateTime();
}

bool AnalyserStation::SendClock(const QDDateTime& time) {
  return Order(Format("WCL%02d/%02d/%04d %02d:%02d:%02d", time.Day(), time.Month(), time.Year(),
                      time.Hour(), time.Minute(), time.Second()),
               kTries);
}

void AnalyserStation::CorrectClock(const QDDateTime& shown) {
  constexpr int kTolerance = 30;  // seconds
  const QDDateTime now = QDDateTime::UTC();
  if (!shown.Valid() || std::abs(int64_t{shown.Seconds()} - now.Seconds()) > kTolerance) {
    SendClock(now);
  }
}

bool AnalyserStation::ResetCaptures() {
  const std::string reset = "00/00/92/00:00:00 0000 00/00/92/00:00:00 0000";
  for (const char* letter : {"D", "A"}) {
    if (!Ask(std::string("RC") + letter)) return false;
    if (!Reply().substr(kBody).starts_with(reset)) Order("WC" + (letter + reset), kTries);
  }
  return true;
}

bool AnalyserStation::WriteLineSettings(int station, int baud) {
  constexpr int kCharacters = 13, kRateAt = 8;
  const std::string line = passwords_.read + "RRS";
  if (!Attempt(kTries, [&] { return korvex_.AskToWriteBack(line, kCharacters); })) return false;
  // The first four digits of the speed.
  const std::string present(Reply().substr(kRateAt, 4));
  std::string rate = baud == 0 ? present : std::to_string(baud).substr(0, 4);
  if (rate == present && station < 1) return true;
  if (rate != "9600" && rate != "3840") rate = "1920";
  return Order(Format("WRS%02d081", station < 1 ? station_ : station) + rate + rate, kTries);
}

bool AnalyserStation::Announce(const std::string& command) {
  transfer_.running = true;
  if (transfer_.cancelled || !Acknowledges(passwords_.read + command)) {
    transfer_.running = false;
    return false;
  }
  connection_.Pause(kBeforeTransfer);
  return true;
}

TransferResult AnalyserStation::ReceiveFile(std::string& file) {
  const TransferResult result =
      QDJandorFileReceiver(connection_, transfer_.cancelled).Receive(file);
  transfer_.running = false;
  return result;
}

TransferResult AnalyserStation::SendFile(const wchar_t* path, const char* name) {
  const TransferResult result = QDJandorFileSender(connection_).Send(path, name);
  transfer_.running = false;
  return result;
}

bool AnalyserStation::ApplySetup() {
  constexpr int kAfterTransfer = 1000, kBetweenTries = 500;
  int pause = kAfterTransfer;
  return Attempt(kTries, [&] {
    connection_.Pause(std::exchange(pause, kBetweenTries));
    return Order("AST");
  });
}
