#pragma once

#include "plugins/quality/documents_rows.h"
#include "usrsupport/selection_dialog.h"

// Chooses variables of a power-quality analyser. Rows and groups that it does not offer are left
// out.
class CDlgSelectVarQuality : public SelectionDialog {
 public:
  // The pages that no variable tells of.
  struct Options {
    bool multi_flicker = false;
    bool statistics = false;
  };

  // The model outlives it.
  CDlgSelectVarQuality(const SelectionCall& call, const quality::Model& model,
                       const Options& options)
      : SelectionDialog(call), model_(model), options_(options) {}

 private:
  void AddPages() override;
  std::vector<QDWString> SelectVariables() const override;

  bool Has(const wchar_t* code) const;
  quality::VariableRows OfferedOf(quality::VariableRows rows) const;
  // One grid of the rows that are offered, or none.
  std::vector<Grid> GridOf(const quality::VariableRows& rows, size_t columns,
                           const Words& title = {}) const;

  void AddGeneralPage();
  void AddRecordedPages();
  void AddHarmonicPage(const Tab& tab, const quality::VariableRows& rows);
  void AddDayMaximaPages();
  void AddStatisticsPages();
  void AddDigitalPage();

  const quality::Model& model_;
  const Options options_;
};
