#pragma once

#include <list>
#include <set>

#include "ctrlsupport/ctrl_base.h"
#include "platform/ui/controls.h"

// "check": ticked, it gives an element "variable" for its id and for each further name it has.
class QDCtrlCheck : public QDCtrlBase {
 public:
  bool IsChecked() const { return button_.GetCheck(); }
  // A disabled one keeps its state.
  void SetCheck(bool check);
  void AddMultiCheck(QDCtrlMultiCheck& button) { multi_checks_.push_back(&button); }

  bool IsChanged() const override { return IsChecked() != initial_; }
  void CreateXml(XmlNode& result) override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

 private:
  void RefreshMultiChecks();

  CButton button_;
  bool initial_ = false;
  std::vector<QDWString> variables_;
  std::vector<QDCtrlMultiCheck*> multi_checks_;
};

// "multiCheck": a button that ticks all the boxes it names, or clears them when all are ticked. Its
// picture, if it has one, shows which it is.
class QDCtrlMultiCheck : public QDCtrlBase {
 public:
  const std::set<QDWString>& CheckIds() const { return check_ids_; }
  void AddCheck(QDCtrlCheck& check);
  void RefreshImage();

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;

 private:
  bool AllAreChecked() const;
  void Show(const CBitmap& picture);
  void OnClicked();

  CButton button_;
  CBitmap checked_, unchecked_;
  const CBitmap* shown_ = nullptr;
  std::set<QDWString> check_ids_;
  std::vector<QDCtrlCheck*> checks_;
  bool is_ticking_ = false;  // its boxes, one by one
};

// "radioButton": one of several numbers.
class QDCtrlRadioButton : public QDCtrlBase {
 public:
  void CreateXml(XmlNode& result) override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

 private:
  struct Option {
    CButton button;
    double value = 0;
  };

  std::list<Option> options_;
  double initial_ = -1;  // when the document selects none
};

// "resetMaximeter": it has no device to reset here, and only says what it stands for.
class QDCtrlResetMaximeter : public QDCtrlBase {
 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;

 private:
  CButton button_;
};
