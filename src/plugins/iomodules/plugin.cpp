#include "core/main_cfg.h"
#include "deviceconfig/dialog_table.h"
#include "platform/ui/message_box.h"
#include "plugins/iomodules/channels.h"
#include "plugins/iomodules/galdor_dialogs.h"
#include "plugins/iomodules/inputs_dialog.h"
#include "support/driver_types.h"
#include "usrsupport/documents/plugin_documents.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/setup_dialog.h"
#include "xmlsupport/creator_view.h"

using namespace iomodule;
using namespace ui;

namespace {

// Shows what the module says of itself; it has nothing to set.
template <typename Driver>
class IdentityDialog : public DeviceSetupDialog {
 public:
  explicit IdentityDialog(const OptionsCall& call)
      : DeviceSetupDialog(call), module_(static_cast<Driver&>(call.device)) {}
  void OnOK() override { EndDialog(IDOK); }

 protected:
  virtual Information Identity() const = 0;

  typename Driver::CDeviceCfg cfg_;

 private:
  bool ReadConfiguration() override { return module_.GetDeviceCfg(cfg_); }
  void AddPages() override {
    constexpr int kWidth = 400;
    BeginPage({});
    EndPage({AddInformation(Identity()), kWidth});
  }

  Driver& module_;
};

enum Captions { kNumbers, kTitles, kTitlesAndUnits };

Words CaptionOf(QDDriver& driver, const Family& family, int number, Captions captions) {
  if (captions == kNumbers) return QDFormat(L"%d", number);
  const auto variable = FindVariable(driver, family.Code(number));
  if (!variable) return {family.unnamed, number};
  const QDWString title = VariableTitle(variable->info);
  const QDWString unit = captions == kTitlesAndUnits ? variable->Unit() : QDWString();
  return unit.IsEmpty() ? title : QDFormat(L"%s (%s)", title.Text(), unit.Text());
}

// A bank's channels below "Digital outputs - Hadrel".
OutputGroup GroupOf(QDDriver& driver, const Bank& bank, Captions captions) {
  const QDWString kind = Words(bank.family.title).text;
  OutputGroup group{
      QDFormat(L"%s - %s", kind.Text(), bank.Housing(driver).Text()), {}, bank.columns};
  for (int n = bank.first; n <= bank.last; ++n) {
    group.choices.push_back({bank.family.Code(n), CaptionOf(driver, bank.family, n, captions)});
  }
  return group;
}

OutputGroup ColumnOf(QDDriver& driver, const Family& family) {
  return GroupOf(driver, {family, 1, family.count, 1}, kTitles);
}

QDWString InOutCaption(QDDriverDevice&) {
  return QDFormat(L"%s / %s", Words(33882_text).text.Text(), Words(33883_text).text.Text());
}

class ChannelSelectionDialog : public SelectionDialog {
 public:
  explicit ChannelSelectionDialog(const SelectionCall& call) : SelectionDialog(call) {}

 protected:
  Words Note() const override { return {}; }  // no channel is split by tariff

  // The boxes in their frame, line after line. With `all`, a button below ticks them at once.
  Group AddGroup(const OutputGroup& group, bool all = false) {
    constexpr int kMargins = 34;
    const int frame = Add(kGroupBox, group.title);
    std::vector<std::vector<Cell>> columns(group.columns);
    std::vector<int> offered;
    int widest = 0;
    for (size_t i = 0; i < group.choices.size(); ++i) {
      const VariableChoice& choice = group.choices[i];
      const int box = AddBox(choice.code, choice.caption);
      columns[i % group.columns].push_back(Put(box));
      widest = std::max(widest, choice.caption.Width() + kMargins);
      if (IsOffered(choice.code)) offered.push_back(box);
    }
    Added(frame).EnableWindow(!offered.empty());
    std::vector<Cell> row;
    for (std::vector<Cell>& column : columns) row.push_back(Column(std::move(column)));
    std::vector<Cell> content{Row(std::move(row))};
    if (all) {
      const int button = AddButton(183_text, std::move(offered));
      if (Asks(kLiveKinds)) Added(button).EnableWindow(false);
      content.push_back(Row{30, Sized(40, Put(button)), 30});
    }
    return {Box(frame, {Column(std::move(content))}),
            std::max(group.columns * widest, group.title.Width()) + kMargins};
  }
};

class QDDeviceCfgHadrel : public IdentityDialog<QDDriverDeviceHadrel> {
 public:
  using IdentityDialog::IdentityDialog;

