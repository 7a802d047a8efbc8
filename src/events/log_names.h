#pragma once

#include "tools/xml/xml_document.h"

// Lets the logs follow the events that have another name in `after` than in `before`; both are the
// element "events", or null. Events may swap names. A log that lies in the way, of an event that is
// gone, is put aside; the history of a device of either name stays as it is. False when a file
// could not follow: the log file says which.
bool RenameEventsFilesDataName(const XmlNode* before, const XmlNode* after);
