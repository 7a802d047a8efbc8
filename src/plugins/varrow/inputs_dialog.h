#pragma once

#include "driversupport/devices/meters/varrow.h"
#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"

// What the user calls a pulse counter and its flow, and how they count. After a change OK stores
// both and hands them to the running device; else it ends as Cancel. It does not open for a device
// without a node.
class CDlgInputsVarrow : public FormDialog {
 public:
  // The fields of the counter and of the flow lie so far behind kCounter and kFlow.
  static constexpr int kDescription = 0, kUnit = 1, kFactor = 2;
  enum { kCounter = 6004, kFlow = 6012, kMinutes = 6015, kFlowEnabled = 6016, kWindow = 6017 };

  explicit CDlgInputsVarrow(const OptionsCall& call);

  int DoModal() override { return node_ ? FormDialog::DoModal() : IDCANCEL; }
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct Quantity {
    QDWString description, unit;
    double factor = 1;

    void Load(const XmlNode& node);
    void Save(XmlNode& node) const;
    bool operator==(const Quantity&) const = default;
  };
  struct Flow {
    Quantity quantity;
    int minutes = 1, window = 30;  // seconds
    bool operator==(const Flow&) const = default;
  };
  struct Inputs {
    Quantity counter;
    bool flow_enabled = false;
    Flow flow;
    bool operator==(const Inputs&) const = default;
  };

  void Load();
  void Show(int first_id, const Quantity& quantity);
  void OnFlowEnabled();
  Quantity Typed(int first_id) const;
  // A flow that is off keeps what it was loaded with.
  Inputs Typed() const;
  bool CheckFactor(int id);
  bool CheckRange(int id, int name, int most);
  void Save(const Inputs& inputs);

  QDDriverDeviceVarrow& meter_;
  XmlNode* const node_;
  Inputs loaded_;
};
