#include "reports/ui/font_controls.h"

#include <cmath>

#include "reports/ui/style_dialogs.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/numeric_combo_box.h"

namespace {

using namespace ui;

constexpr int kAllFaces = 15;
constexpr int kNotInstalled = -1;  // as the data of an entry
constexpr int kFullTurn = 360;

// Its window hears of what is typed, once that has been put right.
class NumberBox : public QDNumericComboBox {
 public:
  bool OnReflect(const Notice& notice, LRESULT& answer) override {
    QDNumericComboBox::OnReflect(notice, answer);
    return false;
  }
};
constexpr Kind kNumberBox{&Make<NumberBox>, kNumericComboBox.look};

void AddNumbers(CComboBox& box, int first, int last, int step) {
  for (int number = first; number <= last; number += step) box.AddString(QDFormat(L"%d", number));
}

}  // namespace

PageControls FontControls::Controls(int family) {
  return {
      {kFamilyLabel, kLabel, Text(32418)},
      {family, kComboBox, {}, {.sorted = true}},
      {kBold, kCheckBox, Text(32419)},
      {kItalic, kCheckBox, Text(32420)},
      {kSizeLabel, kLabel, Text(32421)},
      {kSize, kNumberBox, {}, {.limit = 3, .digits = true}},
      {kColor, kSwatch},
      {kColorLabel, kLabel, Text(32423)},
      {kOrientationLabel, kLabel, Text(32422)},
      {kOrientation, kNumberBox, {}, {.limit = 5}},
  };
}

Cell FontControls::Rows() const {
  return Column{LabelAbove(kFamilyLabel, family_), Row{Put(kBold), Put(kItalic)},
                LabelAbove(kSizeLabel, kSize), SwatchAndLabel(kColor, kColorLabel),
                LabelAbove(kOrientationLabel, kOrientation)};
}

std::vector<FontControls::Event> FontControls::Events() const {
  using enum ui::Event;
  return {{kSelect, family_}, {kClick, kBold},  {kClick, kItalic},       {kClick, kColor},
          {kSelect, kSize},   {kChange, kSize}, {kSelect, kOrientation}, {kChange, kOrientation}};
}

void FontControls::FillLists() {
  auto& sizes = window_.Item<QDNumericComboBox>(kSize);
  if (sizes.GetCount() > 0) return;
  sizes.SetLimits(TextFont::kLargest, 0);
  AddNumbers(sizes, 1, 20, 1);
  AddNumbers(sizes, 22, 50, 2);
  AddNumbers(sizes, 54, 90, 4);
  AddNumbers(window_.Item<CComboBox>(kOrientation), 0, kFullTurn - 10, 10);
  for (const FontFamily& font : fonts_) {
    window_.Item<CComboBox>(family_).AddString(font.name, font.faces);
  }
}

void FontControls::Show(const TextFont& font, uint32_t color) {
  FillLists();
  auto& families = window_.Item<CComboBox>(family_);
  if (const int other = families.FindItemData(kNotInstalled); other >= 0)
    families.DeleteString(other);
  const int found = families.FindStringExact(font.name);
  families.SetCurSel(found >= 0 ? found : families.AddString(font.name, kNotInstalled));
  ShowFaces(font.style);
  ShowNumber(kSize, font.size);
  ShowNumber(kOrientation, font.orientation);
  window_.Item<QDColorSwatch>(kColor).SetColor(color);
}

int FontControls::Faces() const {
  const auto& families = window_.Item<CComboBox>(family_);
  return static_cast<int>(families.GetItemData(families.GetCurSel())) & kAllFaces;
}

// A family's only face cannot be switched off.
void FontControls::ShowFaces(int style) {
  const int faces = Faces();
  const bool has_bold = faces & (FontFamily::kBold | FontFamily::kBoldItalic);
  const bool has_italic = faces & (FontFamily::kItalic | FontFamily::kBoldItalic);
  const bool is_locked = !(faces & FontFamily::kRegular) && has_bold != has_italic;
  window_.EnableDlgItem(kBold, has_bold && !is_locked);
  window_.EnableDlgItem(kItalic, has_italic && !is_locked);
  window_.CheckDlgButton(kBold, has_bold && (is_locked || style & TextFont::kBold));
  window_.CheckDlgButton(kItalic, has_italic && (is_locked || style & TextFont::kItalic));
}

void FontControls::ShowNumber(int id, double number) {
  const QDWString text = NumberText(number, -1, false);
  auto& box = window_.Item<CComboBox>(id);
  box.SetCurSel(box.FindStringExact(text));
  box.SetWindowText(text);
}

double FontControls::Number(Event done) const {
  const auto& box = window_.Item<CComboBox>(done.id);
  const QDWString& sign = LocaleInformationWide().decimalSeparator;
  const UserDecimalSign as_typed(sign.IsEmpty() ? L'.' : sign[0]);
  return ReadDouble(done.event == ui::Event::kSelect ? box.GetLBText(box.GetCurSel())
                                                     : box.GetWindowText());
}

bool FontControls::Edit(Event done, TextFont& font, uint32_t& color) {
  if (done.id == kColor) {
    auto& swatch = window_.Item<QDColorSwatch>(kColor);
    if (!swatch.Choose()) return false;
    color = swatch.Color();
  } else if (done.id == kSize) {
    font.size = Number(done);
  } else if (done.id == kOrientation) {
    font.orientation = Number(done);
    if (font.orientation < kFullTurn) return true;
    font.orientation = std::fmod(std::trunc(font.orientation), kFullTurn);
    ShowNumber(kOrientation, font.orientation);
  } else {
    if (done.id == family_) {
      const auto& families = window_.Item<CComboBox>(family_);
      font.name = families.GetLBText(families.GetCurSel());
      ShowFaces(font.style);
    }
    font.style = (window_.IsDlgButtonChecked(kBold) ? TextFont::kBold : 0) |
                 (window_.IsDlgButtonChecked(kItalic) ? TextFont::kItalic : 0);
  }
  return true;
}

PageControls StyleControls::Controls(int list) {
  return {{list - 1, kLabel, Text(32623)},
          {list, kComboBox},
          {list + 1, kImageButton, {}, {.image = 1227}}};
}

void StyleControls::Show(const StyleReference& style) { ShowName(style.Name()); }

void StyleControls::ShowName(const QDWString& name) {
  auto& list = page_.Item<CComboBox>(list_);
  list.ResetContent();
  list.AddString(QDLoadString(no_style_text_));
  ShowNone();
  for (const QDWString& one : TextStyle::Names()) {
    const int index = list.AddString(one);
    if (CompareNoCase(one, name) == 0) list.SetCurSel(index);
  }
  page_.EnableDlgItem(Button(), list.GetCurSel() == 0);
}

void StyleControls::ShowNone() {
  page_.Item<CComboBox>(list_).SetCurSel(0);
  page_.EnableDlgItem(Button(), true);
}

QDWString StyleControls::Chosen() const {
  const auto& list = page_.Item<CComboBox>(list_);
  return list.GetCurSel() > 0 ? list.GetLBText(list.GetCurSel()) : QDWString();
}

bool StyleControls::AddStyle(const TextFont& font, uint32_t color) {
  CDlgNewModifyStyle dialog(&page_, {last_new_name_, font, color});
  dialog.is_new = dialog.may_replace = true;
  if (dialog.DoModal() != IDOK) return false;
  last_new_name_ = dialog.Style().name;
  ShowName(last_new_name_);
  return true;
}
