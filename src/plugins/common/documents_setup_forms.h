#pragma once

#include <span>

#include "xmlsupport/creator_view.h"

// An analyser's limits and units as documents. No request leads to them, and the builders of their
// bases give no boxes: they choose the boxes and lay their places out.

// A box by the key of its limits or the name of its unit.
struct FormBox {
  const wchar_t* key = nullptr;
  // It is left out unless the driver has one of these variables; without any it is always there.
  std::array<const wchar_t*, 2> needs = {};
};

struct LimitsForm {
  enum Content { kGeneral, kPowers, kFifteenCurrents, kFiftyVoltages, kFiftyCurrents };
  struct Sheet {
    Content content;
    int picture, caption;
  };

  std::span<const Sheet> sheets;
  // Of the general sheet: the first three stand beside the voltages and the frequency.
  std::span<const FormBox> top_boxes;
};

struct UnitsForm {
  struct Line {
    int share;
    std::array<FormBox, 3> boxes;
  };

  int columns;  // 2 or 3
  std::array<Line, 3> lines;
};

class QDLimitsFormCreator : public QDXmlCreatorLimits {
 public:
  // The table outlives it.
  QDLimitsFormCreator(QDDriver& driver, const QDDriverLayoutMetrics& metrics,
                      const LimitsForm& form)
      : QDXmlCreatorLimits(driver, metrics), form_(form) {}
  bool CreateXmlCode(QDString& xml, const QDWString& type) override;

 private:
  screen::Piece CreateSheet(LimitsForm::Content content);
  screen::Piece CreateGeneralLayout();
  screen::Piece CreatePowerLayout();
  screen::Piece CreatePairedArmonicsLayout();
  screen::Piece CreateArmonicsLayout(bool voltage);
  screen::Piece TopBox(std::wstring_view key, const wchar_t* unit = nullptr);
  screen::Piece Order(int order, bool voltage);

  const LimitsForm& form_;
};

class QDUnitsFormCreator : public QDXmlCreatorUnits {
 public:
  // The table outlives it.
  QDUnitsFormCreator(QDDriver& driver, const QDDriverLayoutMetrics& metrics, const UnitsForm& form)
      : QDXmlCreatorUnits(driver, metrics), form_(form) {}
  bool CreateXmlCode(QDString& xml, const QDWString& type) override;

 private:
  screen::Piece CreateLine(const UnitsForm::Line& line);
  screen::Piece UnitBox(std::wstring_view name);

  const UnitsForm& form_;
};

// A creator with a model's table.
template <typename Creator, const auto& kForm>
struct FormCreator : Creator {
  FormCreator(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : Creator(driver, metrics, kForm) {}
};
