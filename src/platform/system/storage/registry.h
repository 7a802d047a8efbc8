#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/types.h"

// Settings that outlive the configuration: window places, language, run mode. Each hive is one text
// file below the root folder (user.reg, machine.reg) that people and scripts may edit:
//   [Software\Halvorn\Halvorn Meridane]
//   "Runtime"=dword:00000001
//   "Language"="en"
// Any number of threads and processes may read and write at the same time.
enum RegistryHive { HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE };

// A key, which need not exist. Keys and names ignore case.
class RegistryKey {
 public:
  RegistryKey(RegistryHive hive, std::wstring_view path) : hive_(hive), path_(path) {}
  // The key of that name below this one.
  RegistryKey Subkey(std::wstring_view name) const {
    return {hive_, path_ + L'\\' + std::wstring(name)};
  }

  bool Exists() const;
  // Nothing when the value is missing or of another kind; a text also when it is longer than the
  // caller has ever had room for.
  std::optional<DWORD> ReadDword(const wchar_t* name) const;
  std::optional<std::wstring> ReadString(const wchar_t* name, size_t max_characters) const;

  // True once the value is on the disk. A missing key is made.
  bool WriteDword(const wchar_t* name, DWORD value) const;
  bool WriteString(const wchar_t* name, const wchar_t* value) const;
  // False when there was no such value.
  bool DeleteValue(const wchar_t* name) const;

  // The names of the keys right below this one, sorted.
  std::vector<std::wstring> Subkeys() const;

 private:
  RegistryHive hive_;
  std::wstring path_;
};
