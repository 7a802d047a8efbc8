#pragma once

#include "ctrlsupport/ctrl_base.h"
#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"

// A control that holds others. It asks all of them in the document's order, seen or not.
class QDCtrlContainer : public QDCtrlBase {
 public:
  bool IsValid() override;
  void CreateXml(XmlNode& result) override;

 protected:
  QDCtrlBase& Add(std::unique_ptr<QDCtrlBase> control, const XmlNode& element, QDCtrlBase* owner);
  // The element's layout; null when it has none.
  QDCtrlBase* AddLayout(const XmlNode& element, QDCtrlBase* owner);

 private:
  std::vector<std::unique_ptr<QDCtrlBase>> controls_;
};

// "horizontal" and "vertical": a row or a column of controls. What it does not know is a gap.
class QDCtrlLayout : public QDCtrlContainer {
 public:
  SIZE NeededSize() const override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

 private:
  struct Place {
    const QDCtrlBase* control;  // null for a gap
    int size;
  };

  std::vector<Place> places_;
  bool vertical_ = false;
};

// "box": a frame with a title around a layout.
class QDCtrlBox : public QDCtrlContainer {
 public:
  SIZE NeededSize() const override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

 private:
  CButton frame_;
  QDCtrlBase* content_ = nullptr;
};

// "tab": each "sheet" is a tab with its layout as the page.
class QDCtrlTab : public QDCtrlContainer {
 public:
  SIZE NeededSize() const override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;
  void Layout(const RECT& client) override;

 private:
  void AddTabs(const std::vector<const XmlNode*>& sheets);
  void OnSelChange();

  CTabCtrl tabs_;
  std::vector<QDCtrlBase*> pages_;  // by their tabs; null where a sheet has none
};
