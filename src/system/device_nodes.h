#pragma once

#include <functional>
#include <set>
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
// Whether it is reached in Modbus/TCP, which carries nothing else.
bool SpeaksModbusTcp(const XmlNode& driver);

// The ids of the drivers at the top that differ between two states of the node in more than names
// and descriptions, in themselves or in the devices below them.
std::set<QDWString> RewiredLines(const XmlNode* before, const XmlNode* after);

// A device whose name was changed remembers in its node how its history files are called, from the
// save of its new name until they have followed: a full disk, a crash or a power cut between the
// two takes no device its past. There it has the name, the folder and the type of its files:
inline constexpr wchar_t kHistoryFiles[] = L"HistoryFiles";

// Notes the devices whose name differs between two states of the node, by their ids. True when any
// has files that are to follow.
bool NoteRenamedDevices(const XmlNode* before, XmlNode* after);
// Gives the files of the noted devices their new names, which may have been exchanged. Files of
// such a name that belong to no device get another one. `save` stores the configuration between the
// steps. The devices are stopped. False when a file kept its old name; it is tried again.
bool RenameDevicesHistory(XmlNode* system, const std::function<bool()>& save);
