#pragma once

#include <vector>

#include "tools/string.h"

// What the checkers of screens, reports and events have found wrong in the configuration, in the
// order found. There is one list for the whole program. It has no lock: the window thread empties
// it, lets one checker after the other fill it, and reads it when the last has ended.
class QDDebugInfo {
 public:
  // Whose warning it is.
  enum Resource { kScreen = 0x1000, kReport = 0x2000, kEvent = 0x4000 };

  QDDebugInfo() { instance = this; }
  QDDebugInfo(const QDDebugInfo&) = delete;
  QDDebugInfo& operator=(const QDDebugInfo&) = delete;
  ~QDDebugInfo() { instance = nullptr; }

  // Lives as long as the main window.
  static QDDebugInfo& Get() { return *instance; }
  static QDDebugInfo* instance;

  // `code` is a Resource and a type of warning. `name` is that of the screen, report or event,
  // `info` the place in it: the id of the element, or of the event. `extra` may be empty.
  void AddWarning(int code, const QDWString& name, const QDWString& info, const QDWString& extra);
  void Invalidate() { warnings_.clear(); }
  // The document of that kind and name has another one, or none and is gone.
  void Follow(int resource, const QDWString& name, const QDWString& new_name);

  int Size() const { return static_cast<int>(warnings_.size()); }
  // Of the warning of that index, which exists.
  int ResourceType(int index) const { return warnings_[index].code & 0xF000; }
  int WarningType(int index) const { return warnings_[index].code & 0x0FFF; }
  const QDWString& Name(int index) const { return warnings_[index].name; }
  const QDWString& Info(int index) const { return warnings_[index].info; }
  // The line that users read.
  QDWString& WarningStr(int index, QDWString& text) const;

 private:
  struct Warning {
    int code;
    QDWString name, info, extra;
  };
  std::vector<Warning> warnings_;
};
