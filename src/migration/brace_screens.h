#pragma once

#include <map>

#include "platform/ui/display.h"
#include "tools/xml/xml_document.h"

// Turns the screens and text styles in braces, which "..\cfg\scada\default.apl" lists, into
// documents of the configuration folder, of the form before 2.5. Their pixels become millimetres.
class QDTransformScadaCfgToXml {
 public:
  // `group_ids` has the id of each group of events by that of the group of alarms it was.
  QDTransformScadaCfgToXml(const DisplayMetrics& display, std::map<QDWString, QDWString> group_ids)
      : display_(display), group_ids_(std::move(group_ids)) {}

  // Also notes the start screen in the node "Preferences". False, and nothing written, when the
  // list cannot be read.
  bool ScadaQDCfgFile2Xml(XmlNode& preferences) const;

 private:
  void ModifyFormatScadaXml(const QDWString& name, const XmlDocument& old) const;

  DisplayMetrics display_;
  std::map<QDWString, QDWString> group_ids_;
};
