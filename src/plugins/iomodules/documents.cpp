#include "plugins/iomodules/channels.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace iomodule;
using namespace screen;

namespace {

// Half the width each; one alone stands in the middle.
Piece SideBySide(const Piece& left, const Piece& right) {
  if (left && right) return Horizontal{{50, left}, kGap, {50, right}};
  if (!left && !right) return {};
  return Horizontal{25, kHalfGap, {50, left ? left : right}, kHalfGap, 25};
}

// In the driver's own unit, whatever the user prefers elsewhere.
FoundVariable Unconverted(FoundVariable variable, int decimals = 3) {
  variable.shown.factor = 0;
  variable.shown.decimals = decimals;
  return variable;
}

class QDViewXmlCreatorHadrel : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  Piece CreateTextView() override { return CreateView(false); }
  Piece CreateAnalogView() override { return CreateView(true); }

  Piece AnalogInputBox(int number, bool analog) const {
    const QDWString code = kAnalogInputs.Code(number);
    const auto input = Find(code);
    if (!input) return {};
    const Limits limits = LimitsOf({code, kBothLimits});
    const Label label(WithUnitPieces(QDText::FromUtf8(input->info.title_xml), *input), kLabelFont);
    const Piece value =
        analog ? Piece(Bar(*input, L" ", limits)) : Piece(Value(Unconverted(*input), limits));
    const Horizontal row{kGap, {40, label}, kGap, {60, value}, kGap};

    const XmlNode* entry = kAnalogInputs.Entry(DeviceNode(), number);
    const QDWString description = entry ? entry->Value(L"Description") : QDWString();
    return Box(
        description.IsEmpty() ? TextId(kAnalogInputs.unnamed, number) : QDText(description),
        analog ? Vertical{kHalfGap, {100, row}, kHalfGap} : Vertical{50, {kLabelLine, row}, 50});
  }

  Piece DigitalBox(const Family& family) {
    const int quantity = family.IsOutputs() ? magnitude::kDigitalOutput : magnitude::kDigitalInput;
    Pieces rows;
    for (int n = 1; n <= family.count; ++n) {
      rows.push_back(
          CreateOneVariableLayout({quantity, magnitude::kNoKind, n, n, TextId(family.unnamed, n)}));
    }
    return CreateBoxLayout(TextId(family.title), rows);
  }

  Piece CreateView(bool analog) {
    const int gap = HeightOfGap(metrics_, kGap);
    const int height = analog ? HeightOfSize(metrics_, kBarLine) + 4 * gap
                              : 2 * (HeightOfSize(metrics_, kLabelLine) + gap);
    Vertical inputs;
    for (int n = 1; n < kAnalogInputs.count; n += 2) {
      const Piece row = SideBySide(AnalogInputBox(n, analog), AnalogInputBox(n + 1, analog));
      if (row) inputs.Add({{height, row}, kGap});
    }
    Vertical view{kGap, {kLabelLine, StatusRow()}};
    if (!inputs.Objects().empty()) view.Add({{kOwnSize, inputs}});
    view.Add({kGap});
    const Piece digitals = SideBySide(DigitalBox(kHadrelInputs), DigitalBox(kHadrelOutputs));
    if (digitals) view.Add({{100, digitals}, kGap});
    return PaddedAcross(view);
  }
};

// Boxes with a row for each channel; the digital ones show their contacts.
class ContactsScreen : public QDDeviceScreen {
 public:
  ContactsScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : QDDeviceScreen(driver, metrics, kAlwaysText) {}

 protected:
  // Before the first box.
  void EmbedContacts(int open, int closed) {
    open_ = EmbedPicture(open);
    closed_ = EmbedPicture(closed);
  }
  Piece ContactsBox(const Family& family) const {
    return RowsBox(family, &ContactsScreen::ContactRow);
  }
  Piece CountersBox(const Family& family) const {
    return RowsBox(family, &ContactsScreen::CounterRow);
  }

 private:
  static constexpr int kContactPixels = 66;  // across: twice the pictures' height

  static Horizontal TitledRow(const FoundVariable& variable) {
    return {kGap, {70, Label(QDText::FromUtf8(variable.info.title_xml), kLabelFont)}, kGap};
  }

  Piece ContactRow(const FoundVariable& variable, const XmlNode* entry) const {
    // At 0 the contact is as it rests.
    const bool rests_closed = entry && entry->Value(L"State").StartsWith(L"NORMALLY_CLOSE");
    QDDriverControlCondition contact;
    contact.NewCondition(variable.shown.name, 0, 0, {{.picture = rests_closed ? closed_ : open_}});
    contact.NewCondition(variable.shown.name, 1, 1, {{.picture = rests_closed ? open_ : closed_}});
    const int width = metrics_.Pixels2Size(kContactPixels).cx;
    return TitledRow(variable).Add(
        {{width, contact}, kGap, {30, Value(Unconverted(variable))}, kGap});
  }

