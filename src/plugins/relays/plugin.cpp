#include "core/main_cfg.h"
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "plugins/relays/relay_cfg.h"
#include "usrsupport/output_dialog.h"

namespace relay {
namespace {

// The variables of one name, a channel each.
struct Family {
  const wchar_t* name;
  int title;
};

Words ChannelName(const QDDriver& driver, int channel) {
  const QDWString description = Description(QDMainCfg::Get().DeviceNode(driver.Id()), channel);
  return description.IsEmpty() ? Words(32147_text, channel) : description;
}

class RelaySelectionDialog : public SelectionDialog {
 public:
  explicit RelaySelectionDialog(const SelectionCall& call) : SelectionDialog(call) {}

 protected:
  Words Note() const override { return {}; }  // nothing is split by tariff
};

// A column for each family and a line for each channel.
class ChannelGridDialog : public RelaySelectionDialog {
 protected:
  using RelaySelectionDialog::RelaySelectionDialog;

  // The relay's own line, with the number 0, stands last.
  void AddGrid(std::vector<Family> families, int channels, bool own_line, bool all_buttons) {
    families_ = std::move(families);
    Grid grid;
    for (const Family& family : families_)
      grid.blocks.push_back({family.title, {}, 0, all_buttons});
    for (int n = 1; n <= channels; ++n)
      grid.lines.push_back({ChannelName(call_.driver, n), CodesOf(n)});
    if (own_line) grid.lines.push_back({32190_text, CodesOf(0)});
    AddGrids({}, {grid});
  }

 private:
  std::vector<QDWString> CodesOf(int channel) const {
    std::vector<QDWString> codes;
    for (const Family& family : families_) codes.push_back(Code(family.name, channel));
    return codes;
  }

  // Column after column.
  std::vector<QDWString> SelectVariables() const override {
    std::vector<QDWString> codes = SelectionDialog::SelectVariables();
    std::ranges::sort(codes, {}, [this](const QDWString& code) {
      const auto is_its = [&](const Family& family) { return code.StartsWith(family.name); };
      return std::pair(std::ranges::find_if(families_, is_its), code.View());
    });
    return codes;
  }

  std::vector<Family> families_;
};

constexpr Family kLeakage{L"AELI", 32165_text}, kDetected{L"AELD", 32167_text};

class CDlgSelectVarLogging : public ChannelGridDialog {
 public:
  explicit CDlgSelectVarLogging(const SelectionCall& call) : ChannelGridDialog(call) {}

 private:
  void AddPages() override {
    const bool live = Asks(kLiveKinds);
    AddGrid({{L"ST", 32177_text}, kLeakage, kDetected, {L"DO", 32190_text}, {L"HST", 64431_text}},
            QDLoggingRelay::kChannels, true, !live);
  }
};

class CDlgSelectVarQuenby : public ChannelGridDialog {
 public:
  explicit CDlgSelectVarQuenby(const SelectionCall& call) : ChannelGridDialog(call) {}

 private:
  void AddPages() override {
    constexpr int kChannels = QDDriverDeviceQuenby::kChannels;
    if (Asks(kFlagReport | kFlagStandard)) return AddGrid({kLeakage}, kChannels, false, false);
    AddGrid({{L"ST", 32198_text}, kLeakage, kDetected, {L"DO", 33814_text}}, kChannels, true,
            false);
  }
};

class CDlgSelectVarRastel : public RelaySelectionDialog {
 public:
  using RelaySelectionDialog::RelaySelectionDialog;

 private:
  void AddPages() override {
    std::vector<VariableChoice> choices{
        {L"AELI", 32898_text}, {L"AELD", 32899_text}, {L"DO0", 32901_text},
        {L"DO1", 32900_text},  {L"ST", 32896_text},   {L"RCPD", 32948_text},
        {L"RCTD", 32949_text}, {L"RCPM", 32950_text}, {L"RCTM", 32951_text}};
    std::erase_if(choices,
                  [this](const VariableChoice& choice) { return !IsOffered(choice.code); });
    AddChecks({}, {}, choices);
  }
};

bool SelectOutput(const SelectionCall& call, std::initializer_list<Family> families, int channels) {
  constexpr int kLines = 4;
  std::vector<OutputGroup> groups;
  for (const Family& family : families) {
    groups.push_back({family.title, {}, channels / kLines});
    for (int n = 1; n <= channels; ++n) {
      groups.back().choices.push_back({Code(family.name, n), ChannelName(call.driver, n)});
    }
  }
  return OutputDialog(call, std::move(groups)).DoModal() == IDOK;
}

bool SelectLoggingOutput(const SelectionCall& call) {
  return SelectOutput(call, {{L"ST", 32168_text}, {L"RFC", 32210_text}}, QDLoggingRelay::kChannels);
}

bool SelectQuenbyOutput(const SelectionCall& call) {
  return SelectOutput(call, {{L"RST", 33815_text}}, QDDriverDeviceQuenby::kChannels);
}

bool SelectRastelOutput(const SelectionCall& call) { return AppendVariable(call, L"RST"); }

template <auto kSetup, int kPicture>
constexpr OptionsButton kButtons[] = {{OptionsButton::kDriver, SetupDriver},
                                      {OptionsButton::kDevice, kSetup, {.picture = kPicture}}};

constexpr Plugin kOstrak{.buttons = kButtons<SetupLoggingRelay, 931>,
                         .select = Open<CDlgSelectVarLogging>,
                         .select_output = SelectLoggingOutput};
constexpr Plugin kPelmar{.buttons = kButtons<SetupLoggingRelay, 901>,
                         .select = Open<CDlgSelectVarLogging>,
                         .select_output = SelectLoggingOutput};
constexpr Plugin kQuenby{.buttons = kButtons<SetupQuenby, 1602>,
                         .select = Open<CDlgSelectVarQuenby>,
                         .select_output = SelectQuenbyOutput};
constexpr Plugin kRastel{.buttons = kButtons<SetupRastel, 1461>,
                         .select = Open<CDlgSelectVarRastel>,
                         .select_output = SelectRastelOutput};

const PluginEntry InitializeUsrDriver_Ostrak(QDDriverDeviceOstrak::GetThisClass(), kOstrak);
const PluginEntry InitializeUsrDriver_Pelmar(QDDriverDevicePelmar::GetThisClass(), kPelmar);
const PluginEntry InitializeUsrDriver_Quenby(QDDriverDeviceQuenby::GetThisClass(), kQuenby);
const PluginEntry InitializeUsrDriver_Rastel(QDDriverDeviceRastel::GetThisClass(), kRastel);

}  // namespace
}  // namespace relay
