#pragma once

#include <array>

#include "ctrlsupport/fields.h"

// "cfgVarLimit": a variable's nominal value, with a warning and an alarm on either side, as a row
// of fields. Once any has changed, each gives an element "variable".
class QDCtrlCfgVarLimit : public QDCtrlBase {
 public:
  enum Limit { kMinDanger, kMinWarning, kNominal, kMaxWarning, kMaxDanger, kLimits };

  // Null when the element has no such limit.
  QDCtrlEdit* Edit(Limit limit) const { return edits_[limit].get(); }

  bool IsValid() override;
  void CreateXml(XmlNode& result) override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

 private:
  enum TypeBit { kHasUpper = 2, kHasLower = 4, kPercentages = 8, kPowerFactor = 32 };

  void CreateEdit(Limit limit, const XmlNode& element, const wchar_t* path);
  double Value(Limit limit) const;
  // These three give what is wrong, or nothing.
  QDWString CheckNominal() const;
  QDWString CheckPowerFactor() const;
  QDWString CheckLimits() const;

  std::array<std::unique_ptr<QDCtrlEdit>, kLimits> edits_;
  std::array<double, kLimits> initial_ = {};  // as they were first shown
  double minimum_ = 0, maximum_ = INT32_MAX;  // of the nominal value
  int type_ = 0;
  QDWString text_;  // heads its messages
};
