#pragma once

#include <vector>

#include "tools/xml/xml_nodes.h"

// Questions about the node "CommSystem" of a configuration, or of a copy that is being edited. A
// null node holds nothing.

// Each driver at the top, followed by the devices below it.
std::vector<const XmlNode*> AllDriverNodes(const XmlNode* system);

// The type word of a node as the catalogue spells it: files also hold two of them in capitals.
QDWString DriverTypeOf(const XmlNode& node);

// False when a driver or device has that name already, in whatever case.
bool IsNameAllowed(const wchar_t* name, const XmlNode* system);

// Whether the node has that key, and that number in it: "03" is 3.
bool HasNumber(const XmlNode& node, const wchar_t* key, int number);

// Whether devices of the type may have a station number that another one on their line has.
bool MayShareStation(const wchar_t* type);
// Whether the parent itself or one of its devices, but for the one of that id, has the number.
bool IsStationTaken(const XmlNode& parent, int station, const wchar_t* except_id = L"");

// Whether a driver at the top opens the serial port of its "Port".
bool HasSerialPort(const XmlNode& driver);

// Gives the history files of the devices whose name differs between two states of the node, by
// their ids, the new name. Names may have been exchanged. The devices are stopped. False when a
// file kept its old name.
bool RenameDevicesHistory(const XmlNode* before, const XmlNode* after);
