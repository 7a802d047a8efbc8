#pragma once

#include <array>

#include "support/event_record_file.h"

// What a device's files of events have in common: a header that tells whose they are.
class DeviceEventFile : public EventRecordFile {
 public:
  // The header of a new file. Texts are cut to 10, 6 and 12 bytes.
  class CNewFileTemplate {
   public:
    CNewFileTemplate(const char* serial_number, const char* version, const char* header_file_name,
                     int base_year);
    // Writes it to an open file; false unless all of it was written.
    bool Create(int file) const;

   private:
    std::array<uint8_t, 34> header_{};
  };

  // Closes what was open. False when there is no such file or its header is damaged.
  bool Open(const wchar_t* path, bool read_only) { return EventRecordFile::Open(path, read_only); }
  // Every stored record is on disk already.
  void Flush() {}

  // Empty when closed.
  const char* SerialNumber() const { return IsOpen() ? serial_number_ : ""; }
  const char* Version() const { return IsOpen() ? version_ : ""; }
  const char* HdrFileName() const { return IsOpen() ? header_file_name_ : ""; }

  // The current record's date, to the second.
  bool RecordDate(QDDateTime& time) const {
    DateValue(time);
    return true;
  }
  // What has happened, as children of a text block.
  void EventStringXmlValue(QDValue& value) const;

  // Makes a file without records, and the folders it needs. An existing file is moved aside.
  static bool Create(const wchar_t* path, const CNewFileTemplate& header);
  // Answers whether there was a file to delete.
  static bool DeleteFileW(const wchar_t* path);

 protected:
  DeviceEventFile(int record_size, int last_check_kind, bool no_repeat);

  // The id of the text that tells what has happened.
  virtual int EventText() const = 0;

 private:
  bool ReadHeader(const uint8_t* header) override;

  const int last_check_kind_;
  char serial_number_[11] = "";
  char version_[7] = "";
  char header_file_name_[13] = "";
};

// The events of quality analysers and car-park sensors: a small number each.
class QDEveFile : public DeviceEventFile {
 public:
  // With `no_repeat`, Update() refuses an event of the very date at which the file ended when it
  // was opened.
  explicit QDEveFile(bool no_repeat = true) : DeviceEventFile(6, 0, no_repeat) {}

  double EventValue() const;
  void EventValue(QDValue& value) const { value.SetNumeric(EventValue()); }
  void SetEventValue(double event);
  void SetEventValue(const QDValue& event) { SetEventValue(event.Numeric()); }

  static bool RenameEveFile(const wchar_t* path) { return MoveAside(path); }

 private:
  int EventText() const override;
};

// The events of an analyser's memory card: a code, and what it was about.
class QDEvaFile : public DeviceEventFile {
 public:
  explicit QDEvaFile(bool no_repeat = true) : DeviceEventFile(10, 1, no_repeat) {}

  double EventCode() const;
  void EventCode(QDValue& value) const { value.SetNumeric(EventCode()); }
  void SetEventCode(double code);
  void SetEventCode(const QDValue& code) { SetEventCode(code.Numeric()); }
  double EventDescription() const;
  void EventDescription(QDValue& value) const { value.SetNumeric(EventDescription()); }
  void SetEventDescription(double description);
  void SetEventDescription(const QDValue& description) {
    SetEventDescription(description.Numeric());
  }

  static bool RenameEvaFile(const wchar_t* path) { return MoveAside(path); }

 private:
  int EventText() const override;
};
