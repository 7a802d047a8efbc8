#include "plugins/parking/new_device_dialogs.h"

#include <set>

#include "plugins/common/bus_search.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/hex.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/radio_box.h"

using namespace ui;

namespace {

using Sensor = QDDlgNewModifyCadwel;
using Display = QDDlgNewModifyIlvane;

constexpr FormRow HexadecimalStation(int label, int id, int digits) {
  return EditField(label, Text(283), id, L"StNum", digits).Hexadecimal();
}

constexpr int kModeBox = 8104, kAddressBox = 8117, kCountBox = 8119, kAddressLabels = 5607;
constexpr int kAddressDigits = 4;

constexpr FormRow AddressField(int index) {
  const Traits traits{.limit = kAddressDigits, .readOnly = index == 0};
  return FormRow{
      {Sensor::kAddresses + index, kEdit, {}, traits}, kAddressLabels + index, Numbered(index + 1)}
      .Hexadecimal();
}

constexpr FormRow kSensorRows[] = {
    NameField(5601, Sensor::kName),
    DescriptionField(5603, Sensor::kDescription),
    HexadecimalStation(5604, Sensor::kStation, kAddressDigits),
    {{Sensor::kHandicapped, kCheckBox, Text(33971)}},
    {{kModeBox, kGroupBox, Text(33972)}},
    {{Sensor::kMode, kRadioButton, {}, {.group = true}}},
    {{Run(Sensor::kMode + 1, 2), kRadioButton}},
    {{Sensor::kVirtual, kCheckBox, Text(34022)}},
    {{Sensor::kAddMore, kCheckBox, Text(34421)}},
    {{kAddressBox, kGroupBox, Text(34023)}},
    AddressField(0),
    AddressField(1),
    AddressField(2),
    AddressField(3),
    AddressField(4),
    {{kCountBox, kGroupBox, Text(34422)}},
    {{Sensor::kCount, kComboBox}},
};

// By radio button, each with the colour of its light.
constexpr int kNormal = 0, kReserved = 1;
constexpr struct {
  const wchar_t* stored;
  int text, colour;
} kModes[] = {{L"NORMAL", 714_text, 33975_text},
              {L"RESERVED", 33973_text, 33977_text},
              {L"FORBIDDEN", 33974_text, 33976_text}};

constexpr int kSensorsOnABus = 128;
constexpr int kFewestAdded = 2;

constexpr FormRow kDisplayRows[] = {
    NameField(5601, Display::kName),
    DescriptionField(5603, Display::kDescription),
    HexadecimalStation(8107, Display::kStation, 2),
    FormRow{{Display::kDigits, kComboBox}, 8156, Text(34001)}.Beside(),
};

QDWString Hexadecimal(int address) { return QDFormat(L"%04X", address); }

std::vector<int> FurtherAddresses(const XmlNode& sensor) {
  std::vector<int> addresses;
  for (const XmlNode* address : ChildrenAt(&sensor, L"Addresses", L"Address")) {
    addresses.push_back(ReadInt(address->Value()));
  }
  return addresses;
}

}  // namespace

Sensor::QDDlgNewModifyCadwel(CWnd* parent, XmlNode* device, XmlNode* connection, XmlNode* root)
    : QDDlgChildDeviceCfg({280, kSensorRows}, parent, device, connection, root),
      connection_(*connection),
      root_(*root) {
  for (const int box : {kHandicapped, kVirtual, kAddMore}) OnClick(box, &Sensor::UpdateControls);
}

bool Sensor::OnInitDialog() {
  QDDlgChildDeviceCfg::OnInitDialog();
  CheckDlgButton(kHandicapped, IsTrue(Node(), L"Handicapped"));
  CheckRadio(kMode, kNormal);
  for (int i = 0; i < std::ssize(kModes); ++i) {
    if (Node().Value(L"Mode") == kModes[i].stored) CheckRadio(kMode, i);
  }
  ShowAddresses();
  FillCount();
  UpdateControls();
  return true;
}

LRESULT Sensor::OnNotify(const Notice& notice) {
  const LRESULT answer = QDDlgChildDeviceCfg::OnNotify(notice);  // leaves only digits in it
  if (notice.id == kStation && notice.event == Event::kChange) {
    SetDlgItemText(kAddresses, GetDlgItemText(kStation));
  }
  return answer;
}

void Sensor::ShowAddresses() {
  int shown = 1;
  for (const int address : FurtherAddresses(Node())) {
    const bool valid =
        address >= QDDriver::MinStNum(Type()) && address <= QDDriver::MaxStNum(Type());
    if (valid && shown < std::ssize(Addresses())) {
      SetDlgItemText(kAddresses + shown++, Hexadecimal(address));
    }
  }
  CheckDlgButton(kVirtual, shown > 1);
}

