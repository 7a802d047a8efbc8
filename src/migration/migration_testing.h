#pragma once

#include <map>

#include "events/event_file.h"
#include "migration/migration.h"
#include "migration/old_installations_testing.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_testing.h"

namespace old_installations {

// A machine whose folders of today lie apart from the old ones, as the program's do.
struct Plant {
  Plant() {
    setup.SetCfgPath(L"C:\\New\\Cfg\\");
    setup.SetDataPath(L"C:\\New\\Data\\");
    setup.SetImagesPath(L"C:\\New\\Cfg\\Images\\");
    SHPathPrepareForWriteW(setup.ImagesPath());
    SHPathPrepareForWriteW(setup.DataPath());
  }

  // What a start does; true when it can go on.
  bool Start() {
    configuration.Load(Cfg(L"default.xcfg").c_str());
    return !TakeOverOlderInstallation(configuration, display);
  }
  bool Logs(const std::string& text) const {
    return root.Read(L"C:\\log.txt").find(text) != std::string::npos;
  }

  TemporaryRoot root;
  QDMeridaneSetup setup;
  XmlDocument configuration;
  DisplayMetrics display;
};

// Puts "#1", "#2"... in place of GUIDs, the same for the same in all texts that it is given.
class IdNumbers {
 public:
  std::string operator()(std::string text) {
    constexpr size_t kLength = 36, kFirstDash = 8;
    for (size_t dash = kFirstDash; (dash = text.find('-', dash)) != text.npos; ++dash) {
      const std::string id = text.substr(dash - kFirstDash, kLength);
      if (id.size() < kLength || id[13] != '-' || id[23] != '-') continue;
      const size_t number = numbers_.try_emplace(id, numbers_.size() + 1).first->second;
      text.replace(dash - kFirstDash, kLength, "#" + std::to_string(number));
    }
    return text;
  }

 private:
  std::map<std::string, size_t> numbers_;
};

// The texts at a path of the first file that fits the pattern.
inline std::string TextsOfFile(const std::wstring& pattern, const wchar_t* path = L"") {
  const std::vector<FoundFile> files = FindFiles(Cfg(pattern).c_str());
  XmlDocument document;
  if (files.empty() || !document.Load(Cfg(files[0].name).c_str())) return "no file";
  return document.Node(path) ? Texts(*document.Node(path)) : "no node";
}

// The files of a folder, with "|" behind each.
inline std::string Listing(const std::wstring& folder) {
  std::string names;
  for (const FoundFile& file : FindFiles((folder + L"*.*").c_str())) {
    if (!file.is_folder) names += WideToUtf8(file.name) + "|";
  }
  return names;
}

// "<id> <day> <hh:mm> <status> <annotation>|" of each record of an event's log.
inline std::string RecordsOf(const std::wstring& path) {
  QDEventFile file;
  if (!file.Open(path.c_str(), true)) return "no log";
  std::string records;
  for (int i = 0; file.GoRecord(i); ++i) {
    GUID id;
    QDDateTime time;
    QDString annotation;
    file.EventId(id);
    file.DateValue(time);
    file.EventAnnotation(annotation);
    records += Format("%s %d %02d:%02d %d %s|", guidtoc(id).Text(), time.Day(), time.Hour(),
                      time.Minute(), file.EventValue(), annotation.Text());
  }
  return records;
}

}  // namespace old_installations
