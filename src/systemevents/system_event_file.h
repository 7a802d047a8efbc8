#pragma once

#include "support/annotation_file.h"
#include "support/event_record_file.h"

// A month of the program's diary. The times are UTC.
class QDSystemEventFile : public EventRecordFile {
 public:
  // The argument means nothing: Open says how the file is used.
  explicit QDSystemEventFile(bool = true);

  bool Open(const QDWString& path, bool read_only);
  // An empty file. One of that name is moved aside.
  static bool Create(const QDWString& path);

  // A code of SystemEvent; 0 for the annotation means none.
  int EventCode() const;
  void SetEvent(int code, const char* annotation);

  // The text of the current record as XML, which lacks only the <text> element around it.
  QDValue& EventStringXmlValue(QDValue& out);

 protected:
  void Complete() override;

 private:
  AnnotationFile annotations_;
  std::string new_annotation_;
};
