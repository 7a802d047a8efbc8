#pragma once

#include "usrsupport/documents/analyser_screen.h"
#include "usrsupport/documents/selection_creator.h"

// The billing meter's screen: values, energies and outputs, and a sheet for each contract.
class QDViewXmlCreatorMorvath : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 private:
  Piece CreateTextView() override;
  Piece CreateAnalogView() override;

  Piece CreateGeneralTab();
  Piece CreateEnergyBox();
  Piece CreateOutputsBox();
  void AddContractTabs(QDDriverControlTab& tabs);
  Piece CreateContractTab(int contract) const;
  Piece CreateTariffRow(int contract, int tariff) const;
  Piece CreateQuadrantRow() const;
  screen::Horizontal BeginTableRow(Piece marker) const;

  // The pictures' ids; empty when one could not be encoded.
  QDWString tariff_marker_, quadrant_marker_;
};

// What can be chosen of it: by phase, and for each contract by tariff.
class QDSelectionXmlCreatorMorvath : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  // The rows of a tab while it is built, and the names of each column.
  struct Table {
    std::vector<Names> columns;
    Pieces rows = {};
  };
  // What a row offers.
  struct Cells {
    Pieces checks;
    Names names = {};
    bool has_variants = false;
  };

  Piece CreateSelection() override;
  Piece CreateGeneralTab() const;
  Piece CreateContractTab(int contract) const;
  Piece CreateContractEnergiesTab(int contract) const;
  Piece CreateOutputsTab() const;

  Cells AddCells(Table& table, const Names& codes, bool with_tariffs) const;
  void AddGeneralRow(Table& table, const QDText& label, const Names& codes) const;
  void AddContractRow(Table& table, const QDText& label, const Names& codes) const;
  Piece ContractSheet(const Table& table) const;
  static Piece AllOf(const Table& table);
  Piece Sheet(Pieces heads, const Pieces& rows) const;
};
