#include "reports/template_files.h"

#include "platform/system/files.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "support/sort_support.h"
#include "tools/format.h"

QDWString DocumentPath(const QDWString& id, const QDWString& name, const wchar_t* extension) {
  return QDMeridaneSetup::Get().CfgFile(QDFormat(L"%s.%s%s", id.Text(), name.Text(), extension));
}

QDWString FindDocumentFile(const QDWString& name, const wchar_t* extension) {
  if (!SafeName(name)) return {};
  for (const QDWString& title : DocumentTitles(extension)) {
    QDWString id, its_name;
    SplitFileName(title, id, its_name);
    if (CompareNoCase(its_name, name) == 0) return DocumentPath(id, its_name, extension);
  }
  return {};
}

std::vector<QDWString> DocumentTitles(const wchar_t* extension) {
  std::vector<QDWString> titles;
  for (const FoundFile& file : FindFiles(DocumentPath(L"*", L"*", extension))) {
    const int length = static_cast<int>(file.name.size() - std::wcslen(extension));
    if (!file.is_folder) titles.emplace_back(file.name.c_str(), length);
  }
  return titles;
}

std::vector<QDWString> DocumentNames(const wchar_t* extension) {
  std::vector<QDWString> names = DocumentTitles(extension);
  QDWString id;
  for (QDWString& name : names) SplitFileName(name, id, name);
  std::erase(names, QDWString());
  std::ranges::stable_sort(names, &QDSortSupport::LessNoSensitive);
  return names;
}
