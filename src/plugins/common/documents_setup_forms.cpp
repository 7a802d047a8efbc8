#include "plugins/common/documents_setup_forms.h"

#include "tools/format.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/driver_control.h"

using namespace screen;

namespace {

constexpr double kAnyValue = INT32_MAX, kAllPercent = 100;
constexpr int kHairline = LAYOUT_GAP_LABEL_EDIT, kOrderLine = LAYOUT_SIZE_LABEL_PADDED;

struct LimitsBox {
  std::wstring_view key;
  int title;
  const wchar_t* unit;  // null: that of the variable that it needs
  double maximum = kAnyValue;
};
constexpr LimitsBox kBandBoxes[] = {
    {L"VPN", 342_text, L"(V)"}, {L"VPP", 343_text, L"(V)"}, {L"HZ", 135_text, L"(Hz)"}};
constexpr LimitsBox kTopBoxes[] = {
    {L"A", 126_text, L"(A)"},
    {L"AN", 272_text, L"(A)"},
    {L"DV", 346_text, L"(%)", kAllPercent},
    {L"DA", 347_text, L"(%)", kAllPercent},
    {L"MD", 271_text, nullptr},
    {L"VA", 241_text, L"(Kva)"},
    {L"AP", 240_text, L"(Kw)"},
    {L"IP", 345_text, L"(Kvar)"},
    {L"CP", 344_text, L"(Kvar)"},
};

// With a choice, the smaller unit is the usual one.
constexpr struct UnitsBox {
  std::wstring_view name;
  int title;
  QDXmlCreatorUnits::Option larger, usual;
  int decimals;
} kUnitsBoxes[] = {
    {L"V", 122_text, {L"kV", L"3.0"}, {L"V", L"0.0"}, 1},
    {L"A", 126_text, {L"kA", L"3.0"}, {L"A", L"0.0"}, 3},
    {L"HZ", 135_text, {}, {L"Hz", nullptr}, 1},
    {L"D", 398_text, {}, {L"%", nullptr}, 1},
    {L"AP-VA", 399_text, {L"MW/MVA", L"6.0"}, {L"kW/kVA", L"3.0"}, 3},
    {L"CP-IP", 400_text, {L"MvarC/MvarL", L"6.0"}, {L"kvarC/kvarL", L"3.0"}, 3},
    {L"AE", 401_text, {L"MWh", L"6.0"}, {L"kWh", L"3.0"}, 3},
    {L"CE-IE", 402_text, {L"MvarCh/MvarLh", L"6.0"}, {L"kvarCh/kvarLh", L"3.0"}, 3},
    {L"ARM", 562_text, {}, {L"%", nullptr}, 1},
};

// Nothing when the box is left out; else the unit of the variable that it needs, if any.
std::optional<QDWString> Ask(QDDriver& driver, const FormBox& box) {
  if (!box.key) return std::nullopt;
  if (!box.needs[0]) return QDWString();
  for (const wchar_t* code : box.needs) {
    const std::optional<FoundVariable> variable = code ? FindVariable(driver, code) : std::nullopt;
    if (variable) return variable->Unit();
  }
  return std::nullopt;
}

Horizontal Middle(Piece half) { return {25, {50, std::move(half)}, 25}; }

// Three or four lines.
Piece Sheet(const Pieces& lines) {
  Vertical column{kGap};
  for (size_t i = 0; i < lines.size(); ++i) {
    column.Add({{lines.size() == 4 ? 25 : i == 1 ? 34 : 33, lines[i]}, kGap});
  }
  return PaddedAcross(std::move(column));
}

Piece OrderHeadings() {
  Horizontal line{25};
  for (const int text : {334_text, 335_text, 336_text}) line.Add({kGap, {25, Label(TextId(text))}});
  return line;
}

Piece OrderFoot(const wchar_t* unit = L"(%)") {
  return Horizontal{25, kGap, {25, Label(unit)}, kGap, {50, Label(TextId(803_text))}};
}

}  // namespace

bool QDLimitsFormCreator::CreateXmlCode(QDString& xml, const QDWString&) {
  QDDriverControlTab tabs;
  for (const LimitsForm::Sheet& sheet : form_.sheets) {
    tabs.AddTab(CreateSheet(sheet.content), sheet.picture, TextId(sheet.caption));
  }
  WriteDocument(xml, "limitsSetup",
                [&](QDScreenWriter& out) { WriteOutermost(out, PaddedAcross(PaddedDown(tabs))); });
  return true;
}

Piece QDLimitsFormCreator::CreateSheet(LimitsForm::Content content) {
  if (content == LimitsForm::kGeneral) return CreateGeneralLayout();
  if (content == LimitsForm::kPowers) return CreatePowerLayout();
  const bool voltage = content == LimitsForm::kFiftyVoltages;
  if (!Find(voltage ? L"ARM1V1" : L"ARM1A1")) return {};
  return content == LimitsForm::kFifteenCurrents ? CreatePairedArmonicsLayout()
                                                 : CreateArmonicsLayout(voltage);
}

Piece QDLimitsFormCreator::TopBox(std::wstring_view key, const wchar_t* unit) {
  const LimitsBox& box = *std::ranges::find(kTopBoxes, key, &LimitsBox::key);
  return CreateTopBox(TextId(box.title), box.key.data(),
                      box.unit ? QDWString(box.unit) : QDFormat(L"(%s)", unit), box.maximum, 0);
}

