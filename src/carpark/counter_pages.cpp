#include "carpark/counter_pages.h"

#include "core/ui/select_driver.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/list_controls.h"

using namespace ui;

namespace {

using Sensors = QDDlgParkingCounterSetupTabSensor;
using InOut = QDDlgParkingCounterSetupTabInOut;
using Zones = QDDlgParkingCounterSetupTabZones;
using Transfer = TransferDialog::Transfer;

constexpr SIZE kPageSize{400, 200};
constexpr Traits kNames{.sorted = true, .multiple = true, .noHeader = true};
constexpr Traits kChannels{.multiple = true};
constexpr Traits kForth{.image = 193}, kBack{.image = 192};

constexpr Control kSensorControls[] = {
    {5020, kGroupBox},
    {5021, kLabel},
    {Sensors::kSensors, kList, {}, kNames},
    {Sensors::kAdd, kImageButton, Text(378), {.image = 152}},
    {Sensors::kDelete, kImageButton, Text(380), {.image = 153}},
    {5025, kGroupBox},
    {5026, kLabel},
    {Sensors::kIncluded, kList, {}, kNames},
    {Sensors::kInclude, kImageButton, {}, {.image = 194}},
    {Sensors::kExclude, kImageButton, {}, {.image = 195}},
    {5031, kLabel, Text(487)},
    {Sensors::kOthers, kList, {}, kNames},
};
constexpr Transfer kSensorTransfers[] = {
    {Sensors::kOthers, Sensors::kInclude, Sensors::kIncluded},
    {Sensors::kIncluded, Sensors::kExclude, Sensors::kOthers},
};

constexpr Control kInOutControls[] = {
    {5040, kLabel},
    {InOut::kFree, kList, {}, kChannels},
    {InOut::kToInputs, kImageButton, {}, kForth},
    {InOut::kFromInputs, kImageButton, {}, kBack},
    {5042, kLabel, Text(34033)},
    {InOut::kInputs, kList, {}, kChannels},
    {InOut::kToOutputs, kImageButton, {}, kForth},
    {InOut::kFromOutputs, kImageButton, {}, kBack},
    {5046, kLabel, Text(34034)},
    {InOut::kOutputs, kList, {}, kChannels},
};
constexpr Transfer kInOutTransfers[] = {
    {InOut::kFree, InOut::kToInputs, InOut::kInputs, false},
    {InOut::kFree, InOut::kToOutputs, InOut::kOutputs, false},
    {InOut::kInputs, InOut::kFromInputs, InOut::kFree},
    {InOut::kOutputs, InOut::kFromOutputs, InOut::kFree},
};
constexpr struct {
  int list;
  const wchar_t *group, *entry;
} kDetectors[] = {{InOut::kInputs, L"inputs", L"input"}, {InOut::kOutputs, L"outputs", L"output"}};

constexpr Control kZoneControls[] = {
    {5058, kLabel, Text(34036)},
    {Zones::kFree, kList, {}, kChannels},
    {Zones::kAdd, kImageButton, {}, kForth},
    {Zones::kRemove, kImageButton, {}, kBack},
    {5059, kLabel, Text(34037)},
    {Zones::kZones, kEditableList, {}, kChannels},
};
constexpr Transfer kZoneTransfers[] = {
    {Zones::kFree, Zones::kAdd, Zones::kZones},
    {Zones::kZones, Zones::kRemove, Zones::kFree},
};

constexpr int kChannelsEachWay = 4;

}  // namespace

Sensors::QDDlgParkingCounterSetupTabSensor(XmlNode& counter, const XmlDocument& document)
    : CounterChoice({kPageSize, kChildPage, kSensorControls}, nullptr, kSensorTransfers, document,
                    counter.Value(L"id")),
      counter_(counter) {
  OnClick(kAdd, &Sensors::OnAdd);
  OnClick(kDelete, &Sensors::OnDelete);
  OnItem(kSensors, &Sensors::UpdateDelete);
}

bool Sensors::OnInitDialog() {
  for (const XmlNode* sensor : ChildrenAt(&counter_, L"sensors")) {
    List(kSensors).InsertItem(-1, sensor->Value());
  }
  UpdateDelete();
  ShowChoice(kOthers, kIncluded, Referred(ChildrenAt(&counter_, L"counterSensors")));
  Arrange(*this,
          Row{Box(5020, {LabelAbove(5021, kSensors), Row{Put(kAdd), Put(kDelete)}}),
              Box(5025, {Sized(60, LabelAbove(5026, kIncluded)), Row{Put(kInclude), Put(kExclude)},
                         Sized(40, LabelAbove(5031, kOthers))})});
  return true;
}

