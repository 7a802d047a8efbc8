#pragma once

#include <array>

#include "tools/string.h"

class ModbusStation;

// A field of a set-up record, with its accessors: CFG_VALUE(int, Version, 0) gives Version() and
// SetVersion(). What follows is public.
#define CFG_VALUE(Type, Name, initial) CFG_FIELD(Type, Name, Set##Name, initial)
// A field whose accessors have names of their own, such as IsAlarm and SetAlarm.
#define CFG_FIELD(Type, Get, Set, initial) \
 private:                                  \
  Type Get##_ = initial;                   \
                                           \
 public:                                   \
  Type Get() const { return Get##_; }      \
  void Set(Type value) { Get##_ = value; }

// A text, which the record owns.
#define CFG_TEXT(Name, initial)                   \
 private:                                         \
  QDWString Name##_ = initial;                    \
                                                  \
 public:                                          \
  const wchar_t* Name() const { return Name##_; } \
  void Set##Name(const wchar_t* text) { Name##_ = text; }

// So many of them, by an index from 0 on. They begin as 0, or as the values that follow.
#define CFG_FIELDS(Type, Get, Set, count, ...)           \
 private:                                                \
  std::array<Type, count> Get##_ = {__VA_ARGS__};        \
                                                         \
 public:                                                 \
  Type Get(int index) const { return Get##_.at(index); } \
  void Set(int index, Type value) { Get##_.at(index) = value; }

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
