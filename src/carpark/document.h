#pragma once

#include "tools/xml/xml_nodes.h"

class CWnd;

// The car park's document, default.xpark, on its way into the dialogs and back. Every `root` is
// that document's.

// Loads it as LoadForEditing does.
bool LoadCarPark(CWnd* parent, XmlDocument& document);

// For the dialogs: sensors and displays go by their names, those that are gone drop out, displays
// that are new come in, and "galdors" lists the modules whose channels can count cars.
void PrepareCarPark(XmlNode& root);
// For the file: they go by their ids again, and the list of modules goes.
void FinishCarPark(XmlNode& root);

// Notes in `after`, which is to be stored, the counters that have another name than in `before`.
void NoteRenamedCounters(const XmlNode& before, XmlNode& after);
// Lets the history follow the counters that are noted in the file, also after a crash between the
// two. The counters are stopped. False when a file kept its old name; it is tried again.
bool RenameCountersHistory();
