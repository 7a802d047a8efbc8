#pragma once

class CMainFrame;

// The editors of the devices, of their groups and of the preferences, for ConfigurationEditors.
// Each notes its change in the diary itself.
bool OnDevicesCfg(CMainFrame& frame);
bool OnDeviceGroups(CMainFrame& frame);
bool OnPreferences(CMainFrame& frame);
