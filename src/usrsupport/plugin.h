#pragma once

#include <span>

#include "core/driver_services.h"
#include "driversupport/device.h"
#include "platform/ui/dialog.h"

// The half of a plug-in that shows windows; src/plugins/README.md tells how to write one.

// What a dialog behind an options button is given. All of it outlives the dialog.
struct OptionsCall {
  CWnd* parent;
  QDDriverDevice& device;
  XmlNode* node;  // the device's, in the main configuration; see OptionsButton
};

// What a dialog that chooses variables is given.
struct SelectionCall {
  CWnd* parent;
  QDDriver& driver;
  QDDriverServices::Selection& selection;
  uint32_t mask;  // kinds of use
  int maximum;    // 0: any number
};

// For tables: runs a dialog that is made of the call; true after OK.
template <typename Dialog, typename Call>
bool Open(const Call& call) {
  return Dialog(call).DoModal() == IDOK;
}

// A shared dialog with a model's table, which a function makes for the device.
template <typename Dialog, auto kTable>
struct TableDialog : Dialog {
  explicit TableDialog(const OptionsCall& call) : Dialog(call, kTable(call.device)) {}
};

struct OptionsButton {
  // Driver and Device do nothing for a device without a node; the others may get none.
  enum Place { kDriver, kDevice, kInOut, kUnits, kLimits, kGeneric1, kGeneric2, kGeneric3 };
  // How it looks for one device; asked again after every dialog.
  struct Look {
    int picture = 0;  // 0: the place's own, as is the text
    int text = 0;
    bool shown = true;
    bool enabled = true;
  };

  Place place;
  bool (*open)(const OptionsCall& call);  // true when it changed the configuration
  Look look = {};
  void (*adapt)(QDDriverDevice& device, Look& look) = nullptr;
  QDWString (*caption)(QDDriverDevice& device) = nullptr;  // in place of the look's text
};

// What most models have behind the Driver button.
bool SetupDriver(const OptionsCall& call);

// What a model does not have stays empty.
struct Plugin {
  std::span<const OptionsButton> buttons = {};
  // What the Options command opens, if not those buttons. It is not asked without a node.
  bool (*options)(const OptionsCall& call) = nullptr;
  bool (*select)(const SelectionCall& call) = nullptr;
  // Other kinds are refused with a message. 0: those that the driver's flags name; UINT32_MAX:
  // nothing is refused.
  uint32_t select_kinds = 0;
  bool (*select_output)(const SelectionCall& call) = nullptr;
  // What else it has to tell at start-up, such as its own dialog for a new device.
  void (*initialize)() = nullptr;
};

// For a selection without a dialog: adds the driver's variable to the caller's. Always true.
bool AppendVariable(const SelectionCall& call, const wchar_t* code);
// For one where that variable is all that can be chosen: it alone, or none if the caller had it.
bool ToggleVariable(const SelectionCall& call, const wchar_t* code);

// A constant of a plug-in, one for each class of device that it serves. It need not be listed
// anywhere.
class PluginEntry {
 public:
  // The table lives as long as the program.
  PluginEntry(const CRuntimeClass* driver_class, const Plugin& plugin);

  // Null for a class without an entry.
  static const Plugin* Find(const CRuntimeClass* driver_class);
  // Hands every entry to QDDriverServices, with its documents. Further calls do nothing.
  static void RegisterAll();
};
