#pragma once

#include <map>

#include "tools/xml/xml_nodes.h"

// Whose past is it? History files know a device by its name, and what its user has defined by a
// code. So what is described anew under the same identifier goes on with its own past; what is new
// has none, and its counters begin anew.

// Settles it for the devices that an editor has added or deleted, between two states of the root of
// the main configuration; before the later one is saved. One that has taken the place of another in
// a single step, under its name, also keeps its id: all that the user has set for that device, such
// as rights and groups, is set for this one.
void SettleDevicePasts(const XmlNode& before, XmlNode& after);

// An editor removes that device from its copy of the root, or has added it there. Who is added
// under the name that a removed one had by then takes its place, whatever they are called in the
// end.
void NoteRemovedDevice(XmlNode& root, const XmlNode& device);
void NoteAddedDevice(XmlNode& root, XmlNode& device);

// The codes of what the user of a device has defined there, or had defined, by the identifiers.
std::map<QDWString, int> HistoryCodes(const XmlNode& device);
// Has the device remember those that none of its present variables has.
void RememberCodes(XmlNode& device, const std::map<QDWString, int>& codes);
// The highest that a variable of this device or map has or had; 0 when there was none.
int HighestCode(const XmlNode& map);
