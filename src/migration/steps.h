#pragma once

#include <span>
#include <vector>

#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"

// What the steps of a migration share. What cannot be read or converted is named in the log, and
// the work goes on. What cannot be written ends it: every step may throw a MigrationFailure.
namespace migration {

constexpr double kVersion25 = 2.5;
constexpr double kVersion27 = 2.7;

constexpr wchar_t kOldDataFolder[] = L"..\\DATA\\";
constexpr wchar_t kEventsFile[] = L"default.xeve";
constexpr wchar_t kSecurityFile[] = L"Security.xcfg";

// Ends the migration, for the reason in errno.
[[noreturn]] void Fail(const wchar_t* path);

// Ends it when a file is not there whose writer keeps failures to itself.
void FailIfMissing(const wchar_t* path);

// A line of the log file.
template <typename... Texts>
void Log(const wchar_t* format, const Texts&... texts) {
  LogLine(L"Migration: %s\n", Format(format, static_cast<const wchar_t*>(texts)...));
}
void LogUnreadable(const wchar_t* path);

// Files

inline bool Exists(const wchar_t* path) { return _waccess(path, 0) == 0; }
inline QDWString Joined(const wchar_t* first, const wchar_t* second) {
  return QDWString(first) += second;
}
inline QDWString CfgFilePath(const wchar_t* name) { return QDMeridaneSetup::Get().CfgFile(name); }
inline QDWString DataFilePath(const wchar_t* name) {
  return Joined(QDMeridaneSetup::Get().DataPath(), name);
}
// With its last backslash; empty stays empty.
QDWString AsFolder(const QDWString& path);
// The name without its folder and its last extension.
QDWString TitleOf(const QDWString& path);
// The names of the folder's files that match; no folders.
std::vector<QDWString> FilesOf(const wchar_t* folder, const wchar_t* pattern);
// Whether a file can have this name at all. One that cannot is no failure: it would fail for ever.
bool IsPossiblePath(const wchar_t* path);

// What a title such as "Meter 03-2009" ends in.
struct FileMonth {
  static constexpr int kLength = 7;
  explicit FileMonth(const QDWString& title);
  bool IsKnown() const { return year > 0 && month > 0; }
  auto operator<=>(const FileMonth&) const = default;
  int year = 0;
  int month = 0;
};

struct Move {
  QDWString from, to;
};

// Each is on the disk when it returns. Missing folders are made.
void WriteFile(const wchar_t* path, std::string_view bytes);
// The folder is there, and has no file of that name. This one waits for _commit alone.
void CopyFileTo(const wchar_t* from, const wchar_t* to);
void RemoveFile(const wchar_t* path);  // which need not be there
void RenameFile(const wchar_t* from, const wchar_t* to);
// As far as the user may decide that.
void AllowOwnerToWrite(const wchar_t* path);
void RenameFiles(std::span<const Move> moves);

// For a file that cannot be read, and whose name is needed.
void PutAsideIfThere(const wchar_t* path);

// Documents

// False when it is missing, or cannot be read; the latter goes to the log.
bool LoadDocument(XmlDocument& document, const wchar_t* path);
// For a document that will be saved in any case: one that cannot be read is put aside.
void LoadOrCreate(XmlDocument& document, const wchar_t* path, const wchar_t* root);
// False, and a line in the log, when no file can have that name.
bool SaveDocument(XmlDocument& document, const wchar_t* path);

// Those of the users in Security.xcfg, which old releases kept as they were typed.
void ProtectPasswords(XmlDocument& security);

inline double VersionOfDocument(const XmlDocument& document) {
  return ReadDouble(document.Value(L"version"));
}
// The number at the path, or the fallback when there is no such node.
double NumberAt(const XmlNode& node, const wchar_t* path, double fallback = 0);
// Lengths have two decimals, colours six hexadecimal digits.
void SetLength(XmlNode& node, const wchar_t* tag, double length);
void SetColor(XmlNode& node, uint32_t color);
// Writes nothing of an empty text.
inline void SetUnlessEmpty(XmlNode& node, const wchar_t* tag, const QDWString& text) {
  if (!text.IsEmpty()) node.SetValue(tag, text);
}

// A text that a new element takes over from an old one.
struct CopiedText {
  const wchar_t* tag;
  const wchar_t* old_path;
  const wchar_t* fallback = L"";
};
void CopyTexts(XmlNode& to, const XmlNode& from, std::initializer_list<CopiedText> texts);

}  // namespace migration
