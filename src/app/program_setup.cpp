#include "app/program_setup.h"

#include "platform/system/storage/files.h"
#include "platform/system/text/locale.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/old_configuration.h"
#include "tools/texts/languages.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr DWORD kPlainProduct = 1;
constexpr DWORD kCarParkProduct = 0x11;

bool ReadSetupFile(XmlDocument& file) {
  if (file.Load(L"program.xcfg") || file.Load(L"..\\program.xcfg")) return true;
  if (!QDCfgFile2XmlDocument(L"program.cfg", L"program.xcfg", file) &&
      !QDCfgFile2XmlDocument(L"..\\program.cfg", L"..\\program.xcfg", file)) {
    return false;
  }
  file.Save();
  return true;
}

void MakeFolders(QDMeridaneSetup& setup) {
  const std::wstring base = CommonDataFolder() + L"\\Halvorn\\Meridane\\";
  const auto make = [&](const wchar_t* name) {
    std::wstring folder = base + name;
    SHPathPrepareForWriteW(folder.c_str());
    return folder;
  };
  setup.SetCfgPath(make(L"Cfg\\").c_str());
  setup.SetDataPath(make(L"Data\\").c_str());
  setup.SetImagesPath(make(L"Cfg\\Images\\").c_str());
}

bool OpenTexts(const std::wstring& code) {
  if (!SetQDLoadStringTableFile((L"../lng/Merdan." + code + L".stc").c_str())) return false;
  QDMeridaneSetup::Get().SetCurrentLanguage(code.c_str());
  ui::SetLanguage(code.c_str());
  return true;
}

// A type of driver whose name is a number is called by that text.
void NameDrivers() {
  XmlDocument file;
  if (!ReadSetupFile(file)) return;
  XmlNode* const drivers = file.Node(L"Drivers");
  for (XmlNode* driver : ChildrenAt(drivers, L"")) {
    const QDWString name = driver->Value(L"Name");
    if (name.IsEmpty() || name.View().find_first_not_of(L"0123456789") != name.View().npos)
      continue;
    driver->SetValue(L"Name", QDLoadString(ReadInt(name)));
  }
  QDMeridaneSetup::Get().ReadDriversSetup(drivers);
}

std::wstring WantedLanguage() {
  const RegistryKey key = UserSettings();
  const std::wstring chosen = key.ReadString(L"Language", 31).value_or(L"");
  return chosen.empty() ? Utf8ToWide(Win32LanguageIdToLanguageCode(GetSystemDefaultLangID()))
                        : chosen;
}

}  // namespace

bool InitProgramSetup() {
  QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  setup.SetVersion(kPlainProduct);
  XmlDocument file;
  if (!ReadSetupFile(file)) return false;
  const XmlNode* base = file.Node(L"Base");
  if (!base) return false;
  setup.SetSplashBmpName(base->Value(L"SplashBmp", L"Merdan.bmp"));
  setup.SetClientIconName(base->Value(L"ClientIco", L"ClientIco.bmp"));
  if (base->Value(L"ProgramCode") == L"Oxbel Scada") setup.SetVersion(kCarParkProduct);
  setup.ReadDriversSetup(file.Node(L"Drivers"));
  MakeFolders(setup);
  return true;
}

bool InitLanguage() {
  if (OpenTexts(WantedLanguage()) || OpenTexts(L"en") || OpenTexts(L"es")) {
    NameDrivers();
    return true;
  }
  AfxMessageBox(L"No language file (stc) found.\nPlease reinstall program.");
  return false;
}
