// How the time to open the editor of a register map, and the selection of its variables, grows with
// the map: a variable of 2,000 beside one of 200.
#include <cstdio>
#include <cstdlib>

#include "measure.h"
#include "platform/ui/application.h"
#include "plugins/common/user_variables_dialogs.h"
#include "plugins/gmodbus/device_cfg.h"
#include "plugins/gmodbus/model.h"
#include "support/meridane_setup.h"

namespace {

// Ends once it has been painted, and stores nothing.
template <typename Dialog>
struct Glimpsed : Dialog {
  using Dialog::Dialog;
  bool OnInitDialog() override {
    ui::Post(this->Handle(), [this] {
      this->Grab();
      this->OnCancel();
    });
    return Dialog::OnInitDialog();
  }
  void OnDestroy() override {}
};

struct Costs {
  double editor, selection;
};

// Milliseconds a variable.
Costs Measure(int variables) {
  XmlDocument map;
  map.Create(L"ChildDevice");
  map.Root()->SetValue(L"Name", L"Meter");
  XmlNode& list = *map.Root()->NewChild(L"variables");
  for (int i = 0; i < variables; ++i) {
    XmlNode& variable = *list.NewChild(L"variable");
    variable.SetValue(L"id", Format(L"V%d", i).c_str());
    variable.SetValue(L"name", Format(L"Voltage %d", i * 7919 % variables).c_str());
    variable.SetValue(L"type", i % 4 ? L"NUMERIC" : L"BINARY");
    variable.SetValue(L"initAddress", i);
    variable.SetValue(L"registers", 1);
  }
  auto* device = new QDDriverDeviceGMODBUS;
  device->LoadCfg(*map.Root());
  QDDriverServices::Selection chosen;
  const OptionsCall options{nullptr, *device, map.Root()};
  const SelectionCall choice{nullptr, *device, chosen, kFlagScreen, 0};
  std::vector<double> editor, selection;
  for (int run = 0; run < 11; ++run) {
    editor.push_back(Milliseconds([&] { Glimpsed<QDDeviceCfgGMODBUS>(options).DoModal(); }));
    selection.push_back(
        Milliseconds([&] { Glimpsed<UserSelectionDialog>(choice, kGenericModbus).DoModal(); }));
  }
  QDDriver::DeleteDriver(device);
  return {Median(editor) / variables, Median(selection) / variables};
}

void Print(const char* what, double few, double many) {
  std::printf("%s: %.3f ms a variable of 2,000, %.3f of 200, ratio %.2f (goal: 2)\n", what, many,
              few, many / few);
}

}  // namespace

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  ui::Application toolkit(count, arguments);
  QDMeridaneSetup setup;
  const Costs few = Measure(200), many = Measure(2000);
  Print("the map editor", few.editor, many.editor);
  Print("the selection", few.selection, many.selection);
}