void Sensors::SetZoneWithoutSensors(bool without) {
  SetDlgItemText(5021, QDLoadString(without ? 34043_text : 34042_text));
  SetDlgItemText(5026, QDLoadString(without ? 34044_text : 34032_text));
}

void Sensors::OnAdd() {
  CListCtrl& list = List(kSensors);
  const QDSelectDriver::Names types{driver_type::kCadwel};
  QDSelectDriver::Names listed, chosen;
  for (int row = 0; row < list.GetItemCount(); ++row) listed.push_back(list.GetItemText(row));
  if (!QDSelectDriver::SelectMultiDriver(GetParent(), chosen, &types, &listed)) return;
  for (const QDWString& name : chosen) {
    if (list.FindItem(name) < 0) list.InsertItem(-1, name);
    changed_ = true;
  }
}

void Sensors::OnDelete() {
  CListCtrl& list = List(kSensors);
  if (!Confirm(GetParent(), 34063_text)) return;
  std::vector<int> rows;
  for (int row = -1; (row = list.GetNextSelected(row)) >= 0;) rows.insert(rows.begin(), row);
  for (const int row : rows) list.DeleteItem(row);
  changed_ = true;
  UpdateDelete();
}

void Sensors::Write() {
  XmlNode& sensors = Emptied(counter_, L"sensors");
  for (int row = 0; row < List(kSensors).GetItemCount(); ++row) {
    sensors.NewChild(L"sensor")->SetValue(List(kSensors).GetItemText(row));
  }
  Refer(Emptied(counter_, L"counterSensors"), L"counterSensor", ItemsOf(kIncluded));
}

ChannelPage::ChannelPage(const Template& table, std::span<const Transfer> transfers,
                         XmlNode& counter, const XmlDocument& document)
    : TransferDialog(table, nullptr, transfers), counter_(counter) {
  for (const XmlNode* module : ChildrenAt(document.Root(), L"galdors", L"galdor")) {
    const bool both_ways = IsTrue(*module, L"bothWay");
    for (int number = 1; number <= kChannelsEachWay * (both_ways ? 2 : 1); ++number) {
      channels_.push_back({module->Value(L"id"), module->Value(L"name"), number, both_ways});
    }
  }
}

void ChannelPage::AddRow(int list, size_t item) {
  const Channel& channel = channels_[item];
  QDWString text = QDFormat(QDLoadString(34064), channel.number);
  if (channel.both_ways) {
    const int way = channel.number <= kChannelsEachWay ? 34624_text : 34625_text;
    text += QDFormat(L" (%s )", QDLoadString(way).Text());
  }
  const int row = List(list).InsertItem(-1, channel.module_name, -1, static_cast<LPARAM>(item));
  List(list).SetItemText(row, 1, text);
}

void ChannelPage::AddColumns(int list) {
  List(list).InsertColumn(0, QDMeridaneSetup::Get().DriverName(driver_type::kGaldor), 0);
  List(list).InsertColumn(1, QDLoadString(34065), 0);
}

void ChannelPage::AddAllRows(int list) {
  for (size_t item = 0; item < channels_.size(); ++item) AddRow(list, item);
}

size_t ChannelPage::ItemOf(const XmlNode& entry) const {
  const auto is_it = [&](const Channel& channel) {
    return channel.module_id == entry.Value(L"fennickId") &&
           channel.number == ReadInt(entry.Value(L"fennickInput"));
  };
  return std::ranges::find_if(channels_, is_it) - channels_.begin();
}

void ChannelPage::Sort(int list, Order order) {
  List(list).SortItems([&](LPARAM first, LPARAM second) {
    if (order.descending) std::swap(first, second);
    const int by_name = CompareNoCase(channels_[first].module_name, channels_[second].module_name);
    const int by_number = channels_[first].number - channels_[second].number;
    if (order.column == 0) return by_name ? by_name : by_number;
    return by_number ? by_number : by_name;
  });
}

XmlNode& ChannelPage::AppendEntry(XmlNode& parent, const wchar_t* tag, size_t item) const {
  XmlNode& entry = *parent.NewChild(tag);
  entry.SetValue(L"fennickId", channels_[item].module_id);
  entry.SetValue(L"fennickInput", channels_[item].number);
  return entry;
}

