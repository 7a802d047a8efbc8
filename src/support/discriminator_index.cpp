#include "support/discriminator_index.h"

#include "support/meridane_setup.h"

bool CreateDiscriminatorIndex(const QDWString& file_name) {
  XmlDocument discriminator;
  const QDWString path = QDMeridaneSetup::Get().CfgFile(file_name);
  if (!discriminator.Load(path)) return false;
  const XmlNode* hour_types = discriminator.Node(L"hourTypes");
  if (!hour_types) return false;
  XmlDocument index(*hour_types);
  for (XmlNode* hour : index.Root()->Childs()) {
    hour->EraseTag(L"id");
    hour->EraseTag(L"color");
  }
  index.SaveAs(QDWString(path) += L"I");
  return true;
}

bool LoadDiscriminatorIndex(const QDWString& file_name, XmlDocument& index) {
  const QDWString path = QDMeridaneSetup::Get().CfgFile(file_name) += L"I";
  return index.Load(path) || (CreateDiscriminatorIndex(file_name) && index.Load(path));
}

bool GetDiscriminatorHourTypes(const QDWString& name, std::vector<QDWString>& hour_types) {
  hour_types.clear();
  XmlDocument index;
  if (!LoadDiscriminatorIndex(QDWString(name) += L".XDCT", index)) return false;
  for (const XmlNode* hour : index.Root()->Childs()) hour_types.push_back(hour->Value(L"name"));
  return !hour_types.empty();
}
