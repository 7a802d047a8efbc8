#include "support/discriminator_index.h"

#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

bool CreateDiscriminatorIndex(const QDWString& file_name) {
  XmlDocument discriminator;
  const QDWString path = QDMeridaneSetup::Get().CfgFile(file_name);
  if (!SafeName(file_name) || !discriminator.Load(path)) return false;
  const XmlNode* hour_types = discriminator.Node(L"hourTypes");
  if (!hour_types) return false;
  XmlDocument index(*hour_types);
  for (XmlNode* hour : index.Root()->Childs()) {
    hour->EraseTag(L"id");
    hour->EraseTag(L"color");
  }
  const QDWString index_path = QDWString(path) += L"I";
  if (!index.SaveAs(index_path)) _wremove(index_path);  // an old one would be trusted for ever
  return true;
}

bool LoadDiscriminatorIndex(const QDWString& file_name, XmlDocument& index) {
  if (!SafeName(file_name)) return false;
  const QDWString path = QDMeridaneSetup::Get().CfgFile(file_name) += L"I";
  return index.Load(path) || (CreateDiscriminatorIndex(file_name) && index.Load(path));
}

bool GetDiscriminatorHourTypes(const QDWString& name, std::vector<QDWString>& hour_types) {
  hour_types.clear();
  XmlDocument index;
  const QDWString file_name = QDWString(name) += L".XDCT";
  if (!LoadDiscriminatorIndex(file_name, index)) return false;
  for (const XmlNode* hour : index.Root()->Childs()) hour_types.push_back(hour->Value(L"name"));
  return !hour_types.empty();
}

std::vector<QDWString> TariffPrefixes(const QDWString& discriminator) {
  if (!SafeName(discriminator)) return {};
  QDWString file_name = discriminator;
  file_name.MakeUpper();
  if (!file_name.EndsWith(L".XDCT")) file_name += L".XDCT";
  const QDWString path = QDMeridaneSetup::Get().CfgFile(file_name);
  XmlDocument document;
  const XmlNode* hours = document.Load(QDWString(path) += L"I") ? document.Root()
                         : document.Load(path)                  ? document.Node(L"hourTypes")
                                                                : nullptr;
  if (!hours) return {};
  std::vector<QDWString> prefixes;
  for (const XmlNode* hour : hours->Childs()) {
    const QDWString name = hour->Value(L"name");
    if (hour->Tag() != L"hour" || name.IsEmpty()) continue;
    prefixes.push_back(QDFormat(L"%s@%s:", file_name.Text(), name.Text()));
  }
  return prefixes;
}
