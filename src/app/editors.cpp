#include "app/editors.h"

#include "app/alarm_editors.h"
#include "app/main_frame.h"
#include "app/plant_editors.h"
#include "app/tariff_names.h"
#include "calculated/setup_dialog.h"
#include "carpark/editor.h"
#include "carpark/events_dialog.h"
#include "carpark/height_dialog.h"
#include "discriminator/discriminators_dialog.h"
#include "imagelibrary/image_library_dialog.h"
#include "reports/ui/style_dialogs.h"
#include "systemevents/system_events_server.h"
#include "tools/texts/text_id.h"

namespace {

bool OnParkingSetup(CMainFrame& frame) { return EditCarPark(&frame); }

bool OnSensorsHeight(CMainFrame& frame) {
  QDDlgSensorsHeightSetup(&frame).DoModal();
  return false;  // the sensors keep their height themselves
}

bool OnParkingEvents(CMainFrame& frame) { return QDDlgParkingEvents(&frame).DoModal() == IDOK; }

bool OnDiscriminators(CMainFrame& frame) {
  const auto carry = [&frame](const TariffRename& rename) {
    frame.ChangeDocuments([&rename] { CarryTariffNames(rename); });
  };
  return CDlgSetupDiscriminators(&frame, carry).DoModal() == IDOK;
}

bool OnCalculatedVariables(CMainFrame& frame) { return EditCalculatedVariables(&frame); }

bool OnStyles(CMainFrame& frame) {
  const auto tell = [&frame] { frame.TellView(WM_STYLES_MODIFIED); };
  return CDlgAddRemoveStyle(&frame, tell).DoModal() == IDOK;
}

bool OnImages(CMainFrame& frame) { return CDlgManagerImage(&frame, false, L"").DoModal() == IDOK; }

}  // namespace

const std::vector<ConfigurationEditor>& ConfigurationEditors() {
  static const std::vector<ConfigurationEditor> editors = {
      {kPlantEditors, 31871, 223_text, &OnDevicesCfg},
      {kPlantEditors, 31873, 32380_text, &OnDeviceGroups},
      {kCarParkEditors, 31919, 34029_text, &OnParkingSetup},
      {kCarParkEditors, 31920, 34030_text, &OnSensorsHeight},
      {kCarParkEditors, 31921, 34031_text, &OnParkingEvents, ConfigurationEditor::kNoEvent,
       &ReloadEvents},
      {kValueEditors, 31902, 32381_text, &OnDiscriminators, kDiscriminatorsChanged},
      {kValueEditors, 31922, 34089_text, &OnCalculatedVariables, kCalculatedVariablesChanged},
      {kDrawingEditors, 31887, 710_text, &OnStyles, kTextStylesChanged},
      {kDrawingEditors, 31918, 33124_text, &OnImages, kImagesChanged},
      {kAlarmEditors, 31915, 32856_text, &OnTimeTables, kTimeTablesChanged},
      {kAlarmEditors, 31916, 32857_text, &OnEventGroups, kEventGroupsChanged,
       [](CMainFrame& frame) { frame.TellView(WM_EVENTS_GROUPS_MODIFIED); }},
      {kAlarmEditors, 31909, 32782_text, &OnEventsCfg, kEventsChanged, &ReloadEvents},
      {kProgramEditors, 31881, 585_text, &OnPreferences},
  };
  return editors;
}