InOut::QDDlgParkingCounterSetupTabInOut(XmlNode& counter, const XmlDocument& document)
    : ChannelPage({kPageSize, kChildPage, kInOutControls}, kInOutTransfers, counter, document),
      orders_{{kFree, {}}, {kInputs, {}}, {kOutputs, {}}} {
  for (const auto& [list, order] : orders_) On(Event::kHeader, list, &InOut::OnHeader);
}

bool InOut::OnInitDialog() {
  for (const auto& [list, order] : orders_) AddColumns(list);
  AddAllRows(kFree);
  for (const auto& kind : kDetectors) {
    for (const XmlNode* entry : ChildrenAt(&counter_, kind.group, kind.entry)) {
      MoveItem(ItemOf(*entry), kFree, kind.list);
    }
  }
  for (const auto& [list, order] : orders_) Sort(list, order);
  UpdateButtons();
  const Column chosen{Row{MoveButtons(kToInputs, kFromInputs), LabelAbove(5042, kInputs)},
                      Row{MoveButtons(kToOutputs, kFromOutputs), LabelAbove(5046, kOutputs)}};
  Arrange(*this, Row{Sized(46, LabelAbove(5040, kFree)), chosen});
  return true;
}

void InOut::OnMoved(const Transfer& transfer, const std::vector<size_t>&) {
  Sort(transfer.to, orders_[transfer.to]);
}

void InOut::OnHeader(const Notice& notice) {
  Order& order = orders_[notice.id];
  order = {notice.column, order.column == notice.column && !order.descending};
  Sort(notice.id, order);
}

void InOut::Write() {
  for (const auto& kind : kDetectors) {
    XmlNode& group = Emptied(counter_, kind.group);
    for (const size_t item : ItemsOf(kind.list)) AppendEntry(group, kind.entry, item);
  }
}

Zones::QDDlgParkingCounterSetupTabZones(XmlNode& counter, const XmlDocument& document)
    : ChannelPage({kPageSize, kChildPage, kZoneControls}, kZoneTransfers, counter, document) {
  On(Event::kEdit, kZones, &Zones::OnEdit);
  On(Event::kEdited, kZones, &Zones::OnEdited);
}

bool Zones::OnInitDialog() {
  for (const int list : {kFree, kZones}) AddColumns(list);
  List(kZones).InsertColumn(kTimeColumn, QDLoadString(666) += L" (s)", 0);
  AddAllRows(kFree);
  for (const XmlNode* zone : ChildrenAt(&counter_, L"crossingZones", L"crossingZone")) {
    const size_t item = ItemOf(*zone);
    if (List(kFree).FindItemData(static_cast<LPARAM>(item)) < 0) continue;
    if (zone->Node(L"time")) channels_[item].seconds = ReadInt(zone->Value(L"time"));
    MoveItem(item, kFree, kZones);
  }
  for (const int list : {kFree, kZones}) Sort(list, {});
  UpdateButtons();
  Arrange(*this, Row{Sized(42, LabelAbove(5058, kFree)), MoveButtons(kAdd, kRemove),
                     LabelAbove(5059, kZones)});
  return true;
}

void Zones::AddRow(int list, size_t item) {
  ChannelPage::AddRow(list, item);
  if (list != kZones) return;
  List(list).SetItemText(List(list).GetItemCount() - 1, kTimeColumn,
                         QDFormat(L"%d", channels_[item].seconds));
}

// Refuses the list's own field, which takes any text.
bool Zones::OnEdit(const Notice& notice) {
  constexpr int kDigits = 3;
  if (notice.column == kTimeColumn) {
    Item<CEditableList>(kZones).EditSubItem(notice.item, kTimeColumn, true, kDigits);
  }
  return true;
}

bool Zones::OnEdited(const Notice& notice) {
  if (!*notice.text) return false;
  channels_[List(kZones).GetItemData(notice.item)].seconds = ReadInt(notice.text);
  changed_ = true;
  return true;
}

void Zones::Write() {
  XmlNode& zones = Emptied(counter_, L"crossingZones");
  for (const size_t item : ItemsOf(kZones)) {
    AppendEntry(zones, L"crossingZone", item).SetValue(L"time", channels_[item].seconds);
  }
}
