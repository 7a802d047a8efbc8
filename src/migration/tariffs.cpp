#include "migration/tariffs.h"

#include "migration/steps.h"
#include "support/discriminator_index.h"
#include "tools/guid.h"
#include "tools/old_configuration.h"

using namespace migration;

namespace {

constexpr wchar_t kOldFolder[] = L"..\\CFG\\TARIFS\\";

XmlNode& AddType(XmlNode& types, const wchar_t* tag, const XmlNode& old) {
  XmlNode& type = *types.NewChild(tag);
  type.SetValue(L"id", NewGuidText());
  CopyTexts(type, old, {{L"name", L"Name"}, {L"color", L"Color"}});
  return type;
}

void AddSlots(XmlNode& day, const XmlNode& old_day, const XmlNode& hours) {
  for (const XmlNode* old : ChildrenAt(&old_day, L"", L"Slot")) {
    const XmlNode* hour = ChildWith(&hours, L"hour", L"name", old->Value(L"Name"));
    if (!hour) continue;
    XmlNode& slot = *day.NewChild(L"slot");
    slot.SetValue(L"id", hour->Value(L"id"));
    CopyTexts(slot, *old, {{L"from", L"From"}, {L"to", L"To"}});
  }
}

// The list names the type of each day, with commas between. An empty entry is a day too.
void AddDays(XmlNode& month, std::wstring_view list, const XmlNode& days) {
  for (int number = 1; !list.empty(); ++number) {
    const std::wstring_view name = list.substr(0, list.find(L','));
    list.remove_prefix(std::min(name.size() + 1, list.size()));
    if (const XmlNode* day = ChildWith(&days, L"day", L"name", QDWString(name))) {
      month.NewChild(QDFormat(L"day%d", number))->SetValue(day->Value(L"id"));
    }
  }
}

void AddYear(XmlNode& calendar, const XmlNode& old, const XmlNode& days) {
  XmlNode& year = *calendar.NewChild(L"year");
  year.SetValue(L"year", old.Value(L"Year"));
  for (const XmlNode* month : old.Childs()) {
    QDWString tag = month->Tag();
    const QDWString list = month->Value();
    if (!tag.StartsWith(L"Month") || list.IsEmpty()) continue;
    tag.MakeLower();
    AddDays(*year.NewChild(tag), list.View(), days);
  }
}

void Convert(const XmlNode& old, const QDWString& name, XmlNode& root) {
  root.SetValue(L"id", NewGuidText());
  root.SetValue(L"name", name);
  root.SetValue(L"description", old.Value(L"Info/Description"));
  XmlNode& hours = *root.NewChild(L"hourTypes");
  for (const XmlNode* hour : ChildrenAt(&old, L"HourTypes")) AddType(hours, L"hour", *hour);
  XmlNode& days = *root.NewChild(L"dayTypes");
  for (const XmlNode* day : ChildrenAt(&old, L"DayTypes")) {
    AddSlots(AddType(days, L"day", *day), *day, hours);
  }
  XmlNode& calendar = *root.NewChild(L"calendar");
  for (const XmlNode* year : ChildrenAt(&old, L"Calendar")) AddYear(calendar, *year, days);
}

}  // namespace

void TariffQDCfgFile2DiscriminatorXml() {
  for (const QDWString& old_name : FilesOf(kOldFolder, L"*.TRF")) {
    const QDWString old_path = Joined(kOldFolder, old_name), title = TitleOf(old_name);
    XmlDocument old, tariff;
    if (!QDCfgFile2XmlDocument(old_path, L"", old)) {
      LogUnreadable(old_path);
      continue;
    }
    tariff.Create(L"main");
    Convert(*old.Root(), title, *tariff.Root());
    const QDWString name = Joined(title, L".XDCT"), index = CfgFilePath(Joined(name, L"I"));
    if (!SaveDocument(tariff, CfgFilePath(name))) continue;
    if (CreateDiscriminatorIndex(name)) FailIfMissing(index);
  }
}
