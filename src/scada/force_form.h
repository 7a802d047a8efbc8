#pragma once

#include <vector>

#include "tools/string.h"
#include "xmlsupport/driver_layout_metrics.h"

// Writes the form in which a viewer enters new values for some outputs.
class QDXmlCreatorForceVariablesSetup {
 public:
  // `name` is that of a device or of a screen. Variables that do not exist or cannot be forced are
  // left out; without any the form holds a message. Always true.
  bool CreateXml(QDString& xml, const QDWString& name, const std::vector<QDWString>& variables,
                 const QDDriverLayoutMetrics& metrics, bool is_device) const;
};
