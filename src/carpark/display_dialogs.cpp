#include "carpark/display_dialogs.h"

#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Single = QDDlgParkingDisplaySetup;
using Multi = QDDlgParkingIlvaneSetup;

constexpr Traits kNames{.sorted = true, .multiple = true, .noHeader = true};

constexpr Control kSingleControls[] = {
    {5100, kLabel, Text(355)},
    {Single::kName, kEdit, {}, {.readOnly = true}},
    {5102, kGroupBox},
    {5103, kLabel, Text(487)},
    {Single::kOthers, kList, {}, kNames},
    {Single::kAdd, kImageButton, {}, {.image = 193}},
    {Single::kRemove, kImageButton, {}, {.image = 192}},
    {5107, kLabel, Text(34048)},
    {Single::kShown, kList, {}, kNames},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Control kMultiControls[] = {
    {5404, kLabel, Text(355)},
    {Multi::kName, kEdit, {}, {.readOnly = true}},
    {Multi::kPages, kTabs},
    {5407, kLabel, Text(487)},
    {Multi::kOthers, kList, {}, kNames},
    {Multi::kAdd, kImageButton, {}, {.image = 193}},
    {Multi::kRemove, kImageButton, {}, {.image = 192}},
    {5411, kLabel, Text(34048)},
    {Multi::kShown, kList, {}, kNames},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kSingleDialog{{320, 230}, kSizingFrame, kSingleControls};
constexpr Template kMultiDialog{{320, 230}, kSizingFrame, kMultiControls};

template <typename Dialog>
constexpr TransferDialog::Transfer kTransfers[] = {
    {Dialog::kOthers, Dialog::kAdd, Dialog::kShown},
    {Dialog::kShown, Dialog::kRemove, Dialog::kOthers},
};

// The label of a list has the id before the list's.
template <typename Dialog>
Cell Lists() {
  return Row{LabelAbove(Dialog::kOthers - 1, Dialog::kOthers),
             MoveButtons(Dialog::kAdd, Dialog::kRemove),
             LabelAbove(Dialog::kShown - 1, Dialog::kShown)};
}

QDWString Title(const wchar_t* type) {
  return QDFormat(QDLoadString(523), QDMeridaneSetup::Get().DriverName(type));
}

}  // namespace

Single::QDDlgParkingDisplaySetup(CWnd* parent, XmlNode* display, const XmlDocument* document)
    : CounterChoice(kSingleDialog, parent, kTransfers<Single>, *document), display_(*display) {}

bool Single::OnInitDialog() {
  SetWindowText(Title(driver_type::kHarrow));
  SetDlgItemText(kName, display_.Value(L"id"));
  ShowChoice(kOthers, kShown, Referred(ChildrenAt(&display_, L"counters")));
  Arrange(*this, Column{LabelAbove(5100, kName), Box(5102, {Lists<Single>()}), OkCancel()});
  return true;
}

void Single::OnOK() {
  if (!IsChanged() && !NamesGoneCounter()) return OnCancel();
  Refer(Emptied(display_, L"counters"), L"counter", ItemsOf(kShown));
  EndDialog(IDOK);
}

Multi::QDDlgParkingIlvaneSetup(CWnd* parent, XmlNode* display, const XmlDocument* document)
    : CounterChoice(kMultiDialog, parent, kTransfers<Multi>, *document), display_(*display) {
  OnSelect(kPages, &Multi::ShowPage);
  for (XmlNode* group : ChildrenAt(display, L"", L"counters")) {
    const int page = ReadInt(group->Value(L"num"));
    if (page < 0 || page >= std::ssize(pages_)) continue;
    std::vector<XmlNode*> references = ChildrenAt(group, L"");
    std::erase_if(references, [](const XmlNode* child) { return child->Tag() == L"num"; });
    for (const size_t item : Referred(references)) pages_[page].push_back(item);
  }
}

bool Multi::OnInitDialog() {
  SetWindowText(Title(driver_type::kTalvery));
  SetDlgItemText(kName, display_.Value(L"id"));
  for (int page = 0; page < std::ssize(pages_); ++page) {
    Item<CTabCtrl>(kPages).InsertItem(page, QDFormat(L"%d", page + 1));
  }
  ShowPage();
  Arrange(*this, Column{LabelAbove(5404, kName), Put(kPages), OkCancel()});
  return true;
}

void Multi::OnSize(int, int) {
  if (GetDlgItem(IDCANCEL)) ArrangeOnTabs(Item<CTabCtrl>(kPages), Lists<Multi>());
}

void Multi::OnMoved(const Transfer& transfer, const std::vector<size_t>& items) {
  for (const size_t item : items) {
    std::erase(Page(), item);
    if (transfer.to == kShown) Page().push_back(item);
  }
}

void Multi::OnOK() {
  if (!IsChanged() && !NamesGoneCounter()) return OnCancel();
  display_.EraseTag(L"counters");
  for (int page = 0; page < std::ssize(pages_); ++page) {
    XmlNode& group = *display_.NewChild(L"counters");
    group.SetValue(L"num", page);
    Refer(group, L"counter", pages_[page]);
  }
  EndDialog(IDOK);
}
