#pragma once

#include <optional>

#include "platform/ui/display.h"
#include "tools/xml/xml_document.h"

// A file that could not be written, copied or moved.
struct MigrationFailure {
  QDWString path;
  QDWString reason;  // in the system's words
};

// Converts the configuration and the history that an older release has left, if there are any. For
// the start, while nothing else uses those files.
//
// `configuration` is default.xcfg as it was loaded; without a root, but with that file name, when
// there is none. Afterwards it is the converted one, stamped and saved, or what it was. Screens
// that were measured in pixels keep their size on `display`.
//
// After a failure the document is of no use, and the files are as they were if the disk allows it.
// Otherwise, and after a kill at any moment, the next call first takes back what this one did.
std::optional<MigrationFailure> TakeOverOlderInstallation(XmlDocument& configuration,
                                                          const DisplayMetrics& display);
