#include "scada/action_elements.h"

#include <cmath>

#include "driversupport/codes.h"
#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "reports/element_check.h"
#include "scada/screen_kind.h"
#include "support/meridane_setup.h"
#include "tools/dates/date_text.h"

namespace {

void CheckDocument(ElementCheck& check, const QDWString& name, const TemplateKind& kind, int none,
                   int unknown) {
  if (name.IsEmpty()) return check.Warn(none);
  if (FindDocumentFile(name, kind.extension).IsEmpty()) check.Warn(unknown, name);
}

bool IsNumber(const QDWString& text) {
  const wchar_t* end;
  return std::isfinite(ReadDouble(text, &end)) && end != text.Text() && *end == 0;
}

void CheckForced(ElementCheck& check, const QDCardForceValues::Variable& forced) {
  QDDriverVariable variable(forced.name);
  QDDriver* const driver = variable.Lock() ? variable.Driver() : nullptr;
  tagSVariableInfo info;
  if (!driver || !variable.Info(info)) return check.Warn(kWarnForcedVariable, forced.name);
  if (!(info.flags & kFlagForcible)) return check.Warn(kWarnNotForcible, forced.name);
  if (forced.value.IsEmpty()) return check.Warn(kWarnNoForcedValue, forced.name);
  if (!IsNumber(forced.value) || !driver->TakesValue(variable.Id(), ReadDouble(forced.value))) {
    check.Warn(kWarnBadForcedValue, forced.name);
  }
}

}  // namespace

void QDCardShowScada::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.Text(L"scada", screen);
}

void QDCardShowScada::Check(ElementCheck& check) const {
  CheckDocument(check, screen, ScreenKind(), kWarnNoScreen, kWarnUnknownScreen);
}

void QDCardLaunchApp::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.OptionalText(L"appName", program);
  fields.OptionalText(L"appParam", parameters);
}

void QDCardLaunchApp::Check(ElementCheck& check) const {
  if (program.IsEmpty()) check.Warn(kWarnNoProgram);
}

std::vector<QDWString> QDCardForceValues::ForcedBy(const QDWString& screen) {
  XmlDocument file;
  std::vector<QDWString> names;
  const auto collect = [&names](const auto& self, const XmlNode& node) -> void {
    for (const XmlNode* child : node.Childs()) {
      if (node.Tag() == kTag && child->Tag() == L"variable") names.push_back(child->Value(L"id"));
      self(self, *child);
    }
  };
  if (file.Load(FindDocumentFile(screen, ScreenKind().extension))) collect(collect, *file.Root());
  return names;
}

void QDCardForceValues::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.List(L"variable", variables, [](ElementFields& item, Variable& variable) {
    item.Text(L"id", variable.name);
    item.Text(L"value", variable.value);
  });
}

void QDCardForceValues::Check(ElementCheck& check) const {
  if (variables.empty()) check.Warn(kWarnNothingForced);
  for (const Variable& variable : variables) CheckForced(check, variable);
}

void QDCardShowDevice::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.Text(L"device", device);
}

void QDCardShowDevice::Check(ElementCheck& check) const {
  if (device.IsEmpty()) return check.Warn(kWarnNoDevice);
  if (!LockedDriver(device)) check.Warn(kWarnUnknownDevice, device);
}

void QDCardShowReport::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.Text(L"report", report);
  fields.Text(L"groupBy", group_by);
  fields.OptionalText(L"begin", begin);
  fields.OptionalText(L"end", end);
}

void QDCardShowReport::Check(ElementCheck& check) const {
  CheckDocument(check, report, ReportKind(), kWarnNoReport, kWarnUnknownReport);
  if (begin.IsEmpty() && end.IsEmpty()) return;
  QDDateTime from, to;
  String2DateTime(from, begin);
  String2DateTime(to, end);
  if (!from.Valid() || !to.Valid() || to.Seconds() <= from.Seconds()) check.Warn(kWarnReportDate);
}

std::vector<QDCardShowHistoricEvents::Group> QDCardShowHistoricEvents::Groups() {
  XmlDocument events;
  events.Load(QDMeridaneSetup::Get().CfgFile(L"default.xeve"));
  std::vector<Group> groups;
  for (const XmlNode* node : ChildrenAt(events.Root(), L"eventsGroups")) {
    groups.push_back({node->Value(L"id"), node->Value(L"name")});
  }
  return groups;
}

void QDCardShowHistoricEvents::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.OptionalText(L"group", group);
  fields.Text(L"groupBy", group_by);
  fields.Flag(L"totalized", totalized);
}

void QDCardShowHistoricEvents::Check(ElementCheck& check) const {
  const auto is_meant = [this](const Group& one) { return CompareNoCase(one.id, group) == 0; };
  if (!group.IsEmpty() && std::ranges::none_of(Groups(), is_meant)) {
    check.Warn(kWarnUnknownEventGroup);
  }
}

void HistoryElement::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.Text(L"type", type_);
  fields.Text(L"groupBy", group_by);
  fields.OptionalText(L"period", period);
  fields.List(L"variable", variables,
              [](ElementFields& item, QDWString& name) { item.Text(L"id", name); });
}

void HistoryElement::Check(ElementCheck& check) const {
  if (variables.empty()) check.Warn(kWarnEmptyHistory);
  for (const QDWString& name : variables) check.Variable(name, kWarnHistoryVariable);
}
