#pragma once

#include "tools/string.h"

class ModbusStation;

// A field of a set-up record, with its accessors: CFG_VALUE(int, Version, 0) gives Version() and
// SetVersion(). What follows is public.
#define CFG_VALUE(Type, Name, initial)  \
 private:                               \
  Type Name##_ = initial;               \
                                        \
 public:                                \
  Type Name() const { return Name##_; } \
  void Set##Name(Type value) { Name##_ = value; }

// The same of a text, which the record owns.
#define CFG_TEXT(Name, initial)                   \
 private:                                         \
  QDWString Name##_ = initial;                    \
                                                  \
 public:                                          \
  const wchar_t* Name() const { return Name##_; } \
  void Set##Name(const wchar_t* text) { Name##_ = text; }

// An instrument's set-up on its way between its driver and a dialog; this much tells whose it is.
class QDCfgRecord {
  CFG_VALUE(int, StNum, -1)
  CFG_TEXT(Id, L"?")

  virtual ~QDCfgRecord() = default;
};

// That of an instrument which tells its version as a text.
class QDVersionRecord : public QDCfgRecord {
  CFG_TEXT(Version, L"?")

  // Up to six characters from register 1400 on; false without an answer.
  bool ReadVersionText(ModbusStation& station, int function);
};
