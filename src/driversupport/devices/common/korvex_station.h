#pragma once

#include <string>
#include <string_view>

#include "driversupport/transactions/korvex_transaction.h"

class QDDriverConnection;
class TransformerCfg;

// An instrument that speaks Korvex at a station of a connection, for the length of one piece of
// work on the polling thread. False is always that it did not answer as asked.
class KorvexStation {
 public:
  static constexpr int kRates[] = {2400, 4800, 9600, 19200};

  KorvexStation(QDDriverConnection& connection, int station)
      : connection_(connection), station_(station) {}

  // Modbus/TCP does not.
  static bool CarriesKorvex(const QDDriverConnection& connection);

  // A question whose answer has so many characters of data.
  bool Ask(const std::string& command, int characters);
  // A question for what is written back, or decides what is written: see ReadAlikeTwice.
  bool AskToWriteBack(const std::string& command, int characters);
  // A question whose answer may have any number.
  bool Ask(const std::string& command);
  // Asks for a run of values behind four characters: one each when `single`, else eight.
  bool ReadValues(const char* command, int address, int count, bool single);
  // A command that is acknowledged.
  bool Order(const std::string& command);
  // Whether the answer to the last command was no acknowledgement. It tells no reason.
  bool AnsweredWithError() const { return reply_.State() == QDDeviceTransaction::kException; }
  bool Lacks() const { return AnsweredWithError(); }
  // Four characters: the model and its version.
  bool AskVersion() { return Ask("VER", 4); }

  // The data of the last answer, from 0 on.
  std::string_view Text(int at, int count) const;
  int Number(int at, int count) const;
  // The last answer from its "$" on, as far as it stands before the checksum.
  std::string_view Reply() const;

  bool ReadTransformers(TransformerCfg& cfg);
  bool WriteTransformers(const TransformerCfg& cfg);
  // Gives it a station (below 1: the present one) and a speed of kRates (0: the present one).
  // `restarted` tells whether there was anything to change.
  bool WriteLineSettings(int station, int baud, bool& restarted);

  // Of the instruments that are polled in Modbus, and speak one protocol at a time. False where
  // the connection carries no Korvex.

  bool SelectKorvex();
  bool SelectModbus();
  // Switches it to Korvex, unless it answers there.
  bool Enter();

 private:
  bool Exchange();

  QDDriverConnection& connection_;
  const int station_;
  QDKorvexTransaction reply_;
  std::string_view received_;  // in `reply_`
};
