#pragma once

#include <functional>

#include "driversupport/history/std_format.h"
#include "tools/xml/xml_document.h"

// Releases before 2.7 kept a billing meter's energy totals in its STD files. This gives each of
// them a Zab file beside it, where the driver looks for the totals; the STD files stay as they are.
// For the migration, before any driver runs. What cannot be read goes to the log, and the rest goes
// on.
class QDTransformStdToZabFiles {
 public:
  // `before_writing` is told the path of each Zab file before it is made.
  using Notice = std::function<void(const wchar_t* path)>;
  explicit QDTransformStdToZabFiles(Notice before_writing = {})
      : before_writing_(std::move(before_writing)) {}

  // Of the meters in a configuration of those releases. False, with the reason in errno, as soon as
  // a Zab file cannot be written.
  bool TransformFiles(const XmlDocument& configuration) const;
  // Of the meter of that name, in the data folder and in its own if it has one.
  bool TransformStdFile(const wchar_t* id, const wchar_t* own_folder = L"") const;
  // A file without records; an existing one is moved aside.
  static bool CreateZab(const wchar_t* path, const QDValue& period,
                        StdType energies = kStdUnsigned32);

 private:
  Notice before_writing_;
};
