#pragma once

#include <functional>

#include "tools/xml/xml_document.h"

// Whether that document of the configuration folder has an event of this name, in any case. The
// events of the car park have a document of their own, but their logs lie among those of all
// others.
bool HasEventNamed(const wchar_t* document, const QDWString& name);

// An event whose name was changed remembers in its element how its logs are called, from the save
// of its new name until they have followed: no power cut between the two takes it its past.
//
// Notes the events that have another name in `after` than in `before`; both are the element
// "events" of such a document, or null.
void NoteRenamedEvents(const XmlNode* before, XmlNode* after);
// Lets the logs of the noted events follow. Events may have swapped their names. A log that lies in
// the way, of an event that is gone, is put aside; the history of a device of either name stays as
// it is. `save` stores the document between the steps. False when a file could not follow: the log
// file says which.
bool RenameEventLogs(XmlNode* events, const std::function<bool()>& save);
