#pragma once

#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "toolsmfc/keeps_changes.h"

// The counters of the car park, and what its displays show. It works in place on a document that
// PrepareCarPark has seen. IDOK only when something was changed; after anything else the caller
// drops the document.
class QDDlgParkingSetup : public KeepsChanges<CDialog> {
 public:
  enum {
    kTabs = 5000,
    kCounters = 5001,
    kAdd = 5002,
    kModify = 5003,
    kDelete = 5004,
    kDisplays = 5011,
  };

  QDDlgParkingSetup(CWnd* parent, XmlDocument* document);
  bool OnInitDialog() override;
  void OnSize(int, int) override;
  void OnOK() override { EndDialog(changed_ ? IDOK : IDCANCEL); }

 private:
  bool HasChanges() const override { return changed_; }
  bool ShowsCounters() const { return Item<CTabCtrl>(kTabs).GetCurSel() != 1; }
  CListCtrl& List() const { return Item<CListCtrl>(ShowsCounters() ? kCounters : kDisplays); }
  std::vector<XmlNode*> Selected() const;
  QDWString CountersOf(const XmlNode& display) const;
  void UpdateList();
  void UpdateButtons();
  void NoteChange();
  int Edit(XmlNode* element);

  void OnSelchangeParkingTab();
  void OnParkingAdd();
  void OnParkingModify();
  void OnParkingRemove();

  XmlDocument& document_;
  XmlNode &counters_, &displays_, &ilvanes_;
  bool changed_ = false;
};
