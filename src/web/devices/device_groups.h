#pragma once

#include <vector>

#include "tools/xml/xml_document.h"

// The groups in which the user arranges devices: the node "DeviceGroups" of the main configuration.

// The groups right below this one, in the order in which users see them.
std::vector<const XmlNode*> SortedSubgroups(const XmlNode& group);
// The ids of the devices that belong to this very group.
std::vector<QDWString> MemberIds(const XmlNode& group);
void SortNames(std::vector<QDWString>& names);