  Piece CounterRow(const FoundVariable& variable, const XmlNode*) const {
    return TitledRow(variable).Add({{30, Value(Unconverted(variable, 0))}, kGap});
  }

  // `entry` is what the user said of the channel, or null.
  using RowMaker = Piece (ContactsScreen::*)(const FoundVariable&, const XmlNode* entry) const;

  Piece RowsBox(const Family& family, RowMaker make_row) const {
    Pieces rows;
    for (int n = 1; n <= family.count; ++n) {
      if (const auto variable = Find(family.Code(n))) {
        rows.push_back((this->*make_row)(*variable, family.Entry(DeviceNode(), n)));
      }
    }
    if (rows.empty()) return {};
    return Box(TextId(family.title), Vertical().AddEqually(rows), kLabelFont);
  }

  QDWString open_, closed_;  // the pictures' ids
};

class QDViewXmlCreatorFennick : public ContactsScreen {
 public:
  using ContactsScreen::ContactsScreen;

 private:
  Piece CreateTextView() override {
    constexpr int kOpenContact = 1659, kClosedContact = 1658;
    EmbedContacts(kOpenContact, kClosedContact);
    Vertical view{kGap, {kLabelLine, StatusRow()}};
    const Piece boxes = SideBySide(ContactsBox(kFennickInputs), ContactsBox(kFennickOutputs));
    if (boxes) view.Add({{100, boxes}, kGap});
    return PaddedAcross(view);
  }
};

class QDViewXmlCreatorGaldor : public ContactsScreen {
 public:
  using ContactsScreen::ContactsScreen;

 private:
  Piece CreateTextView() override {
    constexpr int kOpenContact = 1784, kClosedContact = 1783;
    EmbedContacts(kOpenContact, kClosedContact);
    const Vertical right{
        {50, ContactsBox(kGaldorOutputs)}, kGap, {50, CountersBox(kGaldorCounters)}};
    const Horizontal boxes{kGap, {50, ContactsBox(kGaldorInputs)}, kGap, {50, right}, kGap};
    return Vertical{kGap, {kLabelLine, StatusRow()}, kGap, {100, boxes}, kGap};
  }
};

// Framed rows of checks, one frame below the other.
class ChannelSelection : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 protected:
  using Line = QDDriverLayout::CObject;
  struct Section {
    int weight;
    Piece piece;
  };
  struct Checks {
    std::vector<Line> lines;
    Names names;
  };

  // A channel that is not offered moves no other into an earlier row.
  Checks ChecksOf(const Bank& bank, bool titled) const {
    Checks checks;
    for (int first = bank.first; first <= bank.last; first += bank.columns) {
      Pieces row;
      for (int n = first; n < first + bank.columns && n <= bank.last; ++n) {
        const QDWString code = bank.family.Code(n);
        const auto variable = Find(code);
        std::optional<Offered> offered = Offer(code, false);
        if (!variable || !offered) continue;
        offered->check.font = kLabelFont;
        offered->check.text =
            titled ? QDText::FromUtf8(variable->info.title_xml) : QDText(QDFormat(L"%d", n));
        row.push_back(offered->check);
        checks.names.push_back(offered->name);
      }
      if (!row.empty()) checks.lines.push_back({kLabelLine, CheckRow(row)});
    }
    return checks;
  }

  static Piece StackRows(QDText title, const std::vector<Line>& lines) {
    if (lines.empty()) return {};
    const int gaps = static_cast<int>(lines.size()) + 1, rest = 100 % gaps;
    Vertical column;
    column.AddRemainder(rest / 2);
    for (const Line& line : lines) column.Add({100 / gaps, line});
    return Box(std::move(title), column.Add({100 / gaps}).AddRemainder(rest - rest / 2));
  }

  Piece DigitalSection(const Bank& bank) const {
    return StackRows(TextId(bank.family.title) + L" - " + bank.Housing(driver_),
                     ChecksOf(bank, false).lines);
  }

  // The boxes that are there share the width.
  static Piece Across(const Piece& left, const Piece& right = {}) {
    if (left && right) return SideBySide(left, right);
    return left || right ? Horizontal{{100, left ? left : right}} : Piece();
  }

  // The last one takes what the division leaves over.
  static Piece Stack(std::vector<Section> sections) {
    std::erase_if(sections, [](const Section& section) { return !section.piece; });
    int total = 0, left = 100;
    for (const Section& section : sections) total += section.weight;
    Vertical column;
    for (const Section& section : sections) {
      const bool last = &section == &sections.back();
      const int share = last ? left : section.weight * (100 / total);
      column.Add({{share, section.piece}});
      if (!last) column.Add({kGap});
      left -= share;
    }
    return PaddedAcross(column);
  }

 private:
  static Piece CheckRow(const Pieces& checks) {
    const int count = static_cast<int>(checks.size()), rest = 100 % count;
    Horizontal row;
    row.AddRemainder(rest / 2);
    for (const Piece& check : checks) {
      if (&check != &checks.front()) row.Add({kHalfGap});
      row.Add({{100 / count, check}});
    }
    return row.AddRemainder(rest - rest / 2);
  }
};

