#pragma once

#include "plugins/common/paged_dialog.h"
#include "usrsupport/limits_table.h"
#include "usrsupport/plugin.h"

// Limits, units and selection of devices whose variables their user defines.

// A line is a label, then a field for each LimitField. OK stores all rows if one was changed, and
// ends with IDOK either way.
class UserLimitsDialog : public PagedDialog {
 public:
  UserLimitsDialog(const OptionsCall& call, const UserVariablesModel& model);
  bool OnInitDialog() override;
  void OnOK() override;

  // Brings the field to the front, and gives its id.
  int FieldOf(const wchar_t* code, LimitField field) { return ShowLineOf(code) + 1 + field; }

 private:
  struct Values {
    std::array<double, kLimitFields> stored = {0, 1, 1, 1, 1};
    std::array<QDWString, kLimitFields> texts;
  };

  Line AddLine() override;
  ui::Cell AddHead() override;
  ui::Cell AddFoot() override;
  void ShowRow(size_t row, int first_id) override;
  void KeepRow(size_t row, int first_id) override;
  void LoadLimits();
  TypedLimits Typed(size_t row) const;
  bool CheckLimitRow(size_t row);
  bool IsLimitsModified() const;
  void SaveLimits();

  QDDriverDevice& device_;
  std::vector<Values> values_;  // by row
};

// A line is a label, then a radio button for each count of decimals. After a change OK stores the
// rows that were changed and hands them to the running device; else it ends as Cancel.
class UserUnitsDialog : public PagedDialog {
 public:
  UserUnitsDialog(const OptionsCall& call, const UserVariablesModel& model);
  bool OnInitDialog() override;
  void OnOK() override;

  // Brings the button to the front, and gives its id.
  int DecimalsButton(const wchar_t* code, int count) { return ShowLineOf(code) + 1 + count; }

 private:
  Line AddLine() override;
  ui::Cell AddHead() override;
  void ShowRow(size_t row, int first_id) override;
  void KeepRow(size_t row, int first_id) override;
  void LoadUnits();
  void SaveUnits();

  QDDriverDevice& device_;
  std::vector<int> stored_, chosen_;  // by row
};

// A line is a button and the box that it ticks. Offers the variables that have every kind of use
// asked for. Those that the caller had chosen show ticked and grey; OK makes his list the new ones.
class UserSelectionDialog : public PagedDialog {
 public:
  UserSelectionDialog(const SelectionCall& call, const UserVariablesModel& model);
  bool OnInitDialog() override;
  bool OnCommand(int id) override;
  void OnOK() override;

  // Brings the box to the front, and gives its id.
  int BoxOf(const wchar_t* code) { return ShowLineOf(code) + 1; }

 private:
  enum State : char { kFree, kTicked, kChosenBefore };

  Line AddLine() override;
  void ShowRow(size_t row, int first_id) override;
  void CheckInitialVariables();
  bool CanSelectOneMore();

  const SelectionCall call_;
  const UserVariablesModel& model_;
  std::vector<State> states_;  // by row
};

// For tables: `OpenFor<UserUnitsDialog, kModel>`.
template <typename Dialog, const UserVariablesModel& kModel, typename Call>
bool OpenFor(const Call& call) {
  return Dialog(call, kModel).DoModal() == IDOK;
}

// The plug-in of such a model. Outputs are chosen in the same dialog as all else.
template <const UserVariablesModel& kModel>
constexpr Plugin UserVariablesPlugin(std::span<const OptionsButton> buttons,
                                     void (*initialize)() = nullptr) {
  return {.buttons = buttons,
          .select = OpenFor<UserSelectionDialog, kModel>,
          .select_kinds = UINT32_MAX,
          .select_output = OpenFor<UserSelectionDialog, kModel>,
          .initialize = initialize};
}
