#include "plugins/iomodules/galdor_dialogs.h"

#include "plugins/common/bus_search.h"
#include "tools/format.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

// From the top down.
constexpr struct {
  int box, text;
  const wchar_t* element;
  double since;  // a firmware
} kOptions[] = {{QDDeviceCfgGaldor::kDirection, 34732_text, L"enableDirection", 1.6},
                {QDDeviceCfgGaldor::kBothWays, 34617_text, L"bothWayCounters", 1.5}};

constexpr FormRow kRows[] = {
    NameField(5601, QDDlgNewModifyGaldor::kName),
    DescriptionField(5603, QDDlgNewModifyGaldor::kDescription),
    EditField(5604, Text(283), QDDlgNewModifyGaldor::kStation, L"StNum", 2).Hexadecimal().Half(),
};

}  // namespace

QDDeviceCfgGaldor::QDDeviceCfgGaldor(const OptionsCall& call)
    : DeviceSetupDialog(call), module_(static_cast<QDDriverDeviceGaldor&>(call.device)) {
  saves_node_ = false;
  OnClick(kDirection, &QDDeviceCfgGaldor::OnDirection);
}

QDWString QDDeviceCfgGaldor::Said(const wchar_t* item) const {
  return read_.Document().Value(QDFormat(L"information/%s", item), L"?");
}

void QDDeviceCfgGaldor::AddPages() {
  constexpr int kWidth = 400;
  for (const auto& option : kOptions) {
    if (ReadDouble(Said(L"version")) >= option.since) options_[option.box] = option.element;
  }
  BeginPage({});
  std::vector<Cell> boxes{AddIdentity()};
  if (!options_.empty()) boxes.push_back(AddOptions());
  EndPage({Column(std::move(boxes)), kWidth});
}

Cell QDDeviceCfgGaldor::AddIdentity() {
  const Cell box = AddInformation({0, Said(L"name"), Said(L"model"), Said(L"version")});
  SetDlgItemText(kStation, Said(L"stNum"));  // hexadecimal
  SetDlgItemText(kDescription, Said(L"description"));
  return box;
}

Cell QDDeviceCfgGaldor::AddOptions() {
  const int frame = Add(kGroupBox, 487_text);
  std::vector<Cell> cells;
  for (const auto& option : kOptions) {
    if (!options_.contains(option.box)) continue;
    const Control box[] = {{option.box, kCheckBox, Text(option.text)}};
    Add(box);
    CheckDlgButton(option.box, read_.Document().Value(option.element) == L"T");
    cells.push_back(Put(option.box));
  }
  if (options_.contains(kDirection)) EnableDlgItem(kBothWays, IsDlgButtonChecked(kDirection));
  return Box(frame, {Column(std::move(cells))});
}

// Who cannot tell the direction cannot count both ways.
void QDDeviceCfgGaldor::OnDirection() {
  const bool detected = IsDlgButtonChecked(kDirection);
  if (!detected) CheckDlgButton(kBothWays, false);
  EnableDlgItem(kBothWays, detected);
}

DeviceSetupDialog::Change QDDeviceCfgGaldor::IsModified() {
  for (const auto& [box, element] : options_) {
    const bool was_on = read_.Document().Value(element) == L"T";
    if (IsDlgButtonChecked(box) != was_on) return kInstrumentChange;
  }
  return kNoChange;
}

bool QDDeviceCfgGaldor::WriteConfiguration() {
  // What was read stays, so that the next OK after a failure still sees the change.
  QDDriverDevice::QDDeviceCfg wanted = read_;
  for (const auto& [box, element] : options_) {
    SetFlag(*wanted.Document().Root(), element, IsDlgButtonChecked(box));
  }
  return module_.SetDeviceCfg(wanted);
}

void QDDeviceCfgGaldor::OnOK() {
  Pending() == kNoChange ? EndDialog(IDOK) : DeviceSetupDialog::OnOK();
}

QDDlgNewModifyGaldor::QDDlgNewModifyGaldor(CWnd* parent, XmlNode* device, XmlNode* connection,
                                           XmlNode* root)
    : QDDlgChildDeviceCfg({208, kRows}, parent, device, connection, root) {}

bool QDDlgNewModifyGaldor::InitializeSearchDevice(XmlNode*, int station) {
  const QDWString type = Type();
  const std::optional<int> address[] = {station};
  return RunSearch(true, [&](QDProgress& progress) {
    return !SearchBus(progress, ParentNode(), type, address).empty();
  });
}
