#pragma once

#include <gtest/gtest.h>

#include "core/main_cfg.h"
#include "driversupport/device.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"

// What tests of documents share. Documents are asked for through the registry, for a screen of 96
// dots an inch; one that is refused comes back empty, a damaged one fails the test.
XmlDocument ScreenOf(QDDriver& driver, const wchar_t* type = L"TEXT");
XmlDocument SelectionOf(QDDriver& driver, uint32_t mask, const wchar_t* discriminator = L"");

// The nodes of that tag, however deep, in order.
std::vector<const XmlNode*> All(const XmlNode& node, const wchar_t* tag);
// The first value or bar that shows the variable of this code, or null.
const XmlNode* ControlOf(const XmlDocument& screen, const wchar_t* code);
// "-184 184-207 ...": the zones of a value or bar.
std::string Zones(const XmlNode* control);
// "VI1 AE DAY.XDCT@Peak:AE ": what the single checks offer, without the device's name.
std::string Offered(const XmlDocument& selection);
// A document, or a part of it, in one line. Layouts are H[...] and V[...], gaps their sizes, and
// controls "size:tag(texts variables layouts)": "H[-3 40:label(#126 ( A )) 60:value(AI1)]".
std::string Outline(const XmlNode& node);

// An installation with one device of that type, "Meter" with the id 2, as station 1 of a simulated
// Modbus/TCP line; some types are on that line by themselves. Fill `unit`, then Start.
class PluginPlant {
 public:
  // `more` is XML for the device's node.
  explicit PluginPlant(const wchar_t* type, const std::string& more = "");
  ~PluginPlant();

  // Returns when the device has that status.
  void Start(int status = kStatusCommunicating);
  // As the program does it: saves the configuration, and makes the drivers anew of the file.
  void Restart();

  // Nothing reaches the unit any more.
  void CutLine() { line_.Close(); }

  QDDriver& Driver() const;
  QDDriverDevice& Device() const;
  // "Name=V Decimals=1 ": the texts below a node of the configuration.
  std::string Stored(const wchar_t* path) const;
  // A tariff of the configuration folder, or at another path, with the hours "Peak" and "Valley".
  void WriteTariff(const wchar_t* path = L"C:\\Cfg\\Day.XDCT") const;

  TemporaryRoot root;
  QDMeridaneSetup setup;
  QDMainCfg configuration;
  SimulatedModbusUnit unit{1};

 private:
  void Load();

  SimulatedLine line_{kModbusTcp};
  QDCommSystem system_;
};

// A driver of that type, or of each of the catalogue, if its plug-in has documents; named "A&B
// <1>". It is never polled, has all its options, and seems to communicate. Needs a set-up and a
// main configuration.
void WithDriverOf(const wchar_t* type, const std::function<void(QDDriver& driver)>& use);
void ForEachTypeWithDocuments(const std::function<void(QDDriver& driver)>& use);
// Its screens, and its selections for every kind of use.
std::vector<XmlDocument> AllDocuments(QDDriver& driver);
