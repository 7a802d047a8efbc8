#pragma once

#include "tools/xml/xml_document.h"

// What editors copy and paste: XML as plain text, whose root tells what it is.

bool PutXmlToClipboard(const XmlNode& root);
// False when the clipboard holds no document with a root of that tag.
bool GetXmlFromClipboard(const wchar_t* root_tag, XmlDocument& document);
