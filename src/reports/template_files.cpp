#include "reports/template_files.h"

#include "platform/system/storage/files.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "support/sort_support.h"
#include "tools/format.h"
#include "tools/paths.h"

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
  return FileTitles(DocumentPath(L"*", L"*", extension));
}

std::vector<QDWString> DocumentNames(const wchar_t* extension) {
  std::vector<QDWString> names = DocumentTitles(extension);
  QDWString id;
  for (QDWString& name : names) SplitFileName(name, id, name);
  std::erase(names, QDWString());
  std::ranges::stable_sort(names, &QDSortSupport::LessNoSensitive);
  return names;
}
