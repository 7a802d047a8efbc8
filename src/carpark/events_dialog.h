#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// The two events of the car park, and the name of their group. It loads and saves the car park's
// file itself; IDOK means that it is saved.
class QDDlgParkingEvents : public CDialog {
 public:
  // The controls of one event.
  struct Fields {
    int active, name, description, notify, record, time;
  };
  static constexpr Fields kError{5227, 5237, 5239, 5229, 5231, 5245};
  static constexpr Fields kStay{5228, 5241, 5243, 5230, 5232, 5246};
  static constexpr int kGroupName = 5226;

  explicit QDDlgParkingEvents(CWnd* parent);
  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void InitializeData();
  void InitializeStates();
  void Layout();
  bool IsValid();
  void UpdateParking();

  XmlDocument document_;
};
