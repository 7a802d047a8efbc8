#include "platform/ui/message_box.h"
#include "plugins/arvel/card_dialogs.h"
#include "plugins/arvel/device_cfg.h"
#include "plugins/arvel/select_variables.h"
#include "plugins/common/analyser_dialogs.h"
#include "usrsupport/driver_page.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/units_dialog.h"

using namespace arvel;

namespace {

using Arvel = QDDriverDeviceArvel;

Arvel& Analyser(QDDriverDevice& device) { return static_cast<Arvel&>(device); }

// An input that a card gives the analyser.
struct Channel {
  int number;
  QDWString title;
  QDWString label;  // with its unit
  int decimals;
};

std::vector<Channel> Channels(QDDriverDevice& device, int magnitude) {
  std::vector<Channel> channels;
  for (int n = 1; n <= kArvelInputs; ++n) {
    QDWString unit, title;
    const QDWString code = ChannelCode(magnitude, n);
    const std::optional<FoundVariable> input = FindVariable(device, code);
    if (!input || !Probe{code, true, true}.Ask(device, unit, title)) continue;
    channels.push_back({n, title, unit.IsEmpty() ? title : QDFormat(L"%s (%s)", title, unit),
                        input->info.user_decimals});
  }
  return channels;
}

constexpr UnitChoice kApparentEnergies[] = {{L"MVAh", L"6"}, {L"kVAh", L"3"}};

DecimalsPage ChannelDecimals(QDDriverDevice& device, int tab, int magnitude, const wchar_t* name) {
  DecimalsPage page{{tab}, {}};
  for (const Channel& channel : Channels(device, magnitude)) {
    page.rows.push_back({QDFormat(name, channel.number), channel.label, {}, 6, channel.decimals});
  }
  return page;
}

UnitsTable Units(QDDriverDevice& device) {
  UnitsTable table = UsualUnits();
  table.rows.push_back({L"VAE", 32235_text, kApparentEnergies});
  table.lines = L"V HZ D|A AP-VA CP-IP|AE CE-IE VAE";
  table.tab = {825_text};
  table.pages = {ChannelDecimals(device, 487_text, kCounter, L"C%d"),
                 ChannelDecimals(device, 540_text, kAnalogInput, L"AI%d")};
  return table;
}

QDWString Paragraphs(const Words& first, const Words& second) {
  return QDFormat(L"%s\n\n%s", first.text, second.text);
}

// It names the field, unless two of them are in the wrong order.
QDWString FieldMessage(const LimitsRow& row, LimitField field, const QDWString& reason) {
  constexpr int kNames[] = {32276_text, 32272_text, 32274_text, 32273_text, 32275_text};
  const bool of_two = row.sides != Sides::kPowerFactor && reason == Words(352_text).text;
  return Paragraphs(row.head.IsEmpty() ? row.title : row.head,
                    of_two ? reason : Paragraphs(kNames[field], reason));
}
const LimitsRules kByField{.message = FieldMessage};

Words Imported(int text) { return Words(text).text += L" (+)"; }
Words Exported(int text) { return Words(text).text += L" (-)"; }

LimitsPage CDlgLimitsGeneralArvel() {
  return {{825_text, 1680},
          {{L"VPN", 342_text, L"(V)", Sides::kBoth},
           {L"VPP", 343_text, L"(V)", Sides::kBoth},
           {L"VN", 32929_text, L"(V)", Sides::kBoth},
           {L"HZ", 135_text, L"(Hz)", Sides::kBoth},
           {L"T", 32750_text, L"\u00B0C", Sides::kBoth, Nominal::kAny, {L"TI", true}},
           {L"A", 126_text, L"(A)"},
           {L"AN", 272_text, L"(A)"},
           {L"DA", 347_text, L"(%)", Sides::kUpper, Nominal::kBelow100},
           {L"DV", 346_text, L"(%)", Sides::kUpper, Nominal::kBelow100}},
          L"VPN=46 A=28|VPP=46 AN=28|VN=46 DV=28|HZ=46 DA=28|T=46",
          kByField};
}

LimitsPage CDlgLimitsPowerArvel() {
  const auto factor = [](const wchar_t* key, const Words& title, int range_text) {
    return LimitsRow{.key = key,
                     .title = title,
                     .unit = {},
                     .sides = Sides::kPowerFactor,
                     .range_text = range_text};
  };
  return {{128_text, 1681},
          {factor(L"PF", Imported(133_text), 911_text),
           factor(L"NPF", Exported(133_text), 911_text),
           factor(L"COS", Imported(32961_text), 32965_text),
           factor(L"NCOS", Exported(32961_text), 32965_text),
           {L"AP", Imported(240_text), L"(Kw)"},
           {L"IP", Imported(345_text), L"(Kvar)"},
           {L"VA", Imported(241_text), L"(Kva)"},
           {L"CP", Imported(344_text), L"(Kvar)"},
           {L"NAP", Exported(240_text), L"(Kw)"},
           {L"NIP", Exported(345_text), L"(Kvar)"},
           {L"NVA", Exported(241_text), L"(Kva)"},
           {L"NCP", Exported(344_text), L"(Kvar)"}},
          L"PF=46 AP=27 IP=27|NPF=46 NAP=27 NIP=27|COS=46 VA=27 CP=27|NCOS=46 NVA=27 NCP=27",
          kByField};
}

LimitsPage CDlgLimitsMaxDemandArvel() {
  LimitsPage page{{271_text, 1687},
                  {{L"MD_AP", Imported(240_text), L"(Kw)"},
                   {L"NMD_AP", Exported(240_text), L"(Kw)"},
                   {L"MD_VA", Imported(241_text), L"(Kva)"},
                   {L"NMD_VA", Exported(241_text), L"(Kva)"},
                   {L"MD_A", 126_text, L"(A)"}},
                  L"MD_AP=27 NMD_AP=27|MD_VA=27 NMD_VA=27|MD_A=28",
                  kByField};
  for (LimitsRow& row : page.rows) {
    row.head = QDFormat(L"%s - %s", page.tab.caption.text, row.title.text);
  }
  return page;
}

LimitsPage CDlgLimitsArmonicArvel(const FormDialog::Tab& tab, const wchar_t* key,
                                  const wchar_t* unit) {
  constexpr const wchar_t* kBlocks[] = {L"low", L"middle", L"high"};
  LimitsPage page =
      HarmonicLimits(tab, key, kOrders, unit, {.accepts_100 = true, .side_by_side = true});
  page.lines = L"fundamental=33|low middle high";
  for (int order = 1; order <= kOrders; ++order) {
    LimitsRow& row = page.rows[order - 1];
    row.head = Paragraphs(tab.caption, row.title);
    if (order > 1) row.block = kBlocks[(order - 2) / kOrdersOfBlock];
  }
  return page;
}

LimitsPage CDlgLimitsAnalogArvel(QDDriverDevice& device) {
  LimitsPage page{{540_text, 141}, {}, nullptr, kByField};
  for (const Channel& channel : Channels(device, kAnalogInput)) {
    page.rows.push_back({.key = QDFormat(L"AI%d", channel.number),
                         .title = channel.label,
                         .unit = {},
                         .sides = Sides::kBoth,
                         .head = Paragraphs(540_text, channel.title),
                         .block = L"inputs",
                         .decimals = -6});
  }
  return page;
}

LimitsTable Limits(QDDriverDevice& device) {
  LimitsTable table{{CDlgLimitsGeneralArvel(), CDlgLimitsPowerArvel(), CDlgLimitsMaxDemandArvel(),
                     CDlgLimitsArmonicArvel({808_text, 142}, L"ARM%dV", L"(V)"),
                     CDlgLimitsArmonicArvel({809_text, 143}, L"ARM%dA", L"(A)"),
                     CDlgLimitsAnalogArvel(device)}};
  if (table.pages.back().rows.empty()) table.pages.pop_back();
  return table;
}

using CDlgUnitsArvel = TableDialog<UnitsDialog, Units>;
using CDlgLimitsArvel = TableDialog<LimitsDialog, Limits>;

// A memory card records in a period of its own.
bool SetupArvelDriver(const OptionsCall& call) {
  QDDlgDriverDeviceCfg dialog(call);
  if (Analyser(call.device).HasMemoryCard()) dialog.DisablePeriod();
  return dialog.DoModal() == IDOK;
}

template <int kSlot>
constexpr OptionsButton SlotButton(OptionsButton::Place place) {
  return {place,
          [](const OptionsCall& call) { return SetupSlotCard(call, kSlot); },
          {.picture = 1722},
          [](QDDriverDevice& device, OptionsButton::Look& look) {
            look.shown = Analyser(device).HasSlot(kSlot);
          },
          [](QDDriverDevice& device) { return CardCaption(Analyser(device), kSlot, true); }};
}

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupArvelDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgArvel>, {.picture = 1673}},
    {OptionsButton::kUnits, Open<CDlgUnitsArvel>},
    {OptionsButton::kLimits, Open<CDlgLimitsArvel>},
    SlotButton<0>(OptionsButton::kGeneric1),
    SlotButton<1>(OptionsButton::kGeneric2),
    SlotButton<2>(OptionsButton::kGeneric3),
};

// Its events are one variable, which is chosen or dropped without a dialog.
bool Select(const SelectionCall& call) {
  if (call.mask & kFlagDeviceEvents) return ToggleVariable(call, L"TEVE");
  if (call.mask & call.driver.Flags()) return Open<CDlgSelectVarArvel>(call);
  AfxMessageBox(32239_text, MB_OK, call.parent);
  return false;
}

constexpr Plugin kPlugin{.buttons = kButtons, .select = Select, .select_kinds = ~0u};

const PluginEntry InitializeUsrDriver_Arvel(Arvel::GetThisClass(), kPlugin);

}  // namespace
