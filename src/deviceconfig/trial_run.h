#pragma once

#include "driversupport/driver.h"
#include "tools/progress.h"

// Tries out a driver that needs no line, on the worker of a progress dialog.
struct TrialRun {
  // The bar moves on by one in each round.
  static constexpr int kRounds = 10;

  int round_ms;
  // Asked again and again while the driver runs.
  bool (*answers)(QDDriver& driver);

  // Makes the driver of the node, and lets it run until it answers (true), the user cancels or the
  // rounds are over. It is gone afterwards.
  bool Run(const XmlNode& node, QDProgress& progress, int first_position = 0) const;
  // Runs it as all that the bar shows.
  bool Check(const XmlNode& node, QDProgress& progress) const;
};
