#pragma once

#include "platform/ui/wnd.h"
#include "tools/xml/xml_document.h"

// The changes that the device editor and the wizard make to a copy of the main configuration,
// whose root is `root`.

// A document for a new driver: its root has that tag, and a new "Id".
XmlDocument NewDriverNode(const wchar_t* tag);

// Let the user choose a type and fill in its dialog, then enter the driver in "CommSystem" and in
// the groups. They return its node; null, and nothing has changed, when the user gave up.
XmlNode* AddParentDriver(CWnd* owner, XmlNode* root, bool connections_only = false);
XmlNode* AddChildDriver(CWnd* owner, XmlNode* parent_driver, XmlNode* root);

// Take a driver, with all below it, out of "CommSystem" and out of the groups.
void RemoveParentDriver(XmlNode* driver, XmlNode* root);
void RemoveChildDriver(XmlNode* device, XmlNode* parent_driver, XmlNode* root);

// Enters a device in the root group; in the car-park program in the group named as its parent. A
// device at the top is its own parent. Connections enter none.
void AddToDeviceGroups(const XmlNode* device, const XmlNode* parent_driver, XmlNode* root);
void RemoveFromDeviceGroups(XmlNode* root, const wchar_t* id);

// The types that may stand below a driver; empty when none may.
std::vector<QDWString> ChildTypesOf(const XmlNode& driver);
// How many devices of the type the bus of a car park takes; 0 when there is no limit.
int BusLimit(const wchar_t* type);
int CountChildren(const XmlNode& parent_driver, const wchar_t* type);

// Whether devices of one parent may all be moved below another: it takes their types, has their
// station numbers free, and has room on its bus.
bool CanMoveDevices(const std::vector<XmlNode*>& devices, const XmlNode& target);
// Whether below that target the program must be told settings that the device tells elsewhere: its
// dialog there asks for them.
bool NeedsSettings(const XmlNode& device, const XmlNode& target);
// They keep their ids; the nodes given are gone afterwards.
void MoveDevices(const std::vector<XmlNode*>& devices, XmlNode& source, XmlNode& target);
