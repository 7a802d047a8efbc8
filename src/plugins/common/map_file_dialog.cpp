#include "plugins/common/map_file_dialog.h"

#include "platform/system/storage/files.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/paths.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

enum { kNameLabel = 6852, kMapsLabel = 6853 };
constexpr std::wstring_view kExtension = L".xgmb";

constexpr Control kControls[] = {
    {kNameLabel, kLabel, Text(34317)},
    {MapFileDialog::kName, kEdit, {}, {.limit = 64}},
    {kMapsLabel, kLabel},
    {MapFileDialog::kMaps, kListBox},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kMapFiles{{187, 195}, kFixedFrame, kControls};

}  // namespace

MapFileDialog::MapFileDialog(CWnd* parent, const MapLibrary& library, XmlNode& map, Mode mode)
    : CDialog(kMapFiles, parent), library_(library), map_(map), saves_(mode == kSave) {
  OnSelect(kMaps, &MapFileDialog::OnChoice);
  OnDoubleClick(kMaps, &MapFileDialog::OnChoiceDoubleClick);
}

QDWString MapFileDialog::PathOf(const wchar_t* name) const {
  return QDFormat(L"%s%s\\%s%s", QDMeridaneSetup::Get().CfgPath().Text(), library_.folder, name,
                  kExtension.data());
}

bool MapFileDialog::OnInitDialog() {
  SetWindowText(QDLoadString(saves_ ? 34306_text : 34305_text));
  SetDlgItemText(kMapsLabel, QDLoadString(saves_ ? 34318_text : 34315_text));
  for (const int id : {int{kNameLabel}, int{kName}}) ShowDlgItem(id, saves_);
  for (const QDWString& title : FileTitles(PathOf(L"*"))) Item<CListBox>(kMaps).AddString(title);
  Arrange(*this, Column{LabelAbove(kNameLabel, kName), LabelAbove(kMapsLabel, kMaps), OkCancel()});
  return true;
}

QDWString MapFileDialog::Chosen() const {
  const auto& maps = Item<CListBox>(kMaps);
  return maps.GetCurSel() < 0 ? QDWString() : maps.GetText(maps.GetCurSel());
}

void MapFileDialog::OnChoice() {
  if (library_.choice_fills_name) SetDlgItemText(kName, Chosen());
}

void MapFileDialog::OnChoiceDoubleClick() {
  if (!saves_) OnOK();
}

bool MapFileDialog::Save() {
  const QDWString name = GetDlgItemText(kName), path = PathOf(name);
  if (!PassesChecks(*this, {{!name.IsEmpty(), kName, 34313_text},
                            {IsValidId(name, true), kName, 32764_text}})) {
    return false;
  }
  if (_waccess(path, 0) == 0 && !Confirm(this, 34314_text)) {
    return false;
  }
  if (XmlDocument(map_).SaveAs(path)) return true;
  AfxMessageBox(62300_text, MB_OK | MB_ICONERROR, this);
  return false;
}

bool MapFileDialog::Load() {
  const QDWString name = Chosen();
  XmlDocument file;
  if (name.IsEmpty() || !file.Load(PathOf(name))) {
    AfxMessageBox(name.IsEmpty() ? 34315_text : 34316_text, MB_OK, this);
    return false;
  }
  map_ = *file.Root();
  return true;
}

void MapFileDialog::OnOK() {
  if (saves_ ? Save() : Load()) EndDialog(IDOK);
}
