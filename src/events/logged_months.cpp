#include "events/logged_months.h"

#include "platform/system/storage/files.h"
#include "platform/system/storage/native_path.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

LoggedMonths::LoggedMonths(const QDDateTime& start, const QDDateTime& end) {
  if (!start.Valid() || !end.Valid()) return;
  const std::wstring root(QDMeridaneSetup::Get().DataPath().View());
  for (int year = start.Year(); year <= end.Year(); ++year) {
    const std::wstring folder = Format(L"%s%04d\\", root, year);
    if (_waccess(folder.c_str(), 0) != 0) continue;
    const int last = year == end.Year() ? end.Month() : 12;
    for (int month = year == start.Year() ? start.Month() : 1; month <= last; ++month) {
      const std::wstring ending = Format(L" %02d-%04d.suc", month, year);
      for (const FoundFile& file :
           FindFiles(Format(L"%s%02d\\*%s", folder, month, ending).c_str())) {
        const std::wstring_view name(file.name);
        months_[FoldedName(name.substr(0, name.size() - ending.size()))].emplace_back(
            year, month, 1, 0, 0, 0, 0, 0);
      }
    }
  }
}

const std::vector<QDDateTime>& LoggedMonths::Of(const QDWString& event) const {
  static const std::vector<QDDateTime> none;
  const auto found = months_.find(FoldedName(event.View()));
  return found == months_.end() ? none : found->second;
}
