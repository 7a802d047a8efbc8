#pragma once

#include "tools/xml/xml_document.h"

// Elements may lie this deep: a document from outside must not use up the stack of its readers.
constexpr size_t kMostXmlLevels = 500;

// Builds the elements of a UTF-8 text that the store keeps. Null when it is no document.
XmlDocument::XmlNode* ParseXml(XmlStore& store, char* text);
