#pragma once

#include <string>

#include "platform/system/guid.h"
#include "support/annotation_file.h"
#include "support/event_record_file.h"

// What happens to an activation of an event: the kinds of records, and the bits of its state.
enum EventStatus : int { kEventActivated = 1, kEventDeactivated = 2, kEventAcknowledged = 4 };

// A month of one event's log, with times in UTC. The annotations lie beside it, in a file that ends
// in "dat".
//
//   header    0  10  "EVENTv2.70"       record    0   4  time
//            10   2  base year                    4  16  the id of the activation
//            12   1  zero                        20   1  an EventStatus
//            13   1  check byte                  21   4  the place of the annotation, or 0
//                                                25   1  check byte
class QDEventFile : public EventRecordFile {
 public:
  // The header of a new file.
  class CNewFileTemplate {
   public:
    explicit CNewFileTemplate(const char* version = "EVENTv2.70", int base_year = 2000)
        : version_(version), base_year_(base_year) {}
    bool Create(int file) const;

   private:
    std::string version_;
    int base_year_;
  };

  // The argument means nothing: Open says how the file is used.
  explicit QDEventFile(bool = true);

  // An empty file, with the folders it needs. One of that name is moved aside.
  static bool Create(const QDWString& path, const CNewFileTemplate& header);
  bool Open(const QDWString& path, bool read_only);
  // Opens it to add records. Where it is missing or damaged, a new one takes its place.
  bool OpenToAppend(const QDWString& path);
  void Close();
  const std::string& Version() const { return version_; }

  // As that of the base, but a new record that is older than others is stored at its place in
  // time: the clock has been set back. Readers then see the old file or the new one.
  bool Update();
  void StoreTogether();
  bool Commit();

  // Of the current record. The annotation is UTF-8, and empty when it cannot be read.
  void EventId(GUID& id) const;
  void SetEventId(const GUID& id);
  int EventValue() const;
  void SetEventValue(int status);
  void EventAnnotation(QDString& text);
  void SetEventAnnotation(const QDString& text);

 protected:
  bool ReadHeader(const uint8_t* header) override;
  void Complete() override;

 private:
  bool InsertByTime(const QDDateTime& time);

  QDWString path_;
  std::string version_;
  QDDateTime latest_;  // of all records, those written through this object too
  AnnotationFile annotations_;
  std::string new_annotation_;
};

// The 16 bytes of a GUID in the logs of alarms: its three numbers have their high bytes first.
GUID GetBigGuid(const uint8_t* bytes);
void PutBigGuid(uint8_t* bytes, const GUID& guid);
