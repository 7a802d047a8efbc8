#include "support/file_names.h"

#include <cerrno>

#include "platform/system/storage/files.h"
#include "platform/system/storage/many_files.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

namespace {

constexpr const wchar_t* kReport = L".XRPT";
constexpr const wchar_t* kScreen = L".XSCN";
constexpr const wchar_t* kStyle = L".XSTY";

// Looks for a file whose id (or name) is `known`, and gives the other part.
bool FindOtherPart(const QDWString& known, bool by_id, const wchar_t* extension, QDWString& other) {
  if (!SafeName(known)) return false;
  const QDWString pattern =
      QDFormat(by_id ? L"%s%s.*%s" : L"%s*.%s%s", QDMeridaneSetup::Get().CfgPath().Text(),
               known.Text(), extension);
  for (const FoundFile& file : FindFiles(pattern)) {
    const int length = static_cast<int>(file.name.size() - std::wcslen(extension));
    QDWString id, name;
    SplitFileName(QDWString(file.name.c_str(), length), id, name);
    // The pattern also finds names that merely end like the wanted one.
    if (CompareNoCase(by_id ? id : name, known) != 0) continue;
    other = by_id ? name : id;
    return true;
  }
  return false;
}

// What follows the month in the name of a file: an event of a device's name has its log beside the
// device's history.
bool IsOfAnEvent(const QDWString& month_and_kind) {
  const QDWString kind = month_and_kind.Mid(month_and_kind.Find(L'.') + 1, 3);
  return CompareNoCase(kind, L"suc") == 0 || CompareNoCase(kind, L"dat") == 0;
}

}  // namespace

void SplitFileName(const QDWString& text, QDWString& first, QDWString& second) {
  const int point = text.Find(L'.');
  QDWString before = text.Left(std::max(point, 0));  // the text may be one of the outputs
  second = text.Mid(point + 1);
  first = std::move(before);
}

void JoinFileName(const QDWString& first, const QDWString& second, QDWString& out) {
  out = QDFormat(L"%s.%s", first.Text(), second.Text());
}

bool ReportId2Name(const QDWString& id, QDWString& name) {
  return FindOtherPart(id, true, kReport, name);
}
bool ReportName2Id(const QDWString& name, QDWString& id) {
  return FindOtherPart(name, false, kReport, id);
}
bool ScreenId2Name(const QDWString& id, QDWString& name) {
  return FindOtherPart(id, true, kScreen, name);
}
bool ScreenName2Id(const QDWString& name, QDWString& id) {
  return FindOtherPart(name, false, kScreen, id);
}
bool StyleId2Name(const QDWString& id, QDWString& name) {
  return FindOtherPart(id, true, kStyle, name);
}
bool StyleName2Id(const QDWString& name, QDWString& id) {
  return FindOtherPart(name, false, kStyle, id);
}

void ParseDateTime(const QDString& text, QDDateTime& time, bool endOfPeriod) {
  const auto field = [&text](int at, int length, int missing) {
    return at < text.GetLength() ? ReadInt(text.Mid(at, length).Text()) : missing;
  };
  const int last = endOfPeriod ? 59 : 0;
  time.SetDateTime(field(4, 4, 0), field(2, 2, 0), field(0, 2, 0),
                   field(8, 2, endOfPeriod ? 23 : 0), field(10, 2, last), field(12, 2, last),
                   field(14, 3, 0), 0);
}

void ForEachMonthBack(const QDWString& root, const std::function<void(int, int)>& visit) {
  constexpr int kFirstYear = 2000;
  const QDDateTime now = QDDateTime::UTC();
  for (int year = now.Year(); year >= kFirstYear; --year) {
    if (_waccess(QDFormat(L"%s%04d", root.Text(), year), 0) != 0) continue;
    for (int month = year == now.Year() ? now.Month() : 12; month >= 1; --month) visit(year, month);
  }
}

namespace {

// Calls `visit(folder, name, rest)` with each history file of a device; the rest of its name
// follows that of the device.
template <typename Visit>
void ForEachDeviceFile(const XmlNode& device, Visit visit) {
  QDWString root = device.Value(L"STDPath");
  if (root.IsEmpty()) root = QDMeridaneSetup::Get().DataPath();
  if (root.Right(1) != L"\\") root += L"\\";
  const QDWString name = device.Value(L"Name");
  const bool has_sensor_files = device.Value(L"Driver") == driver_type::kCO;
  ForEachMonthBack(root, [&](int year, int month) {
    const QDWString folder = QDFormat(L"%s%04d\\%02d\\", root.Text(), year, month);
    std::vector<FoundFile> files =
        FindFiles(QDFormat(L"%s%s %02d-%04d.*", folder.Text(), name.Text(), month, year));
    if (has_sensor_files) {  // each with its index
      const QDWString pattern =
          QDFormat(L"%s%s ??? %02d-%04d.*sco", folder.Text(), name.Text(), month, year);
      for (const FoundFile& file : FindFiles(pattern)) files.push_back(file);
    }
    for (const FoundFile& file : files) {
      const wchar_t* month_and_kind = file.name.c_str() + name.GetLength();
      if (!IsOfAnEvent(month_and_kind)) visit(folder, file.name, month_and_kind);
    }
  });
}

}  // namespace

bool HasDeviceFiles(const XmlNode& device) {
  bool has_any = false;
  ForEachDeviceFile(device, [&](const auto&...) { has_any = true; });
  return has_any;
}

bool RenameDeviceFilesDataName(const XmlNode* device, const wchar_t* newName) {
  bool renamed = true;
  const auto rename = [&](const QDWString& folder, const std::wstring& name, const wchar_t* rest) {
    const QDWString from = QDFormat(L"%s%s", folder.Text(), name);
    const QDWString to = QDFormat(L"%s%s%s", folder.Text(), newName, rest);
    renamed &= _wrename(from, to) == 0 || errno == ENOENT;
    CommitFolder(folder);
  };
  CommitTogether disk;
  ForEachDeviceFile(*device, rename);
  return disk.Commit() && renamed;
}
