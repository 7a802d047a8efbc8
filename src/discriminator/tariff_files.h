#pragma once

#include <vector>

#include "tools/xml/xml_document.h"

// The tariffs of the configuration folder: "Day.XDCT", each with its index "Day.XDCTI".

QDWString TariffPath(const QDWString& name);
QDWString TariffName(const QDWString& path);
std::vector<QDWString> TariffPaths();
bool TariffExists(const QDWString& name);  // in any spelling of case

// Stores the document and its index under that name, in this very spelling. False, and the files as
// they were, when the document cannot be written.
bool StoreTariff(XmlDocument& tariff, const QDWString& name);
// With its index. False when the document is still there.
bool RemoveTariff(const QDWString& path);
