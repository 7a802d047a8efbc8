#pragma once

#include "usrsupport/selection_dialog.h"

struct OutputGroup {
  Words title;
  std::vector<VariableChoice> choices;
  int columns = 2;  // filled line after line
};

// Lets the user choose the one output to force, and adds it to the caller's list. Outputs that the
// device lacks are grey; when it has none, a message says so and no dialog opens.
class OutputDialog : public FormDialog {
 public:
  // What an output needs to be offered.
  enum Offers { kExisting, kForcible, kAll };

  // With `skips_single`, a device with one output gives that one without a dialog.
  OutputDialog(const SelectionCall& call, std::vector<OutputGroup> groups,
               Offers offers = kExisting, bool skips_single = false);

  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;

  // The id of an output's radio button.
  int ButtonOf(const wchar_t* code) const { return buttons_.at(code); }

 private:
  Group AddGroup(const OutputGroup& group);

  const SelectionCall call_;
  const std::vector<OutputGroup> groups_;
  const bool skips_single_;
  std::vector<QDWString> offered_;
  std::map<QDWString, int> buttons_;
};
