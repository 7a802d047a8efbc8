#pragma once

#include <span>

#include "ctrlsupport/containers.h"
#include "ctrlsupport/fields.h"

// A control that sets up one function of a device. Its element holds a layout of plain controls;
// those whose ids have its own filter and device are its parts, and the rest of a part's id is its
// role. The parts are checked together, and written as one element once any of them has changed.
// Other controls of the layout are only shown.
class QDCtrlCfg : public QDCtrlContainer {
 public:
  // How a part's value is written.
  enum Form {
    kUnwritten,  // neither checked nor written; only the control's rule switches it
    kText,
    kNumber,
    kScaled,  // shown divided by the factor of the watched selector's option
  };
  struct Role {
    const wchar_t* name;
    bool (*fits)(const QDCtrlBase& part);
    Form form;
    int checked = 0;  // parts are checked in this order, and else in that of their roles
    const wchar_t* other_name = nullptr;
  };
  struct Scheme {
    const wchar_t* result;
    std::span<const Role> roles;  // in the order of the result
    const wchar_t* watched;       // the role whose choices make the rule apply, or null
    bool rule_follows_enabling;
  };

  void Enable(bool enable) override;
  bool IsValid() override;
  void CreateXml(XmlNode& result) override;

 protected:
  explicit QDCtrlCfg(const Scheme& scheme) : scheme_(scheme) {}

  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

  // What a kind adds.

  // Its parts are bound, and the rule has not applied yet.
  virtual void Prepare(const XmlNode&) {}
  // Makes the other parts fit the watched one, which exists.
  virtual void ApplyRule() {}
  // Each part by itself is valid.
  virtual bool FitTogether() { return true; }

  // For these three. Parts may be missing.

  QDCtrlBase* Part(std::wstring_view role) const;
  QDCtrlEdit* Edit(std::wstring_view role) const { return dynamic_cast<QDCtrlEdit*>(Part(role)); }
  QDCtrlBase& Watched() const { return *Part(scheme_.watched); }
  void EnableParts(std::initializer_list<const wchar_t*> roles, bool enable);
  bool PartsChanged() const;
  bool PartsAreValid();
  // Of the watched selector's option.
  const XmlNode* SelectedData(const wchar_t* name) const;
  // Shows the scaled parts as the user reads them.
  void Rescale();
  // Gives them the range and the decimals of the watched selector's option.
  void ApplyScale();

 private:
  void BindParts();
  void EnableWrittenParts();
  double Factor() const;
  int Decimals() const;
  void ApplyRuleIfWatched();

  const Scheme& scheme_;
  QDCtrlBase* inner_layout_ = nullptr;
  std::vector<QDCtrlBase*> parts_;  // by their roles
};

// "cfgAlarm": a variable with its thresholds and delays.
class QDCtrlCfgAlarm : public QDCtrlCfg {
 public:
  QDCtrlCfgAlarm();

 protected:
  void Prepare(const XmlNode& element) override;
  void ApplyRule() override;
};

// What analog inputs and outputs share: a scale from zero to full scale.
class QDCtrlCfgAnalog : public QDCtrlCfg {
 protected:
  using QDCtrlCfg::QDCtrlCfg;
  void Prepare(const XmlNode& element) override;
  bool FitTogether() override;

 private:
  QDWString text_;  // heads its message
};

// "cfgAnalogInput"
class QDCtrlCfgAnalogInput : public QDCtrlCfgAnalog {
 public:
  QDCtrlCfgAnalogInput();

 protected:
  void ApplyRule() override { ApplyScale(); }
};

// "cfgAnalogOutput": its variable of the value 0 switches the rest off.
class QDCtrlCfgAnalogOutput : public QDCtrlCfgAnalog {
 public:
  QDCtrlCfgAnalogOutput();

 protected:
  void ApplyRule() override;
};

// "cfgQuorvInput": an input of a pulse concentrator, whose type says which parts count.
class QDCtrlCfgQuorvInput : public QDCtrlCfg {
 public:
  QDCtrlCfgQuorvInput();

 protected:
  void ApplyRule() override;
};

// "cfgMaximeter": its unit of the value 0 switches the rest off.
class QDCtrlCfgMaximeter : public QDCtrlCfg {
 public:
  QDCtrlCfgMaximeter();

 protected:
  void ApplyRule() override;
};

// "cfgTransformationRelation": the transformers' ratios, whose products have limits.
class QDCtrlCfgTransformationRelation : public QDCtrlCfg {
 public:
  QDCtrlCfgTransformationRelation();

 protected:
  void Prepare(const XmlNode& element) override;
  bool FitTogether() override;

 private:
  double first_limit_ = 0, second_limit_ = 0;
};

// "cfgPassword": whether a device has a password, and that password typed twice.
class QDCtrlCfgPassword : public QDCtrlCfg {
 public:
  QDCtrlCfgPassword();
  bool IsValid() override;
  void CreateXml(XmlNode& result) override;

 protected:
  void ApplyRule() override;

 private:
  bool BoxIs(bool ticked) const;
};
