#pragma once

#include "usrsupport/limits_table.h"
#include "usrsupport/plugin.h"

// The nominal values and thresholds by which a device's screen colours its values. OK stores them
// if one was changed, and ends with IDOK either way.
class LimitsDialog : public FormDialog {
 public:
  LimitsDialog(const OptionsCall& call, LimitsTable table);

  bool OnInitDialog() override;
  void OnOK() override;

  // The id of a field; 0 when the device lacks the row.
  int FieldOf(const wchar_t* key, LimitField field) const;

 private:
  // A row that the device has.
  struct Shown {
    const LimitsPage* page;
    const LimitsRow* row;
    std::array<int, kLimitFields> ids = {};
    std::array<double, kLimitFields> stored = {0, 1, 1, 1, 1};  // or what stands for them
  };

  void AddPage(LimitsPage& page);
  Group AddBox(const LimitsPage& page, const LimitsRow& row);
  Group AddBlock(const LimitsPage& page, const wchar_t* block);
  ui::Cell AddHeadings(Sides sides, bool enabled);
  ui::Cell AddFields(const LimitsPage& page, const LimitsRow& row);
  ui::Cell AddFoot(const LimitsRow& row);
  TypedLimits Typed(const Shown& shown) const;
  bool IsValid(const Shown& shown);
  bool IsValid();
  bool IsModified(const Shown& shown) const;
  void SaveLimits();

  QDDriverDevice& device_;
  LimitsTable table_;
  std::vector<Shown> shown_;
};
