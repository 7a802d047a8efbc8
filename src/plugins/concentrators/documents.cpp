// The screen and the selection of the four pulse concentrators.
#include "plugins/common/documents_spread.h"
#include "plugins/concentrators/models.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

QDText TitleOf(const FoundVariable& variable) { return QDText::FromUtf8(variable.info.title_xml); }

QDText TitleAndUnit(const FoundVariable& variable) {
  const QDWString unit = variable.Unit();
  return unit.IsEmpty() ? TitleOf(variable) : TitleOf(variable) + L" (" + unit + L")";
}

class QDViewXmlCreatorConcentrator : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  // How high a box's rows are. Centred ones stay level with the bars beside them.
  enum Slots { kLines, kCentredLines, kBars };
  struct WeightedBox {
    int weight;
    Piece box;
  };

  Piece CreateTextView() override { return CreateInputsLayout(false); }
  Piece CreateAnalogView() override { return CreateInputsLayout(true); }

  static Piece ValueRow(const FoundVariable& variable, Piece value) {
    const Label label(TitleAndUnit(variable), kLabelFont);
    return Horizontal{kHalfGap, {55, label}, kHalfGap, {45, std::move(value)}, kHalfGap};
  }

  Piece CreateCounterRow(int n) const {
    const auto counter = Find(QDFormat(L"C%d", n));
    return counter ? ValueRow(*counter, Value(*counter)) : Piece();
  }

  Piece CreateFlowRow(int n, bool analog) const {
    const QDWString code = QDFormat(L"F%d", n);
    const auto flow = Find(code);
    if (!flow) return {};
    const Limits limits = LimitsOf({code, kBothLimits});
    if (!analog) return ValueRow(*flow, Value(*flow, limits));
    QDDriverControlBar bar = Bar(*flow, L" ", limits);
    bar.font = {};
    return ValueRow(*flow, bar);
  }

  Piece CreateDigitalRow(const wchar_t* code) const {
    constexpr int kContactWidth = 52;  // pixels, with a margin
    const auto digital = Find(code);
    if (!digital) return {};
    QDDriverControlCondition contact;
    contact.NewCondition(digital->shown.name, 0, 0, {{.picture = open_contact_}});
    contact.NewCondition(digital->shown.name, 1, 1, {{.picture = closed_contact_}});
    return Horizontal{kHalfGap,
                      {100, Label(TitleOf(*digital), kLabelFont)},
                      kHalfGap,
                      {metrics_.Pixels2Size(kContactWidth).cx, contact},
                      kHalfGap};
  }

  // A missing row keeps its place.
  Piece CreateRowsBox(int title, const Pieces& rows, Slots slots) const {
    if (Present(rows).empty()) return {};
    const Piece empty = slots == kBars ? Piece(Horizontal{100}) : Piece(Vertical{100});
    Vertical column{50};
    for (size_t i = 0; i < rows.size(); ++i) {
      Piece row = rows[i];
      if (row && slots == kCentredLines) row = Vertical{50, {kLabelLine, row}, 50};
      if (i > 0) column.Add({LookOf(driver_).row_gap});
      column.Add({{slots == kLines ? kLabelLine : kBarLine, row ? row : empty}});
    }
    return Box(TextId(title), column.Add({50}));
  }

  // What the division leaves over goes to the first.
  static Piece SideBySide(std::vector<WeightedBox> boxes) {
    std::erase_if(boxes, [](const WeightedBox& one) { return !one.box; });
    int total = 0;
    for (const WeightedBox& one : boxes) total += one.weight;
    int rest = total ? 100 % total : 0;
    Horizontal row;
    for (const WeightedBox& one : boxes) {
      row.Add({{one.weight * (100 / total) + std::exchange(rest, 0), one.box}, kGap});
    }
    return row;
  }

  Piece CreateInputsLayout(bool analog) {
    constexpr int kOpenContact = 1008, kClosedContact = 1009;
    open_contact_ = EmbedPicture(kOpenContact);
    closed_contact_ = EmbedPicture(kClosedContact);

    Pieces counters, flows, inputs, outputs;
    for (int n = 1; n <= ConcentratorOf(driver_).Inputs(); ++n) {
      counters.push_back(CreateCounterRow(n));
      flows.push_back(CreateFlowRow(n, analog));
      inputs.push_back(CreateDigitalRow(QDFormat(L"DI%d", n)));
      outputs.push_back(CreateDigitalRow(QDFormat(L"DO%d", n)));
    }
    const Piece flows_box = CreateRowsBox(32278_text, flows, analog ? kBars : kLines);
    const Slots slots = analog && flows_box ? kCentredLines : kLines;
    const Piece boxes = SideBySide({{4, CreateRowsBox(487_text, counters, slots)},
                                    {4, flows_box},
                                    {3, CreateRowsBox(570_text, inputs, slots)},
                                    {3, CreateRowsBox(571_text, outputs, slots)}});
    return PaddedAcross(
        Vertical{kGap, {kLabelLine, QDDriverControlStatus()}, kGap, {100, boxes}, kGap});
  }

  QDWString open_contact_, closed_contact_;
};

