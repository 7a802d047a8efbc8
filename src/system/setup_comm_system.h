#pragma once

#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "tools/progress.h"
#include "tools/xml/xml_document.h"

// Checks the serial lines of a configuration before they are put to work, also those behind a UDP
// converter: settles the speed of each, looks for its devices, and sets those that answer at
// another speed to it. It has drivers of its own, so the driver tree must be stopped.
//
// Loaded once and started once, by one thread at a time.
class QDSetupCommSystem {
 public:
  struct QDSetupConnectionWarning {
    enum Reason { kSilent, kNoLine, kSharedStation, kOtherSpeed };

    Reason reason;
    QDWString deviceId;
    QDWString deviceName;
    int driverIndex;  // in the catalogue
    QDWString connectionName;
    int baudRate;         // of the line
    int formerBaudRate;   // until this check
    bool canSetBaudRate;  // true makes it an error, which another check may find gone
  };

  QDSetupCommSystem();
  virtual ~QDSetupCommSystem();

  // Takes the lines of the node "CommSystem", which outlives Start: all, or those of these ids.
  // Always true.
  bool LoadCfg(XmlNode* node, const std::set<QDWString>* ids = nullptr);
  // Checks all lines side by side. At the end this thread writes "ComBaudRate" into the nodes of
  // the serial ones, and all ports are closed. After a cancel nobody is looked for any more, but
  // who works on a line whose speed is being changed still gets the new one.
  void Start(QDProgress* progress);
  void Reset();

  // Whether Start has changed a node.
  bool HasNewRates() const { return has_new_rates_; }
  int WarningsSize() const { return static_cast<int>(warnings_.size()); }
  const QDSetupConnectionWarning* Warning(int index) const { return &warnings_[index]; }
  // Any thread. What is wrong with several sensors of a group is told once.
  void AddWarning(QDSetupConnectionWarning warning);

 private:
  class QDSetupConnection;

  std::vector<std::unique_ptr<QDSetupConnection>> connections_;
  bool has_new_rates_ = false;
  std::mutex mutex_;  // guards the warnings while the lines are checked
  std::vector<QDSetupConnectionWarning> warnings_;
};
