#include "systemevents/system_event_file.h"

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "systemevents/system_events_server.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_elements.h"
#include "tools/xml/xml_text.h"

namespace {

constexpr char kVersion[] = "SYSEVTv1.0";
constexpr int kHeaderSize = 14;
constexpr int kBaseYear = 2000;

// Where the fields of a record begin.
constexpr int kCode = 4;
constexpr int kAnnotation = 6;
constexpr int kRecordSize = 11;

int TextOf(int code) {
  if (code >= kProgramStarted && code <= kReportRenamed) return 34251_text + code;
  if (code >= kWebInformation && code <= kWebDiaryRefused) {
    return 34800_text + code - kWebInformation;
  }
  return 33800_text;
}

// The diary of a month ends in "eve", its annotations in "ann".
QDWString AnnotationPath(const QDWString& path) {
  QDWString other = path.Left(path.GetLength() - 3);
  other += L"ann";
  return other;
}

}  // namespace

QDSystemEventFile::QDSystemEventFile(bool)
    : EventRecordFile(kHeaderSize, kRecordSize, Repeats::kTaken) {}

bool QDSystemEventFile::Open(const QDWString& path, bool read_only) {
  annotations_.SetPath(AnnotationPath(path), read_only);
  return EventRecordFile::Open(path, read_only);
}

bool QDSystemEventFile::Create(const QDWString& path) {
  return CreateDataFile(path, [](int file) {
    uint8_t header[kHeaderSize] = {};
    std::copy_n(kVersion, sizeof kVersion - 1, header);
    SealHeader(header, kHeaderSize, kBaseYear);
    return _write(file, header, kHeaderSize) == kHeaderSize;
  });
}

int QDSystemEventFile::EventCode() const { return GetBig16(Bytes() + kCode); }

void QDSystemEventFile::SetEvent(int code, const char* annotation) {
  PutBig16(Change() + kCode, code);
  new_annotation_ = annotation;
}

// The text goes first: a record never points to one that is not there.
void QDSystemEventFile::Complete() {
  PutBig32(Change() + kAnnotation, annotations_.Append(new_annotation_));
}

QDValue& QDSystemEventFile::EventStringXmlValue(QDValue& out) {
  std::string xml;
  AppendTextId(xml, TextOf(EventCode()));
  const std::string annotation(annotations_.Read(GetBig32(Bytes() + kAnnotation)));
  // Web requests have part in it, which can be damaged.
  if (!annotation.empty()) AppendElement(xml, "textStr", ": " + CleanUtf8(annotation));
  out.SetXmlString(xml.c_str());
  return out;
}