class QDSelectionXmlCreatorHadrel : public ChannelSelection {
 public:
  explicit QDSelectionXmlCreatorHadrel(const SelectionRequest& request)
      : ChannelSelection(request), for_tables_((request.mask & kTableKinds) == kTableKinds) {}

 private:
  static constexpr uint32_t kTableKinds = 0x1FFC0;

  Piece AnalogSection(const Bank& bank, bool with_all) const {
    Checks checks = ChecksOf(bank, true);
    if (with_all && !checks.names.empty()) {
      checks.lines.push_back({kEditLine, Horizontal{25, {50, AllCheck(checks.names)}, 25}});
    }
    return Across(StackRows(TextId(bank.family.title), checks.lines));
  }

  Piece CreateSelection() override {
    const Section inputs{2, AnalogSection(kAnalogInputBank, for_tables_)};
    if (!Asks(kLiveKinds)) return Stack({inputs});
    return Stack({inputs,
                  {1, AnalogSection(kAnalogOutputBank, false)},
                  {2, Across(DigitalSection(kOwnInputs), DigitalSection(kExpansionInputs))},
                  {2, Across(DigitalSection(kOwnOutputs), DigitalSection(kExpansionOutputs))}});
  }

  const bool for_tables_;
};

template <const Family& kInputs, const Family& kOutputs>
class ContactsSelection : public ChannelSelection {
 public:
  using ChannelSelection::ChannelSelection;

 private:
  Piece CreateSelection() override {
    constexpr int kColumns = 4;
    if (!Asks(kLiveKinds)) return Stack({});
    std::vector<Section> sections;
    for (const Family* family : {&kInputs, &kOutputs}) {
      sections.push_back({2, Across(DigitalSection({*family, 1, family->count, kColumns}))});
    }
    return Stack(sections);
  }
};

using QDSelectionXmlCreatorFennick = ContactsSelection<kFennickInputs, kFennickOutputs>;
using QDSelectionXmlCreatorGaldor = ContactsSelection<kGaldorInputs, kGaldorOutputs>;

constexpr wchar_t kChannelsWanted[] = L"type=INPUTSOUTPUTS";

bool WantsChannels(const QDDriverServices::Parameters& parameters) {
  return std::ranges::count(parameters, QDWString(kChannelsWanted)) > 0;
}

bool GaldorReadSetupProc(QDDriver* driver, QDDriverServices::Parameters& parameters, QDString& xml,
                         void*) {
  return WantsChannels(parameters) && ReadInputsOutputsSetup(*driver, xml);
}

bool GaldorWriteSetupProc(QDDriver* driver, QDDriverServices::Parameters& parameters,
                          const XmlDocument& posted) {
  return WantsChannels(parameters) && posted.IsOK() && ReplaceLists(*driver, *posted.Root());
}

template <const Module& kModule>
bool DeviceWriteSetupProc(QDDriver* driver, QDDriverServices::Parameters& parameters,
                          const XmlDocument& posted) {
  for (const QDWString& parameter : parameters) {
    if (parameter == kChannelsWanted) {
      return posted.IsOK() && MergeChannels(kModule, *driver, *posted.Root());
    }
    if (kModule.scaled && parameter == L"type=LIMIT") {
      return ProcessHttpDeviceWriteLimitSetup(driver, posted.Root());
    }
  }
  return false;
}

const PluginDocuments kHadrelDocuments(QDDriverDeviceHadrel::GetThisClass(),
                                       {.screen = Screen<QDViewXmlCreatorHadrel>,
                                        .selection = Selection<QDSelectionXmlCreatorHadrel>,
                                        .write_setup = DeviceWriteSetupProc<kHadrel>});

const PluginDocuments kFennickDocuments(QDDriverDeviceFennick::GetThisClass(),
                                        {.screen = Screen<QDViewXmlCreatorFennick>,
                                         .selection = Selection<QDSelectionXmlCreatorFennick>,
                                         .selection_kinds = kLiveKinds,
                                         .write_setup = DeviceWriteSetupProc<kFennick>});

const PluginDocuments kGaldorDocuments(QDDriverDeviceGaldor::GetThisClass(),
                                       {.screen = Screen<QDViewXmlCreatorGaldor>,
                                        .selection = Selection<QDSelectionXmlCreatorGaldor>,
                                        .selection_kinds = kLiveKinds,
                                        .read_setup = GaldorReadSetupProc,
                                        .write_setup = GaldorWriteSetupProc});

}  // namespace
