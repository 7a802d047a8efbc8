#pragma once

#include <array>

#include "carpark/transfer_dialog.h"

// Which counters a display adds up. Both dialogs write their element of the document on OK, and end
// with IDOK only when they have.

class QDDlgParkingDisplaySetup : public CounterChoice {
 public:
  enum { kName = 5101, kOthers = 5104, kAdd = 5105, kRemove = 5106, kShown = 5108 };

  QDDlgParkingDisplaySetup(CWnd* parent, XmlNode* display, const XmlDocument* document);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  XmlNode& display_;
};

// A multi-display: each of its pages has counters of its own.
class QDDlgParkingIlvaneSetup : public CounterChoice {
 public:
  enum { kName = 5405, kOthers = 5408, kAdd = 5409, kRemove = 5410, kShown = 5412, kPages = 5413 };

  QDDlgParkingIlvaneSetup(CWnd* parent, XmlNode* display, const XmlDocument* document);
  bool OnInitDialog() override;
  void OnSize(int, int) override;
  void OnOK() override;

 private:
  void OnMoved(const Transfer& transfer, const std::vector<size_t>& items) override;
  std::vector<size_t>& Page() { return pages_[Item<CTabCtrl>(kPages).GetCurSel()]; }
  void ShowPage() { ShowChoice(kOthers, kShown, Page()); }

  XmlNode& display_;
  std::array<std::vector<size_t>, 8> pages_;  // each in the order of adding
};
