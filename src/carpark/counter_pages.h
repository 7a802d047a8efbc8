#pragma once

#include <map>

#include "carpark/transfer_dialog.h"

// The pages of the counter's dialog. Each shows its part of the counter when it is created, and
// changes the counter in Write alone.

// Its sensors, and the other counters whose sensors it counts too.
class QDDlgParkingCounterSetupTabSensor : public CounterChoice {
 public:
  enum {
    kSensors = 5022,
    kAdd = 5023,
    kDelete = 5024,
    kIncluded = 5027,
    kInclude = 5028,
    kExclude = 5029,
    kOthers = 5030,
  };

  QDDlgParkingCounterSetupTabSensor(XmlNode& counter, const XmlDocument& document);
  bool OnInitDialog() override;
  void SetZoneWithoutSensors(bool without);
  void Write();

 private:
  void OnAdd();
  void OnDelete();
  void UpdateDelete() { EnableDlgItem(kDelete, List(kSensors).GetSelectedCount() > 0); }

  XmlNode& counter_;
};

// A page whose items are the channels of the document's "galdors".
class ChannelPage : public TransferDialog {
 protected:
  struct Channel {
    QDWString module_id, module_name;
    int number;
    bool both_ways;
    int seconds = 10;  // to cross a zone
  };
  struct Order {
    int column = 0;
    bool descending = false;
  };

  ChannelPage(const ui::Template& table, std::span<const Transfer> transfers, XmlNode& counter,
              const XmlDocument& document);

  void AddRow(int list, size_t item) override;
  // The module's column, and the channel's.
  void AddColumns(int list);
  void AddAllRows(int list);
  // The item of an input, output or crossing zone; one that no list has when it is not offered.
  size_t ItemOf(const XmlNode& entry) const;
  void Sort(int list, Order order);
  XmlNode& AppendEntry(XmlNode& parent, const wchar_t* tag, size_t item) const;

  XmlNode& counter_;
  std::vector<Channel> channels_;
};

// The detectors at the entrances and exits of a zone without sensors.
class QDDlgParkingCounterSetupTabInOut : public ChannelPage {
 public:
  enum {
    kFree = 5041,
    kInputs = 5043,
    kToInputs = 5044,
    kFromInputs = 5045,
    kOutputs = 5047,
    kToOutputs = 5048,
    kFromOutputs = 5049,
  };

  QDDlgParkingCounterSetupTabInOut(XmlNode& counter, const XmlDocument& document);
  bool OnInitDialog() override;
  void Write();

 private:
  void OnMoved(const Transfer& transfer, const std::vector<size_t>& items) override;
  void OnHeader(const ui::Notice& notice);

  std::map<int, Order> orders_;  // by list
};

// The detectors of cars that are on their way to a place.
class QDDlgParkingCounterSetupTabZones : public ChannelPage {
 public:
  enum { kFree = 5070, kZones = 5071, kAdd = 5072, kRemove = 5073 };
  static constexpr int kTimeColumn = 2;

  QDDlgParkingCounterSetupTabZones(XmlNode& counter, const XmlDocument& document);
  bool OnInitDialog() override;
  void Write();

 private:
  void AddRow(int list, size_t item) override;
  bool OnEdit(const ui::Notice& notice);
  bool OnEdited(const ui::Notice& notice);
};
