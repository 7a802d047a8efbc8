#include "plugins/bosk/network_dialog.h"

#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/texts/text_id.h"

using namespace ui;

CDlgModbusTCPCfgBosk::CDlgModbusTCPCfgBosk(CWnd* parent, XmlNode& device)
    : FormDialog(parent), device_(device) {
  if (device.Value(L"Driver") == driver_type::kDunmar) {
    settings_.push_back({L"Model", 285_text, {L"N6kk", L"N8kk", L"NVkk", L"NJkk"}, 0, 2});
  } else {
    settings_.push_back({L"Model",
                         285_text,
                         {L"T6k1", L"T6k2", L"T6k3", L"T6kk", L"T8k1", L"T8k2", L"T8k3", L"T8kk",
                          L"G6kk", L"G8kk", L"V6kk", L"V8kk", L"W6kk", L"W8kk"},
                         8,
                         4});
    settings_.push_back(
        {L"Card",
         33838_text,
         {L"232", L"485", L"ER232", L"ER485", L"RED", L"RED420", L"REDC2", L"REDMAX"},
         3,
         2,
         {L"232", L"485", L"ER-232", L"ER-485", L"RED", L"RED 420-1", L"RED C-2", L"RED-MAX"}});
  }
  settings_.push_back(
      {L"MDVar", 33839_text, {L"AP", L"VA", L"A"}, 0, 3, {240_text, 241_text, 126_text}});
  settings_.push_back({L"Scale", 625_text, {L"LOW", L"HIGH"}, 0, 2, {626_text, 627_text}});
}

bool CDlgModbusTCPCfgBosk::OnInitDialog() {
  SetWindowText(Words(523_text, QDMeridaneSetup::Get().DriverName(device_.Value(L"Driver"))).text);
  BeginPage({});
  Groups groups;
  for (Setting& setting : settings_) groups.emplace_back(setting.key, AddSetting(setting));
  EndPage(InLines(groups, L"Model|Card|MDVar=60 Scale=40"));
  Finish();
  return true;
}

// A model is known by its first two characters, and among its variants by the last.
int CDlgModbusTCPCfgBosk::Stored(const Setting& setting) const {
  const std::wstring text(device_.Value(setting.key).View());
  const bool is_model = &setting == &settings_.front();
  int found = setting.usual;
  for (int i = 0; i < std::ssize(setting.values); ++i) {
    const std::wstring_view value = setting.values[i];
    if (value == text) return i;
    if (!is_model || !text.starts_with(value.substr(0, 2))) continue;
    if (text.back() == value.back()) return i;
    found = i;
  }
  return found;
}

FormDialog::Group CDlgModbusTCPCfgBosk::AddSetting(Setting& setting) {
  constexpr int kMargins = 50;
  const int box = Add(kGroupBox, setting.title);
  std::vector<std::vector<Cell>> columns;
  int widest = 0;
  for (size_t i = 0; i < setting.values.size(); ++i) {
    const Words caption =
        setting.captions.empty() ? Words(setting.values[i].data()) : setting.captions[i];
    const int id = Add(kRadioButton, caption, {.group = i == 0});
    if (i == 0) setting.first = id;
    if (i % setting.lines == 0) columns.emplace_back();
    columns.back().push_back(Put(id));
    widest = std::max(widest, caption.Width() + kMargins);
  }
  CheckRadio(setting.first, Stored(setting));
  std::vector<Cell> row;
  for (std::vector<Cell>& column : columns) row.push_back(Column(std::move(column)));
  const int width =
      std::max(static_cast<int>(row.size()) * widest, Words(setting.title).Width() + kMargins);
  return {Box(box, {Row(std::move(row))}), width};
}

int CDlgModbusTCPCfgBosk::ButtonOf(std::wstring_view value) const {
  for (const Setting& setting : settings_) {
    const auto found = std::ranges::find(setting.values, value);
    if (found != setting.values.end())
      return setting.first + static_cast<int>(found - setting.values.begin());
  }
  return 0;
}

void CDlgModbusTCPCfgBosk::OnOK() {
  for (const Setting& setting : settings_) {
    device_.SetValue(setting.key, setting.values[GetCheckedRadio(setting.first)].data());
  }
  EndDialog(IDOK);
}

bool QDDlgChildDeviceBoskCfg::GetModbusTCPCfg(XmlNode* device) {
  AfxMessageBox((Words(33840_text).text += L"\n\n") += Words(33841_text).text,
                MB_OK | MB_ICONWARNING, this);
  return CDlgModbusTCPCfgBosk(this, *device).DoModal() == IDOK;
}
