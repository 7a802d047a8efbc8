#pragma once

#include <vector>

class CMainFrame;

// The editors of the configuration menu. A new one is a row of ConfigurationEditors, and a function
// that gets and stores its document as core/ui/edited_document.h does. All are greyed in run mode.

// The blocks of the menu, from its top; within one the rows keep their order.
enum EditorBlock {
  kNoEditors,
  kPlantEditors,    // devices, groups
  kCarParkEditors,  // a popup of the car-park program
  kValueEditors,    // tariffs, calculated variables
  kDrawingEditors,  // styles, pictures
  kAlarmEditors,    // time tables, groups of events, events
  kProgramEditors,  // preferences
};

struct ConfigurationEditor {
  static constexpr int kNoEvent = -1;

  EditorBlock block;
  int id;       // of the command, and of the text that the status bar shows for it
  int caption;  // a text
  // Runs the editor; true when the user has changed something, and that is stored.
  bool (*edit)(CMainFrame& frame);
  int event = kNoEvent;  // the SystemEvent that the diary then gets
  // What follows it: brings the running program up to date.
  void (*apply)(CMainFrame& frame) = nullptr;
};

const std::vector<ConfigurationEditor>& ConfigurationEditors();
