#include "web/devices/device_groups.h"

#include <algorithm>

#include "core/main_cfg.h"
#include "driversupport/variable_names.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/sort_support.h"
#include "tools/texts/text_id.h"
#include "web/services.h"

std::vector<const XmlNode*> SortedSubgroups(const XmlNode& group) {
  std::vector<std::pair<QDWString, const XmlNode*>> named;
  if (const XmlNode* subgroups = group.Node(L"Groups")) {
    for (const XmlNode* subgroup : subgroups->Childs()) {
      QDWString name = subgroup->Value(L"Id");
      if (subgroup->Tag() == L"Group" && !name.IsEmpty()) {
        named.emplace_back(std::move(name), subgroup);
      }
    }
  }
  std::stable_sort(named.begin(), named.end(), [](const auto& a, const auto& b) {
    return QDSortSupport::LessNoSensitive(a.first, b.first);
  });
  std::vector<const XmlNode*> sorted;
  for (const auto& subgroup : named) sorted.push_back(subgroup.second);
  return sorted;
}

std::vector<QDWString> MemberIds(const XmlNode& group) {
  std::vector<QDWString> ids;
  if (const XmlNode* devices = group.Node(L"Devices")) {
    for (const XmlNode* device : devices->Childs()) ids.push_back(device->Value(L"Id"));
  }
  return ids;
}

void SortNames(std::vector<QDWString>& names) {
  std::stable_sort(names.begin(), names.end(), &QDSortSupport::LessNoSensitive);
}

namespace {

void AppendNames(std::string& out, std::vector<QDWString>& names) {
  SortNames(names);
  for (const QDWString& name : names) AppendElement(out, "id", name);
}

// A group's content, with all below it.
void AppendGroup(std::string& out, const XmlNode& group, const QDDeviceNodes& nodes) {
  if (const XmlNode* id = group.Node(L"Id")) AppendElement(out, "name", id->Value());
  for (const XmlNode* subgroup : SortedSubgroups(group)) {
    out += "<group>";
    AppendGroup(out, *subgroup, nodes);
    out += "</group>";
  }
  std::vector<QDWString> names;
  for (const QDWString& id : MemberIds(group)) {
    const XmlNode* node = nodes.Find(id);
    if (node && QDMeridaneSetup::Get().IsDriverEnabled(node->Value(L"Driver"))) {
      names.push_back(node->Value(L"Name"));
    }
  }
  AppendNames(out, names);
}

void AppendCalculatedVariables(std::string& out) {
  XmlDocument groups;
  if (!groups.Load(QDMeridaneSetup::Get().CfgFile(L"default.xcal"))) return;
  std::vector<QDWString> names;
  for (const XmlNode* group : groups.Root()->Childs()) {
    names.push_back(JoinDriverName(driver_type::kVirtualCalculated, group->Value(L"name")));
  }
  if (names.empty()) return;
  out += "<group><name><text>";
  AppendTextId(out, 34089_text);
  out += "</text></name>";
  AppendNames(out, names);
  out += "</group>";
}

}  // namespace

bool ServeDevices(WebCall& call) {
  const std::shared_ptr<const XmlDocument> configuration = QDMainCfg::Get().Snapshot();
  std::string out = "<devices>";
  if (const XmlNode* groups = configuration->Node(L"DeviceGroups")) {
    AppendGroup(out, *groups, QDDeviceNodes(configuration));
  }
  AppendCalculatedVariables(out);
  out += "</devices>";
  return AnswerElement(call, out);
}