constexpr size_t kMostUnhalved = 12, kMostWithoutThirds = 16;

Piece Indented(Piece column) { return Horizontal{kGap, 25, {75, std::move(column)}, kGap}; }

Piece AiryGrid(Pieces checks) {
  Vertical column{50};
  if (checks.size() <= kMostUnhalved) {
    for (const Piece& check : checks) column.Add({kHalfGap, {kLabelLine, check}});
    return Indented(column.Add({kHalfGap, 50}));
  }
  const size_t lines = (checks.size() + 1) / 2;
  checks.resize(2 * lines);
  for (size_t i = 0; i < lines; ++i) {
    const Horizontal line{kGap, {50, checks[i]}, kGap, {50, checks[lines + i]}, kGap};
    column.Add({kGap, {kLabelLine, line}});
  }
  return PaddedAcross(column.Add({kGap, 50}));
}

Piece SpreadGrid(const Pieces& checks) { return Indented(Spread(checks)); }

// In columns of those shares, when there are more than `most_in_one`.
Piece CloseGrid(Pieces checks, size_t most_in_one, std::vector<int> shares) {
  const bool single = checks.size() <= most_in_one;
  if (single) shares = {67};
  const size_t lines = (checks.size() + shares.size() - 1) / shares.size();
  checks.resize(lines * shares.size());
  Vertical column{kGap, 50};
  for (size_t i = 0; i < lines; ++i) {
    Horizontal line;
    if (single) line.Add({33});
    for (size_t place = 0; place < shares.size(); ++place) {
      if (place > 0) line.Add({kGap});
      line.Add({{shares[place], checks[place * lines + i]}});
    }
    if (i > 0) column.Add({kHalfGap});
    column.Add({{kLabelLine, line}});
  }
  return PaddedAcross(column.Add({50, kGap}));
}

class QDSelectionXmlCreatorConcentrator : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateVariableCheck(const wchar_t* code) const {
    std::optional<Offered> offered = Offer(code);
    const auto variable = Find(code);
    if (!offered || !variable) return {};
    QDDriverControlCheck& check = offered->check;
    check.font = SansSerif(kNormal, kRight);
    check.horizontal_align = kLeft;
    check.text = TitleAndUnit(*variable);
    if (offered->HasVariants()) check.text += L" *";
    return check;
  }

  Piece CreateFamilyLayout(const wchar_t* family) const {
    Pieces checks;
    for (int n = 1; n <= ConcentratorOf(driver_).Inputs(); ++n) {
      checks.push_back(CreateVariableCheck(QDFormat(L"%s%d", family, n)));
    }
    checks = Present(std::move(checks));
    if (checks.empty()) return {};
    switch (LookOf(driver_).grid) {
      case ConcentratorLook::kAiryHalves:
        return AiryGrid(checks);
      case ConcentratorLook::kSpread:
        return SpreadGrid(checks);
      case ConcentratorLook::kThirds:
        return CloseGrid(checks, kMostWithoutThirds, {33, 34, 33});
      case ConcentratorLook::kHalves:
        return CloseGrid(checks, kMostUnhalved, {50, 50});
    }
    return {};
  }

  Piece CreateSelection() override {
    constexpr std::pair<const wchar_t*, int> kFamilies[] = {{L"C", 487_text},
                                                            {L"DI", 570_text},
                                                            {L"DO", 571_text},
                                                            {L"DOP", 34205_text},
                                                            {L"F", 32278_text}};
    QDDriverControlTab tabs;
    for (const auto& [family, title] : kFamilies) {
      tabs.AddTab(CreateFamilyLayout(family), -1, TextId(title));
    }
    return WithTariffNote(tabs);
  }
};

constexpr Documents kDocuments{.screen = Screen<QDViewXmlCreatorConcentrator>,
                               .selection = Selection<QDSelectionXmlCreatorConcentrator>};
const PluginDocuments kXarel(QDDriverTCPDeviceXarel::GetThisClass(), kDocuments);
const PluginDocuments kZephan(QDDriverTCPDeviceZephan::GetThisClass(), kDocuments);
const PluginDocuments kYalden(QDDriverDeviceYalden::GetThisClass(), kDocuments);
const PluginDocuments kAbrel(QDDriverDeviceAbrel::GetThisClass(), kDocuments);

}  // namespace
