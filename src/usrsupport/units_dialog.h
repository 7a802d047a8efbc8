#pragma once

#include "tools/texts/text_id.h"
#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"
#include "usrsupport/probe.h"

// A unit, and the "Factor" that is stored for it; none when that is null.
struct UnitChoice {
  const wchar_t* label;
  const wchar_t* factor = nullptr;
};

// Of several the second is the usual one; a single one is a fixed label.
namespace units {
constexpr UnitChoice kVolts[] = {{L"kV", L"3"}, {L"V", L"0"}};
constexpr UnitChoice kAmperes[] = {{L"kA", L"3"}, {L"A", L"0"}};
constexpr UnitChoice kWatts[] = {{L"MW", L"6"}, {L"kW", L"3"}};
constexpr UnitChoice kPowers[] = {{L"MW / MVA", L"6"}, {L"kW / kVA", L"3"}};
constexpr UnitChoice kReactivePowers[] = {{L"MvarC / MvarL", L"6"}, {L"KvarC / KvarL", L"3"}};
constexpr UnitChoice kWattHours[] = {{L"MWh", L"6"}, {L"kWh", L"3"}};
constexpr UnitChoice kReactiveEnergies[] = {{L"MvarCh / MvarLh", L"6"}, {L"kvarCh / kvarLh", L"3"}};
constexpr UnitChoice kHertz[] = {{L"Hz"}};
constexpr UnitChoice kPercent[] = {{L"%"}};
}  // namespace units

struct UnitsRow {
  QDWString name;  // of its "Unit"
  Words caption;
  std::span<const UnitChoice> choices;  // none: decimals alone
  int most_decimals = 3;
  int decimals = 1;  // where no variable tells what is in effect
  Probe probe = {};
};

// A page with a line of decimals for each row, for the channels of a device.
struct DecimalsPage {
  FormDialog::Tab tab;
  std::vector<UnitsRow> rows;  // without any there is no page
};

struct UnitsTable {
  std::vector<UnitsRow> rows;  // in the order in which they are stored
  // See FormDialog::InLines. None: two a line, of an odd number the first alone.
  const wchar_t* lines = nullptr;
  Missing missing = Missing::kHidden;
  int decimals_label = 408_text;
  FormDialog::Tab tab = {};  // of the groups, where more pages follow
  std::vector<DecimalsPage> pages = {};
};

// The unit and the decimals of each group of a device's variables. It opens on what is in effect.
// After a change OK stores the groups that the user has changed, and hands them to the running
// device; else it ends as Cancel.
class UnitsDialog : public FormDialog {
 public:
  UnitsDialog(const OptionsCall& call, UnitsTable table);

  bool OnInitDialog() override;
  void OnOK() override;

  // The ids of a group's buttons.
  int UnitButton(const wchar_t* name, int choice) const { return Named(name).units + choice; }
  int DecimalsButton(const wchar_t* name, int count) const { return Named(name).decimals + count; }

 private:
  struct Choice {
    int factor, decimals;
    bool operator==(const Choice&) const = default;
  };
  // A group that the device has, and the first of its buttons.
  struct Shown {
    const UnitsRow* row;
    Choice before;
    int units = 0, decimals = 0;
  };

  const Shown& Named(const wchar_t* name) const;
  Choice InEffect(const UnitsRow& row) const;
  Choice Chosen(const Shown& group) const;
  Group AddGroup(const UnitsRow& row, const Words& caption, const Words& unit, bool present);
  Group AddChoices(const Words& label, const std::vector<Words>& choices, bool radios,
                   bool enabled);
  void AddPage(const DecimalsPage& page);
  void SaveUnits();

  QDDriverDevice& device_;
  const UnitsTable table_;
  std::vector<Shown> shown_;
  int last_choices_ = 0;  // the first id of those added last
};