void Sensor::FillCount() {
  const auto room =
      kSensorsOnABus - std::ranges::count_if(
                           ChildrenAt(&connection_, L"ChildDevices"),
                           [this](const XmlNode* child) { return DriverTypeOf(*child) == Type(); });
  auto& counts = Item<CComboBox>(kCount);
  for (int count = kFewestAdded; count <= room; ++count) counts.AddString(QDFormat(L"%d", count));
  counts.SetCurSel(0);
  ShowDlgItem(kAddMore, !IsModifying() && room >= kFewestAdded);
}

void Sensor::UpdateControls() {
  const bool handicapped = IsDlgButtonChecked(kHandicapped);
  if (handicapped && GetCheckedRadio(kMode) == kReserved) CheckRadio(kMode, kNormal);
  ShowDlgItem(kMode + kReserved, !handicapped);
  for (int i = 0; i < std::ssize(kModes); ++i) {
    const int colour = i == kNormal && handicapped ? 33978_text : kModes[i].colour;
    SetDlgItemText(kMode + i, QDFormat(L"%s (%s )", QDLoadString(kModes[i].text).Text(),
                                       QDLoadString(colour).Text()));
  }

  const bool is_virtual = IsDlgButtonChecked(kVirtual);
  const bool adds_more = IsDlgButtonChecked(kAddMore);
  EnableDlgItem(kAddMore, !is_virtual);
  EnableDlgItem(kVirtual, !adds_more);
  ShowDlgItem(kAddressBox, is_virtual);
  for (int i = 0; i < std::ssize(Addresses()); ++i) ShowRow(kAddresses + i, is_virtual);
  for (const int id : {kCountBox, int{kCount}}) ShowDlgItem(id, adds_more);
  Layout();
}

Cell Sensor::Cells() const {
  std::vector<Cell> addresses;
  for (int i = 0; i < std::ssize(Addresses()); ++i) {
    addresses.push_back(LabelAbove(kAddressLabels + i, kAddresses + i));
  }
  return Column{LabelAbove(5601, kName),
                LabelAbove(5603, kDescription),
                Row{LabelAbove(5604, kStation), kSmallGap, 50},
                Put(kHandicapped),
                RadioBox(kModeBox, kMode, std::size(kModes)),
                Row{Put(kVirtual), Put(kAddMore)},
                Box(kAddressBox, {Row(std::move(addresses))}),
                Box(kCountBox, {Row{25, Put(kCount), 25}})};
}

Sensor::Addresses Sensor::TypedAddresses() const {
  Addresses addresses{TypedNumber(L"StNum")};
  for (int i = 1; i < std::ssize(addresses) && IsDlgButtonChecked(kVirtual); ++i) {
    const QDWString text = GetDlgItemText(kAddresses + i);
    if (!text.IsEmpty()) addresses[i] = HtoL(text.Text(), text.GetLength());
  }
  return addresses;
}

const wchar_t* Sensor::Mode() const { return kModes[GetCheckedRadio(kMode)].stored; }

bool Sensor::IsValid() {
  return CheckName() && CheckStation() && CheckFurtherAddresses() && CheckNameIsFree() &&
         CheckAddressesAreFree();
}

bool Sensor::CheckFurtherAddresses() {
  if (!IsDlgButtonChecked(kVirtual)) return true;
  const int lowest = QDDriver::MinStNum(Type());
  const int highest = QDDriver::MaxStNum(Type());
  const Addresses addresses = TypedAddresses();
  bool any = false;
  for (int i = 1; i < std::ssize(addresses); ++i) {
    if (!addresses[i]) continue;
    any = true;
    if (*addresses[i] >= lowest && *addresses[i] <= highest) continue;
    RefuseField(kAddresses + i, QDFormat(QDLoadString(34025), i + 1, Hexadecimal(lowest).Text(),
                                         Hexadecimal(highest).Text()));
    return false;
  }
  if (!any) RefuseField(kAddresses + 1, 34026_text);
  return any;
}

// By another device of the bus.
bool Sensor::IsAddressInUse(int address) const {
  return std::ranges::any_of(ChildrenAt(&connection_, L"ChildDevices"), [&](const XmlNode* other) {
    return other->Value(L"Id") != Node().Value(L"Id") &&
           (HasNumber(*other, L"StNum", address) ||
            (DriverTypeOf(*other) == Type() &&
             std::ranges::count(FurtherAddresses(*other), address)));
  });
}

bool Sensor::CheckAddressesAreFree() {
  const Addresses addresses = TypedAddresses();
  if (!Require(!IsAddressInUse(*addresses[0]), L"StNum", 362_text)) return false;
  for (int i = 1; i < std::ssize(addresses); ++i) {
    if (!addresses[i] || !IsAddressInUse(*addresses[i])) continue;
    RefuseField(kAddresses + i, QDFormat(QDLoadString(34024), i + 1));
    return false;
  }
  return true;
}

bool Sensor::HasNewAddress() const {
  std::vector<int> typed;
  for (const std::optional<int>& address : TypedAddresses()) {
    if (address) typed.push_back(*address);
  }
  typed.erase(typed.begin());
  return HasNewStation() || !std::ranges::is_permutation(typed, FurtherAddresses(Node()));
}