 private:
  Information Identity() const override {
    return {cfg_.StNum(), cfg_.Id(), cfg_.Model(), cfg_.Version()};
  }
};

LimitsTable HadrelLimits(QDDriverDevice& device) {
  const XmlNode* node = QDMainCfg::Get().DeviceNode(device.Id());
  LimitsPage page{.tab = {}, .rows = {}, .lines = L"AII1 AII5|AII2 AII6|AII3 AII7|AII4 AII8"};
  for (int n = 1; n <= kAnalogInputs.count; ++n) {
    LimitsRow row{kAnalogInputs.Code(n), {kAnalogInputs.unnamed, n}, L"(?)", Sides::kBoth};
    row.present = FindVariable(device, row.key).has_value();
    const XmlNode* entry = kAnalogInputs.Entry(node, n);
    if (entry && !entry->Value(L"Description").IsEmpty()) {
      row.title = entry->Value(L"Description");
      row.unit = QDFormat(L"(%s)", entry->Value(L"Unit", L"?").Text());
    }
    page.rows.push_back(row);
  }
  return {{page}, Missing::kGreyed};
}

using CDlgInputsHadrel = TableDialog<ChannelsDialog, HadrelInputs>;
using CDlgLimitsHadrel = TableDialog<LimitsDialog, HadrelLimits>;

// Only the analog inputs have a history.
class CDlgSelectVarHadrel : public ChannelSelectionDialog {
 public:
  using ChannelSelectionDialog::ChannelSelectionDialog;

  int DoModal() override {
    if (Asks(kLiveKinds) || IsOffered(kAnalogInputs.Code(1))) return FormDialog::DoModal();
    AfxMessageBox(32239_text, MB_OK, call_.parent);
    return IDCANCEL;
  }

 private:
  Group AddAnalog(const Bank& bank) {
    OutputGroup group = GroupOf(call_.driver, bank, kTitlesAndUnits);
    group.title = bank.family.title;
    return AddGroup(group, !bank.family.IsOutputs());
  }
  Group AddDigital(const Bank& bank) { return AddGroup(GroupOf(call_.driver, bank, kNumbers)); }

  void AddPages() override {
    BeginPage({});
    const Groups groups{
        {L"AI", AddAnalog(kAnalogInputBank)}, {L"AO", AddAnalog(kAnalogOutputBank)},
        {L"DI", AddDigital(kOwnInputs)},      {L"moreDI", AddDigital(kExpansionInputs)},
        {L"DO", AddDigital(kOwnOutputs)},     {L"moreDO", AddDigital(kExpansionOutputs)},
    };
    EndPage(InLines(groups, L"AI|AO|DI moreDI|DO moreDO"));
  }
};

class CDlgSelectOutputVarHadrel : public OutputDialog {
 public:
  explicit CDlgSelectOutputVarHadrel(const SelectionCall& call)
      : OutputDialog(call, {ColumnOf(call.driver, kAnalogOutputs),
                            GroupOf(call.driver, kOwnOutputs, kNumbers),
                            GroupOf(call.driver, kExpansionOutputs, kNumbers)}),
        first_(FindVariable(call.driver, L"DO1") ? kOwnOutputs.first : kExpansionOutputs.first) {}

  // It opens on the first digital output, though the analog ones stand above.
  bool OnInitDialog() override {
    OutputDialog::OnInitDialog();
    CheckDlgButton(ButtonOf(kHadrelOutputs.Code(first_)), true);
    return true;
  }

 private:
  const int first_;
};

constexpr OptionsButton kHadrelButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgHadrel>, {.picture = 753}},
    {OptionsButton::kInOut, Open<CDlgInputsHadrel>, {.picture = 756, .text = 32257_text}},
    {OptionsButton::kLimits, Open<CDlgLimitsHadrel>},
};
constexpr Plugin kHadrelPlugin{
    .buttons = kHadrelButtons,
    .select = Open<CDlgSelectVarHadrel>,
    .select_output = Open<CDlgSelectOutputVarHadrel>,
};
const PluginEntry InitializeUsrDriver_Hadrel(QDDriverDeviceHadrel::GetThisClass(), kHadrelPlugin);

