#pragma once

#include "driversupport/devices/common/korvex_station.h"
#include "driversupport/devices/quality/analyser_passwords.h"
#include "driversupport/devices/quality/file_transfer.h"
#include "tools/dates/date_time.h"

// A quality analyser at a station of a connection, for the length of one piece of work on the
// polling thread. Its commands are Korvex ones with a password in front. False is always that it
// did not answer as asked.
class AnalyserStation {
 public:
  static constexpr int kTries = 3;

  AnalyserStation(QDDriverConnection& connection, int station, AnalyserPasswords passwords,
                  TransferState& transfer)
      : connection_(connection),
        korvex_(connection, station),
        station_(station),
        passwords_(std::move(passwords)),
        transfer_(transfer) {}

  // A question, with the read password.
  bool Ask(const std::string& command) { return korvex_.Ask(passwords_.read + command); }
  // A command that is acknowledged, with the write password.
  bool Order(const std::string& command, int tries = 1);
  // The last answer from its "$" on, as far as it stands before the checksum.
  std::string_view Reply() const { return korvex_.Reply(); }
  // Whether it has the field, and the field's hexadecimal digits as a number.
  bool Has(size_t at, size_t digits) const { return Reply().size() >= at + digits; }
  int32_t Hex(size_t at, int digits) const;
  // The two decimal digits there.
  int Decimal(size_t at) const;
  // A time as "31/12/24 23:59:59"; invalid when it is none of our calendar.
  QDDateTime Time(size_t at) const;

  const AnalyserPasswords& Passwords() const { return passwords_; }
  // Takes the analyser's own.
  bool ReadPassword(int tries = kTries);
  // True when the analyser has taken them.
  bool WritePasswords(const AnalyserPasswords& passwords);

  // Invalid without an answer, too.
  QDDateTime ReadClock();
  bool SendClock(const QDDateTime& time);
  // Sets the clock to the present time in UTC, unless what it showed is near enough.
  void CorrectClock(const QDDateTime& shown);
  // Puts its two capture records back, where they are not. False when they cannot be read.
  bool ResetCaptures();
  // A station (below 1: the present one), and a speed (0: the present one).
  bool WriteLineSettings(int station, int baud);

  // Asks for a transfer, with the read password, and leaves the analyser time to begin it. When it
  // is true, one of the next two follows.
  bool Announce(const std::string& command);
  TransferResult ReceiveFile(std::string& file);
  TransferResult SendFile(const wchar_t* path, const char* name);
  // Has it work by the set-up file that it was sent.
  bool ApplySetup();

 private:
  bool Acknowledges(const std::string& text);

  QDDriverConnection& connection_;
  KorvexStation korvex_;
  const int station_;
  AnalyserPasswords passwords_;
  TransferState& transfer_;
};
