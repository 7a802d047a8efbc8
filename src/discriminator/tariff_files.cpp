#include "discriminator/tariff_files.h"

#include <algorithm>
#include <cerrno>

#include "platform/system/storage/files.h"
#include "support/discriminator_index.h"
#include "support/meridane_setup.h"
#include "tools/paths.h"

namespace {

constexpr std::wstring_view kExtension = L".XDCT";

QDWString FileName(const QDWString& name) { return QDWString(name).Append(kExtension); }
QDWString IndexPath(const QDWString& path) { return QDWString(path) += L"I"; }

}  // namespace

QDWString TariffPath(const QDWString& name) {
  return QDMeridaneSetup::Get().CfgFile(FileName(name));
}

QDWString TariffName(const QDWString& path) {
  QDWString name, folder;
  ExtractNameFromPath(path, name, folder);
  if (!name.View().ends_with(kExtension)) return name;
  return name.Left(name.GetLength() - static_cast<int>(kExtension.size()));
}

std::vector<QDWString> TariffPaths() {
  std::vector<QDWString> paths;
  for (const FoundFile& file : FindFiles(TariffPath(L"*"))) {
    if (!file.is_folder) paths.push_back(QDMeridaneSetup::Get().CfgFile(file.name.c_str()));
  }
  return paths;
}

bool TariffExists(const QDWString& name) {
  return std::ranges::any_of(TariffPaths(), [&name](const QDWString& path) {
    return CompareNoCase(TariffName(path), name) == 0;
  });
}

bool StoreTariff(XmlDocument& tariff, const QDWString& name) {
  const QDWString path = TariffPath(name);
  tariff.Root()->SetValue(L"name", name);
  // Readers make an index that is missing, but trust one that is old: there is none of the former
  // tariff beside the new one at any time, and none that was made while it was stored.
  _wremove(IndexPath(path));
  if (!tariff.SaveAs(path)) return false;
  for (const QDWString& stored : TariffPaths()) {
    if (stored != path && CompareNoCase(stored, path) == 0) _wrename(stored, path);
  }
  _wremove(IndexPath(path));
  CreateDiscriminatorIndex(FileName(name));
  return true;
}

bool RemoveTariff(const QDWString& path) {
  if (_wremove(path) != 0 && errno != ENOENT) return false;
  _wremove(IndexPath(path));
  return true;
}