class QDDeviceCfgFennick : public IdentityDialog<QDDriverDeviceFennick> {
 public:
  using IdentityDialog::IdentityDialog;

 private:
  Information Identity() const override {
    constexpr int kModelCode = 27;
    return {cfg_.StNum(), cfg_.Id(), cfg_.Model() == kModelCode ? TypeName() : QDWString(L"?"),
            QDFormat(L"%.1f", cfg_.Version() / 10.0)};
  }
};

using CDlgInputsFennick = TableDialog<ChannelsDialog, FennickInputs>;

class CDlgSelectVarFennick : public ChannelSelectionDialog {
 public:
  using ChannelSelectionDialog::ChannelSelectionDialog;

 private:
  void AddPages() override {
    BeginPage({});
    const Groups groups{{L"DI", AddGroup(ColumnOf(call_.driver, kFennickInputs))},
                        {L"DO", AddGroup(ColumnOf(call_.driver, kFennickOutputs))}};
    EndPage(InLines(groups, L"DI DO"));
  }
};

struct CDlgSelectOutputVarFennick : OutputDialog {
  explicit CDlgSelectOutputVarFennick(const SelectionCall& call)
      : OutputDialog(call, {ColumnOf(call.driver, kFennickOutputs)}) {}
};

constexpr OptionsButton kFennickButtons[] = {
    {OptionsButton::kDevice, Open<QDDeviceCfgFennick>, {.picture = 1652}},
    {OptionsButton::kInOut, Open<CDlgInputsFennick>, {.picture = 1655}, nullptr, InOutCaption},
};
constexpr Plugin kFennickPlugin{
    .buttons = kFennickButtons,
    .select = Open<CDlgSelectVarFennick>,
    .select_kinds = kLiveKinds,
    .select_output = Open<CDlgSelectOutputVarFennick>,
};
const PluginEntry InitializeUsrDriver_Fennick(QDDriverDeviceFennick::GetThisClass(),
                                              kFennickPlugin);

class CDlgSelectVarGaldor : public ChannelSelectionDialog {
 public:
  using ChannelSelectionDialog::ChannelSelectionDialog;

 private:
  Group AddColumn(const Family& family, int count, int title) {
    OutputGroup group = GroupOf(call_.driver, {family, 1, count, 1}, kTitles);
    group.title = title;
    return AddGroup(group);
  }

  void AddPages() override {
    BeginPage({});
    const Group inputs = AddColumn(kGaldorInputs, kGaldorInputs.count, 570_text);
    const Groups others{{L"DO", AddColumn(kGaldorOutputs, kGaldorOutputs.count, 571_text)},
                        {L"CDP", AddColumn(kGaldorCounters, CountersOf(call_.driver), 34012_text)}};
    EndPage(InLines({{L"DI", inputs}, {L"others", InLines(others, L"DO|CDP")}}, L"DI others"));
  }
};

struct CDlgSelectOutputVarGaldor : OutputDialog {
  explicit CDlgSelectOutputVarGaldor(const SelectionCall& call)
      : OutputDialog(call, {ColumnOf(call.driver, kGaldorOutputs)}) {}
};

constexpr OptionsButton kGaldorButtons[] = {
    {OptionsButton::kDevice, Open<QDDeviceCfgGaldor>, {.picture = 1777}},
    {OptionsButton::kInOut, CDlgInputsGaldor::Edit, {.picture = 1780}, nullptr, InOutCaption},
};
constexpr Plugin kGaldorPlugin{
    .buttons = kGaldorButtons,
    .select = Open<CDlgSelectVarGaldor>,
    .select_kinds = kLiveKinds,
    .select_output = Open<CDlgSelectOutputVarGaldor>,
    .initialize = [] { SetChildDialog<QDDlgNewModifyGaldor>(driver_type::kGaldor); },
};
const PluginEntry InitializeUsrDriver_Galdor(QDDriverDeviceGaldor::GetThisClass(), kGaldorPlugin);

}  // namespace
