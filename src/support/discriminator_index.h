#pragma once

#include <vector>

#include "tools/string.h"
#include "tools/xml/xml_document.h"

// A tariff discriminator is a file of the configuration folder, "Day.XDCT". Beside it lies an index
// of the names of its hour types, "Day.XDCTI", for who needs no more.

// Names may come from outside: one that could lead out of the folder means no discriminator.

// Writes the index of that file. False when it is missing, damaged or no discriminator.
bool CreateDiscriminatorIndex(const QDWString& file_name);

// Its document; the index is made if need be. False when there is none and none can be made.
bool LoadDiscriminatorIndex(const QDWString& file_name, XmlDocument& index);

// The names of the hour types, in order of the file, of the discriminator "Day"; its index is made
// if need be. False when there are none.
bool GetDiscriminatorHourTypes(const QDWString& name, std::vector<QDWString>& hour_types);

// What stands before a variable's name to restrict it to each hour type of the discriminator "Day"
// or "day.xdct": "DAY.XDCT@Peak:". Hour types without a name have none. Writes no file.
std::vector<QDWString> TariffPrefixes(const QDWString& discriminator);
