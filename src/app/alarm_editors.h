#pragma once

#include "tools/string.h"

class CMainFrame;

// The editors of time tables, groups of events and events, for the rows of ConfigurationEditors. A
// change that cannot be saved leaves documents and logs as they were.
bool OnTimeTables(CMainFrame& frame);
bool OnEventGroups(CMainFrame& frame);
bool OnEventsCfg(CMainFrame& frame);

// Makes the events and the devices of their variables anew, from the saved files.
void ReloadEvents(CMainFrame& frame);

// Opens the dialog of the event that a warning is about, with all that follows a change of events.
void ShowEventOfWarning(CMainFrame& frame, const QDWString& name, const QDWString& id);