Piece QDLimitsFormCreator::CreateGeneralLayout() {
  Pieces tops;
  for (const FormBox& box : form_.top_boxes) {
    if (const std::optional<QDWString> unit = Ask(driver_, box)) {
      tops.push_back(TopBox(box.key, *unit));
    }
  }
  Pieces lines;
  for (const LimitsBox& box : kBandBoxes) {
    const Piece band =
        CreateBandaBox(TextId(box.title), box.key.data(), box.unit, box.maximum, 0, false);
    lines.push_back(lines.size() < tops.size()
                        ? Horizontal{{66, band}, kGap, {34, tops[lines.size()]}}
                        : Horizontal{kHalfGap, 17, {66, band}, 17, kHalfGap});
  }
  if (tops.size() == 4) lines.push_back(Horizontal{33, {34, tops[3]}, 33});
  if (tops.size() == 5) lines.push_back(Horizontal{17, {33, tops[3]}, kGap, {33, tops[4]}, 17});
  return Sheet(lines);
}

Piece QDLimitsFormCreator::CreatePowerLayout() {
  return Sheet({Horizontal{{100, CreateBandaBox(TextId(133_text), L"PF", L" ", 1, 0, true)}},
                Halves(TopBox(L"VA"), TopBox(L"AP")), Halves(TopBox(L"CP"), TopBox(L"IP"))});
}

Piece QDLimitsFormCreator::Order(int order, bool voltage) {
  return CreateArmonicLayout(order, voltage, order == 1 ? kAnyValue : kAllPercent, 0);
}

// The fundamental above the orders 2 to 8 and 9 to 15.
Piece QDLimitsFormCreator::CreatePairedArmonicsLayout() {
  constexpr int kPairs = 7;
  Vertical column{11,       {kLabelLine, Middle(OrderHeadings())},
                  kHalfGap, {kOrderLine, Middle(Order(1, false))},
                  kHalfGap, {kLabelLine, Middle(OrderFoot(L"(A)"))},
                  12,       {kLabelLine, Halves(OrderHeadings(), OrderHeadings())}};
  for (int order = 2; order < 2 + kPairs; ++order) {
    column.Add({order == 2 ? kHalfGap : 11,
                {kOrderLine, Halves(Order(order, false), Order(order + kPairs, false))}});
  }
  return PaddedAcross(column.Add({kHalfGap, {kLabelLine, Halves(OrderFoot(), OrderFoot())}, 11}));
}

// Three columns of 17 lines; the unit of the fundamental takes one.
Piece QDLimitsFormCreator::CreateArmonicsLayout(bool voltage) {
  constexpr struct {
    int first, last, share;
  } kColumns[] = {{1, 16, 33}, {17, 33, 34}, {34, 50, 33}};
  Horizontal sheet{kGap};
  for (const auto& [first, last, share] : kColumns) {
    Vertical column{
        kGap, 2, {kLabelLine, OrderHeadings()}, kHairline, {kOrderLine, Order(first, voltage)}};
    if (first == 1) column.Add({{kOrderLine, OrderFoot(voltage ? L"(V)" : L"(A)")}, 6});
    for (int order = first + 1; order <= last; ++order) {
      column.Add({6, {kOrderLine, Order(order, voltage)}});
    }
    column.Add({kHairline, {kLabelLine, OrderFoot()}, 2, kGap});
    sheet.Add({{share, std::move(column)}, kGap});
  }
  return sheet;
}

bool QDUnitsFormCreator::CreateXmlCode(QDString& xml, const QDWString&) {
  constexpr int kSharesOfTwo[] = {40, 60};
  Pieces lines;
  for (const UnitsForm::Line& line : form_.lines) lines.push_back(CreateLine(line));
  const bool has_last = static_cast<bool>(lines.back());
  Vertical column{kGap};
  for (size_t i = 0; i < (has_last ? lines.size() : std::size(kSharesOfTwo)); ++i) {
    column.Add({{has_last ? form_.lines[i].share : kSharesOfTwo[i], lines[i]}, kGap});
  }
  WriteDocument(xml, "unitsSetup",
                [&](QDScreenWriter& out) { WriteOutermost(out, PaddedAcross(column)); });
  return true;
}

Piece QDUnitsFormCreator::UnitBox(std::wstring_view name) {
  const UnitsBox& box = *std::ranges::find(kUnitsBoxes, name, &UnitsBox::name);
  const bool has_choice = box.larger.text != nullptr;
  return CreateBox(TextId(box.title), box.name.data(),
                   has_choice ? std::vector{box.larger, box.usual} : std::vector<Option>(),
                   has_choice ? box.usual.value : box.usual.text, box.decimals,
                   QDFormat(L"%d.0", box.decimals));
}

Piece QDUnitsFormCreator::CreateLine(const UnitsForm::Line& line) {
  Pieces boxes;
  for (const FormBox& box : line.boxes) {
    if (Ask(driver_, box)) boxes.push_back(UnitBox(box.key));
  }
  const bool halves = form_.columns == 2;
  switch (boxes.size()) {
    case 1:
      if (halves) return Horizontal{kHalfGap, 25, {50, boxes[0]}, 25, kHalfGap};
      return Horizontal{33, kGap, {34, boxes[0]}, kGap, 33};
    case 2:
      if (halves) return Halves(boxes[0], boxes[1]);
      return Horizontal{kHalfGap, 17, {33, boxes[0]}, kGap, {33, boxes[1]}, 17, kHalfGap};
    case 3:
      return Horizontal{{33, boxes[0]}, kGap, {34, boxes[1]}, kGap, {33, boxes[2]}};
    default:
      return {};
  }
}
