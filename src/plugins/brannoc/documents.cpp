#include "driversupport/devices/meters/brannoc.h"
#include "plugins/brannoc/modules.h"
#include "plugins/common/documents_spread.h"
#include "plugins/common/documents_user_variables.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

constexpr int kNoPicture = -1;

Piece Padded(const Piece& content) { return PaddedDown(PaddedAcross(content)); }

// The main tabs, with the page of each module behind them; no piece when there is no page. `frame`
// goes around what a main tab holds.
Piece CreateTabs(QDDriver& driver, const std::function<Piece(const BrannocModule&)>& page_of,
                 Piece (*frame)(const ModuleRange& range, const Piece& content)) {
  QDDriverControlTab tabs;
  for (const ModuleRange& range : ModuleRangesOf(driver)) {
    QDDriverControlTab modules;
    for (const BrannocModule& module : range.modules) {
      modules.AddTab(page_of(module), kNoPicture, module.caption.ForDocument());
    }
    if (modules.tabs.empty()) continue;
    const Piece content = range.own ? modules.tabs.front().layout : PaddedAcross(modules);
    tabs.AddTab(frame(range, content), kNoPicture, range.caption.ForDocument());
  }
  return tabs.tabs.empty() ? Piece() : tabs;
}

class QDViewXmlCreatorBrannoc : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  Piece CreateRow(const ModuleVariable& variable, bool analog) const {
    const FoundVariable& found = variable.found;
    if (variable.kind == ModuleVariable::kDigital) {
      QDDriverControlValue state;
      state.font = kValueFont;
      state.AddDigitalVariable(found.shown.name, found.info.flags);
      return Beside(Label(variable.label, kLabelFont), 70, state);
    }
    const Label label(WithUnitPieces(variable.label, found), kLabelFont);
    if (analog) return Beside(label, 30, Bar(found, L"  ", {}));
    const Limits limits = variable.kind == ModuleVariable::kVoltage
                              ? LimitsOf({L"VPN", kBothLimits})
                              : LimitsOf({L"A", kUpperLimits});
    return Beside(label, 70, Value(found, limits));
  }

  Piece CreatePage(const BrannocModule& module, bool analog) const {
    const auto box = [&](ModuleVariable::Kind kind, int title) {
      Pieces rows;
      for (const ModuleVariable& variable : module.variables) {
        if (variable.kind == kind) rows.push_back(CreateRow(variable, analog));
      }
      return Box(TextId(title), Spread(rows, analog ? kBarLine : kLabelLine), kLabelFont);
    };
    const Vertical left{{80, box(ModuleVariable::kCurrent, 126_text)},
                        kGap,
                        {20, box(ModuleVariable::kVoltage, 157_text)}};
    return Beside(left, 50, Vertical{{100, box(ModuleVariable::kDigital, 570_text)}});
  }

  Piece CreateModuleTabs(bool analog) const {
    return CreateTabs(
        driver_, [&](const BrannocModule& module) { return CreatePage(module, analog); },
        [](const ModuleRange&, const Piece& content) -> Piece {
          return PaddedAcross(PaddedDown(content));
        });
  }

  static Piece BelowStatus(const Piece& content) {
    return PaddedAcross(Vertical{kGap, {kLabelLine, StatusRow()}, kGap, {100, content}, kGap});
  }

  Piece CreateTextView() override {
    const Piece tabs = CreateModuleTabs(false);
    return BelowStatus(PaddedAcross(Padded(tabs ? tabs : BlinkingNotice(TextId(34246_text)))));
  }

  Piece CreateAnalogView() override {
    const Piece tabs = CreateModuleTabs(true);
    return BelowStatus(tabs ? PaddedAcross(tabs) : BlinkingNotice(TextId(34246_text)));
  }
};

class QDSelectionXmlCreatorBrannoc : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreatePage(const BrannocModule& module) const {
    Vertical page{50};
    bool any = false;
    for (const ModuleVariable& variable : module.variables) {
      const std::optional<Offered> offered = Offer(variable.code);
      if (!offered) continue;
      const Piece row = Beside(MultiCheck(variable.label, {offered->name}), 80, offered->check);
      page.Add({kGap, {LAYOUT_SIZE_EDIT, row}});
      any = true;
    }
    return any ? page.Add({kGap, 50}) : Piece();
  }

  Piece CreateSelection() override {
    return PaddedAcross(Padded(CreateTabs(
        driver_, [this](const BrannocModule& module) { return CreatePage(module); },
        [](const ModuleRange& range, const Piece& content) {
          return range.own ? content : PaddedDown(content);
        })));
  }
};

const PluginDocuments kDocuments(QDDriverDeviceBrannoc::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorBrannoc>,
                                  .selection = Selection<QDSelectionXmlCreatorBrannoc>});

}  // namespace
