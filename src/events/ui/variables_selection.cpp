#include "events/ui/variables_selection.h"

#include "support/driver_types.h"
#include "support/text_block.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr struct {
  const wchar_t* code;
  int label;
} kVariables[] = {{L"ST", 32031_text},   {L"TACT", 34103_text}, {L"CACT", 34100_text},
                  {L"CDIS", 34101_text}, {L"CACK", 34102_text}, {L"CTIM", 32725_text}};

constexpr int kDialogWidth = 360;

class Creator : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

  Piece CreateSelection() override {
    constexpr STagFont kNoticeFont{.size = 150, .style = screen::kBold, .colour = 200};
    const Piece rows = CreateGeneralLayout();
    return screen::PaddedAcross(rows ? rows : screen::Label(TextId(34296_text), kNoticeFont));
  }

 private:
  Piece CreateGeneralLayout() const {
    using namespace screen;
    Vertical rows{50};
    bool has_one = false;
    for (const auto& [code, label] : kVariables) {
      const std::optional<Offered> offered = Offer(code);
      if (!offered) continue;
      const QDText text = offered->HasVariants() ? TextId(label) + L"*" : TextId(label);
      const Horizontal row{{80, MultiCheck(text, {offered->name})}, kGap, {20, offered->check}};
      rows.Add({kGap, {kEditLine, row}});
      has_one = true;
    }
    return has_one ? PaddedAcross(rows.Add({kGap, 50})) : Piece();
  }
};

}  // namespace

CDlgSelectVarEventsVariables::CDlgSelectVarEventsVariables(CWnd* parent, QDDriver* driver,
                                                           std::list<QDWString>& names, int mask,
                                                           int maximum)
    : SelectionDialog({parent, *driver, names, static_cast<uint32_t>(mask), maximum}) {}

int CDlgSelectVarEventsVariables::DoModal() {
  const bool offers =
      Asks(call_.driver.Flags()) &&
      std::ranges::any_of(kVariables, [this](auto& v) { return IsOffered(v.code); });
  return offers ? SelectionDialog::DoModal() : -1;
}

bool CDlgSelectVarEventsVariables::OnInitDialog() {
  SelectionDialog::OnInitDialog();
  QDWString event = call_.driver.Name();
  const std::wstring_view prefix = driver_type::kVirtualEvents;
  if (event.View().starts_with(prefix)) event = event.Mid(static_cast<int>(prefix.size()) + 1);
  SetWindowText(QDFormat(L"%s - %s - %s", QDLoadString(196_text), QDLoadString(34099_text), event));
  return true;
}

void CDlgSelectVarEventsVariables::AddPages() {
  using namespace ui;
  BeginPage({});
  std::vector<Cell> rows;
  for (const auto& variable : kVariables) {
    if (!IsOffered(variable.code)) continue;
    const tagSVariableInfo info = FindVariable(call_.driver, variable.code)->info;
    QDWString title;
    ParseXMLText(QDString(info.title_xml), title);
    if (Asks(info.flags & kFlagDiscriminable)) title += L" *";
    const int box = AddBox(variable.code);
    rows.insert(rows.end(),
                {Row{Sized(75, Put(AddButton(title, {box}))), 10, Put(box)}, kHalfSmallGap});
  }
  EndPage({Column(rows), kDialogWidth});
}

bool QDSelectionXmlCreatorEventsVariables::CreateSelection(QDString& xml, uint32_t mask,
                                                           const QDWString& tariff) const {
  Creator creator({*driver_, *metrics_, mask, tariff, false});
  QDScreenWriter out(*metrics_);
  {
    const auto document = out.Open("varsSelection");
    out.Text("id", driver_type::kVirtualEvents);
    out.Text("device", driver_type::kVirtualEvents);
    screen::WriteOutermost(out, creator.CreateSelection());
  }
  xml.Assign(out.Xml());
  return true;
}