bool Sensor::HasChanged() const {
  return QDDlgChildDeviceCfg::HasChanged() || HasNewAddress() || Node().Value(L"Mode") != Mode() ||
         IsDlgButtonChecked(kHandicapped) != IsTrue(Node(), L"Handicapped");
}

bool Sensor::Verify() {
  if (IsDlgButtonChecked(kAddMore) || !HasNewAddress() || !VerifiesChildDevices()) return true;
  const Addresses addresses = TypedAddresses();
  const QDWString type = Type();
  std::set<int> found;
  RunSearch(true, [&](QDProgress& progress) {
    found = SearchBus(progress, connection_, type, addresses);
    return true;
  });
  for (int i = 0; i < std::ssize(addresses); ++i) {
    if (!addresses[i] || found.contains(*addresses[i])) continue;
    const bool keep = i == 0 ? AskToKeep() : AskWithHints(QDFormat(QDLoadString(34027), i + 1));
    if (!keep) return false;
  }
  return true;
}

void Sensor::StoreKind(XmlNode& sensor) const {
  SetFlag(sensor, L"Handicapped", IsDlgButtonChecked(kHandicapped));
  sensor.SetValue(L"Mode", Mode());
}

void Sensor::Store() {
  QDDeviceForm::Store();
  StoreKind(Node());
  Node().EraseTag(L"Addresses");
  const Addresses addresses = TypedAddresses();
  for (const std::optional<int>& address : std::span(addresses).subspan(1)) {
    if (address) NodeOrNew(Node(), L"Addresses").NewChild(L"Address")->SetValue(L"", *address);
  }
  if (IsDlgButtonChecked(kAddMore)) OnOKAddMore();
}

// A further sensor of the bus, in the bus's group. The caller does that for the dialog's own.
XmlNode& Sensor::AppendSensor() {
  const QDWString id = NewGuidText();
  XmlNode& sensor = *NodeOrNew(connection_, L"ChildDevices").NewChild(L"ChildDevice");
  sensor.SetValue(L"Id", id);
  sensor.SetValue(L"Driver", Type());
  sensor.SetValue(L"Description", Typed(L"Description"));
  StoreKind(sensor);

  const QDWString bus = connection_.Value(L"Name");
  XmlNode& groups = NodeOrNew(root_, L"DeviceGroups/Groups");
  XmlNode* group = groups.NodeV(L"Group?Id=%s?", bus.Text());
  if (!group) (group = groups.NewChild(L"Group"))->SetValue(L"Id", bus);
  NodeOrNew(*group, L"Devices").NewChild(L"Device")->SetValue(L"Id", id);
  return sensor;
}

void Sensor::OnOKAddMore() {
  constexpr int kLongestStem = 64 - 1 - kAddressDigits;  // of a name
  const QDWString stem = Typed(L"Name").Left(kLongestStem);
  const int count = Item<CComboBox>(kCount).GetCurSel() + kFewestAdded;
  const int lowest = QDDriver::MinStNum(Type());
  const int range = QDDriver::MaxStNum(Type()) - lowest + 1;
  const int first = TypedNumber(L"StNum");
  for (int tried = 0, added = 0; added < count && tried < range; ++tried) {
    const int station = lowest + (first - lowest + tried) % range;
    const QDWString name = QDFormat(L"%s %04X", stem.Text(), station);
    if (IsAddressInUse(station) || !IsNameAllowed(name, System())) continue;
    XmlNode& sensor = added++ == 0 ? Node() : AppendSensor();
    sensor.SetValue(L"Name", name);
    sensor.SetValue(L"StNum", station);
  }
}

Display::QDDlgNewModifyIlvane(CWnd* parent, XmlNode* device, XmlNode* connection, XmlNode* root)
    : QDDlgChildDeviceCfg({208, kDisplayRows}, parent, device, connection, root) {}

bool Display::OnInitDialog() {
  auto& digits = Item<CComboBox>(kDigits);
  for (const wchar_t* count : {L"2", L"3", L"4"}) digits.AddString(count);
  const int stored = digits.FindStringExact(Node().Value(L"numDigits"));
  digits.SetCurSel(stored >= 0 ? stored : digits.GetCount() - 1);
  return QDDlgChildDeviceCfg::OnInitDialog();
}

bool Display::HasChanged() const {
  return QDDlgChildDeviceCfg::HasChanged() || GetDlgItemText(kDigits) != Node().Value(L"numDigits");
}

bool Display::Verify() {
  if (!HasNewStation() || !VerifiesChildDevices()) return true;
  const std::optional<int> station[] = {TypedNumber(L"StNum")};
  const QDWString type = Type();
  const auto search = [&](QDProgress& progress) {
    return !SearchBus(progress, ParentNode(), type, station).empty();
  };
  return RunSearch(true, search) || AskToKeep();
}

void Display::Store() {
  QDDeviceForm::Store();
  Node().SetValue(L"numDigits", GetDlgItemText(kDigits));
}
