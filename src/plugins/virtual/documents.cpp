#include "plugins/virtual/documents.h"

#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "driversupport/virtual/calculated_variables.h"
#include "tools/guid.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

VariableList CalculatedVariables(QDDriver& group,
                                 const std::function<bool(uint32_t flags)>& passes) {
  VariableList variables;
  ForEachVariable(group, [&](unsigned index, const tagSVariableInfo& info) {
    if (index > 0 && passes(info.flags)) AppendListed(variables, group, info.name);
  });
  return variables;
}

QDWString GroupName(const QDDriver& group) {
  QDWString prefix, name;
  SplitDriverName(group.Name(), prefix, name);
  return name;
}

namespace {

// "DO1" is on or off; "DOSE" is a number.
bool IsDigital(std::wstring_view code) {
  return (code.starts_with(L"DO") || code.starts_with(L"DI")) &&
         code.find_first_not_of(L"0123456789", 2) == code.npos;
}

class QDViewXmlCreatorVIRTUAL : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

  // The group goes by the name that its user gave it.
  bool CreateXmlCode(QDString& xml, const QDWString&) override {
    QDScreenWriter out(metrics_);
    {
      const auto document = out.Open("varsViewer");
      out.Text("id", guidtow(driver_.DriverGUID()));
      out.Text("device", GroupName(driver_));
      out.Word("type", "TEXT");
      WriteOutermost(out, IsStarting() ? CreateStartingView() : CreateTextView());
    }
    xml.Assign(out.Xml());
    return true;
  }

 private:
  Piece CreateRow(const ListedVariable& variable) const {
    QDDriverControlValue value;
    value.font = kValueFont;
    value.AddVariable(variable.shown, !IsDigital(variable.info.name));
    value.SetLimits(LimitsOf({variable.info.name, kBothLimits}));
    const Label label(WithUnitPieces(QDText::FromUtf8(variable.info.title_xml), variable),
                      kLabelFont);
    return Horizontal{20, {40, label}, kGap, {20, value}, 20};
  }

  Piece CreateTextView() override {
    VariableList variables =
        CalculatedVariables(driver_, [](uint32_t flags) { return flags & kFlagScreen; });
    SortByTitle(variables);
    Vertical view{kGap, {kLabelLine, StatusRow()}};
    if (variables.empty()) return view.Add({{100, BlinkingNotice(TextId(34502_text))}, kGap});

    const int gaps = static_cast<int>(variables.size()) + 1;
    const int between = 100 / gaps, rest = 100 % gaps;
    view.AddRemainder(rest / 2);
    for (const ListedVariable& variable : variables) {
      view.Add({between, kGap, {kLabelLine, CreateRow(variable)}});
    }
    return view.Add({between}).AddRemainder(rest - rest / 2).Add({kGap});
  }
};

class QDSelectionXmlCreatorVIRTUAL : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    Pieces rows;
    Names names;
    for (const ListedVariable& variable :
         CalculatedVariables(driver_, [this](uint32_t flags) { return Asks(flags); })) {
      const std::optional<Offered> offered = Offer(variable.info.name);
      if (!offered) continue;
      QDText title = variable.title;
      if (offered->HasVariants()) title += L"*";
      rows.push_back(
          Horizontal{{80, MultiCheck(title, {offered->name})}, kGap, {20, offered->check}});
      names.push_back(offered->name);
    }
    if (rows.empty()) return PaddedAcross(Label(TextId(34295_text), kNoticeFont));
    if (Asks(kFlagsLogged & ~kFlagReport)) {
      rows.insert(rows.begin(), Horizontal{80, kGap, {20, AllCheck(std::move(names))}});
    }
    return PaddedAcross(PaddedAcross(CentredLines(rows, kEditLine)));
  }
};

const PluginDocuments kDocuments(QDDriverVirtualCalculatedVariables::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorVIRTUAL>,
                                  .selection = Selection<QDSelectionXmlCreatorVIRTUAL>,
                                  .selection_kinds = UINT32_MAX});

}  // namespace
