#include "core/ui/debug_bar.h"

#include "core/ui/bar_settings.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/arrange.h"

namespace {

constexpr int kList = 5600;
constexpr int kBarId = 9450;
constexpr int kFirstHeight = 130;
constexpr ui::ListColumn kColumns[] = {{ui::Text(789)}};
constexpr ui::Control kControls[] = {
    {kList, ui::kList, {}, {.noHeader = true, .columns = kColumns, .columnCount = 1}},
};
constexpr ui::Template kDebugBar{{111, 43}, ui::kChildPage, kControls};

// The pictures of the list: whose warning it is.
constexpr struct {
  int resource;
  int picture;
} kPictures[] = {
    {QDDebugInfo::kScreen, 261}, {QDDebugInfo::kReport, 1231}, {QDDebugInfo::kEvent, 1366}};

int PictureOf(int resource) {
  for (int i = 0; i < static_cast<int>(std::size(kPictures)); ++i) {
    if (kPictures[i].resource == resource) return i;
  }
  return -1;
}

}  // namespace

CDebugDlgBar::CDebugDlgBar() : CDialogBar(kDebugBar) {
  Bind(kList, list_);
  OnItem(kList, &CDebugDlgBar::ShowSource);
  // A click gives the list the keyboard before it chooses its row: what counts is the choice after.
  // What comes back as a message or a menu closes is no choice: it would bring the same message
  // again, or undo what was chosen in the menu.
  On(ui::Event::kFocus, kList, [this](const ui::Notice& notice) {
    if (takes_keyboard_ || notice.returned) return 0;
    ui::Post(Handle(), [this, notice] { ShowSource(notice); });
    return 0;
  });
  OnDoubleClick(kList, &CDebugDlgBar::ShowSource);
}

bool CDebugDlgBar::Create(CFrameWnd& frame) {
  if (!CDialogBar::Create(frame, kBottom, QDLoadString(789), false)) return false;
  frame_ = &frame;
  ShowBar(false);
  return true;
}

bool CDebugDlgBar::OnInitDialog() {
  CImageList pictures(16, 16);
  for (const auto& row : kPictures) {
    if (pictures.Add(CBitmap::Load(row.picture)) < 0) pictures.AddEmpty();
  }
  list_.SetImageList(pictures);
  list_.SetGridLines(true);
  ui::Arrange(*this, ui::Column{ui::Put(kList)});
  UpdateWarningList();
  return false;
}

void CDebugDlgBar::UpdateWarningList() {
  list_.DeleteAllItems();
  QDWString text;
  for (int i = 0; i < warnings_.Size(); ++i) {
    list_.InsertItem(i, warnings_.WarningStr(i, text), PictureOf(warnings_.ResourceType(i)), i);
  }
}

void CDebugDlgBar::ShowWarnings() {
  UpdateWarningList();
  ShowBar();
  if (!was_shown_) SetDockSize(height_ > 0 ? height_ : kFirstHeight);
  was_shown_ = true;
  if (list_.GetItemCount() > 0) list_.Select(0);
}

void CDebugDlgBar::TakeKeyboard() {
  takes_keyboard_ = true;
  GotoDlgCtrl(kList);
  takes_keyboard_ = false;
}

void CDebugDlgBar::Follow(int resource, const QDWString& name, const QDWString& new_name) {
  warnings_.Follow(resource, name, new_name);
  UpdateWarningList();
}

void CDebugDlgBar::LoadState(const wchar_t* profile) {
  const BarSettings settings(profile, kBarId);
  height_ = settings.Read(L"sizeHorzCY");
  settings.LoadFloatingSize(*this);
}

void CDebugDlgBar::SaveState(const wchar_t* profile) const {
  const BarSettings settings(profile, kBarId);
  settings.SaveFloatingSize(*this);
  if (was_shown_ && !IsFloating()) settings.WriteDword(L"sizeHorzCY", GetDockSize());
}

// A choice or a double click shows the source. Screens and reports show as soon as the user comes
// to the list, too; an event opens a dialog.
void CDebugDlgBar::ShowSource(const ui::Notice& notice) {
  const int row = notice.event == ui::Event::kItem ? notice.item : list_.GetNextSelected();
  if (!frame_ || row < 0 || (notice.event == ui::Event::kItem && !notice.selected)) return;
  const int warning = static_cast<int>(list_.GetItemData(row));
  const bool is_event = warnings_.ResourceType(warning) == QDDebugInfo::kEvent;
  if (notice.event != ui::Event::kFocus || !is_event) {
    frame_->PostMessage(WM_SHOW_WARNING_SOURCE, 0, warning);
  }
}

void CDebugDlgBar::OnBarClosed() {
  if (frame_) frame_->SendMessage(WM_COMMAND, ID_HIDE_DEBUG_BAR);
}
