#include <set>

#include "core/main_cfg.h"
#include "documentsupport/document.h"
#include "driversupport/driver.h"
#include "events/event_server.h"
#include "platform/system/storage/files.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "system/comm_system.h"
#include "tools/guid.h"
#include "tools/pictures.h"
#include "tools/texts/language_list.h"
#include "tools/texts/languages.h"
#include "tools/texts/string_table.h"
#include "web/pictures.h"
#include "web/services.h"

namespace {

void AppendLanguages(std::string& out) {
  for (const LanguageEntry& language : InstalledLanguages()) {
    out += "<language>";
    AppendElement(out, "id", language.code);
    AppendElement(out, "name", Win32LanguageIdToLanguageName(language.id));
    AppendElement(out, "enName", language.name);
    out += "</language>";
  }
}

void AppendDriverTypes(std::string& out) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const int end_of_devices = QDMeridaneSetup::DriverIndex(driver_type::kQuarnel);
  for (int type = 0; type < end_of_devices; ++type) {
    if (!setup.IsDriverEnabled(type)) continue;
    out += "<device>";
    AppendElement(out, "type", setup.DriverType(type));
    AppendElement(out, "name", setup.DriverName(type));
    QDString image;
    if (EncodedBmpImage(image, setup.DriverImage(type, false))) {
      AppendElement(out, "image", image.View());
    }
    out += "</device>";
  }
}

void AppendPictureFile(std::string& out, const char* tag, const wchar_t* path) {
  out.append("<").append(tag).append(">");
  const std::string& image = PictureFile(path);
  if (!image.empty()) out.append("<image>").append(image).append("</image>");
  out.append("</").append(tag).append(">");
}

}  // namespace

bool ServeSystemStatus(WebCall& call) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  std::string out = "<systemStatus>";
  AppendFormat(out, "<deviceStatus>%d</deviceStatus>", QDCommSystem::Get().Drivers().Status());
  AppendElement(out, "deviceId", guidtoc(setup.DeviceId()).View());
  AppendElement(out, "scadaId", guidtoc(setup.ScadaId()).View());
  AppendElement(out, "reportId", guidtoc(setup.ReportId()).View());
  const int active = QDEventServer::instance ? QDEventServer::instance->ActiveEventsCount() : 0;
  AppendFormat(out, "<activeEvents>%d</activeEvents></systemStatus>", active);
  return AnswerElement(call, out);
}

bool ServeSystemInformation(WebCall& call) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const std::shared_ptr<const XmlDocument> configuration = QDMainCfg::Get().Snapshot();

  std::string out = "<systemInformation>";
  AppendElement(out, "name", setup.ProgramName());
  AppendElement(out, "version", kProgramVersion);
  AppendPictureFile(out, "splash", setup.SplashBmpName());
  AppendPictureFile(out, "appImage", setup.ClientIconName());
  const bool has_menu = configuration->Value(L"Preferences/Client/ActiveMenu") != L"F";
  AppendFormat(out, "<type>%d</type>", has_menu ? 14 : 14 + 16);
  if (const XmlNode* screen = configuration->Node(L"Preferences/StartScreen")) {
    AppendElement(out, "mainScada", screen->Value());
  }
  AppendElement(out, "olsonTimeZone", setup.OlsonTimeZone());
  out += "<devices>";
  AppendDriverTypes(out);
  out += "</devices><languages>";
  AppendElement(out, "currentLanguage", setup.CurrentLanguage());
  AppendLanguages(out);
  out += "</languages></systemInformation>";
  return AnswerElement(call, out);
}

bool ServeLanguageStrings(WebCall& call) {
  const std::wstring language = call.XmlText("lng").Text();
  if (language.empty()) return AnswerEmpty(call, 400);
  std::set<uint32_t> wanted;  // empty: all
  for (const std::string_view id : call.Values("id")) {
    // As our own answers write them: IDS_00436.
    if (id.size() > 4)
      wanted.insert(static_cast<uint32_t>(ReadInt(std::string(id.substr(4)).c_str())));
  }

  QDStringTableFile table;
  const bool is_name = language.find_first_of(L"/\\.") == std::wstring::npos;
  std::wstring path = LanguageTablePath(language);
  FileInfo info;
  if (!is_name || !GetFileInfo(path.c_str(), info)) {
    path = LanguageTablePath(L"en");
    if (!GetFileInfo(path.c_str(), info)) return AnswerEmpty(call, 404);
  }
  const QDDateTime written = LastWrite(info);
  if (call.request.HasIfModifiedSince() && call.request.IfModifiedSince() == written) {
    return AnswerEmpty(call, 304);
  }
  if (!table.SetFile(path.c_str()) || table.Size() == 0) return AnswerEmpty(call, 404);

  call.response.Setup(200, BodyForm(call.request) | QDHttpResponse::kLastModified, &written);
  std::string out(kXmlDeclaration);
  out += "<languageStrings>";
  AppendElement(out, "languageCode", language.c_str());
  out += "<strings>";
  for (int i = 0; i < table.Size(); ++i) {
    const QDStringTableFile::Entry& entry = table[i];
    if (!wanted.empty() && !wanted.contains(entry.id)) continue;
    AppendFormat(out, "<string><id>IDS_%05d</id>", entry.id);
    AppendElement(out, "text", entry.text);
    out += "</string>";
  }
  out += "</strings></languageStrings>";
  call.response.Send(out);
  return call.response.End();
}
