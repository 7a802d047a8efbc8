#pragma once

#include "tools/progress.h"
#include "tools/xml/xml_document.h"

// Looks through the saved events, and adds what is wrong with them to the warnings of QDDebugInfo.
// It changes no file and no running event. An object serves one check, on the window thread.
class QDEventDebugger {
 public:
  virtual ~QDEventDebugger() = default;

  // Works behind a progress dialog. A file that cannot be read counts as empty. Always true.
  bool Debug();

 private:
  void InitializeEventDebuggerWork(QDProgress& progress) const;
  void DebugEvent(const XmlNode& event) const;
  void DebugParking() const;

  XmlDocument events_, parking_, time_tables_;
};
