#include <span>
#include <unordered_map>

#include "core/main_cfg.h"
#include "driversupport/device.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/discriminator_index.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tools/paths.h"
#include "tools/texts/text_id.h"
#include "web/devices/device_groups.h"
#include "web/devices/kind_words.h"
#include "web/devices/type_pictures.h"
#include "web/services.h"

using namespace driver_type;

namespace {

constexpr uint32_t kDiscriminated = kFlagDiscriminable | kFlagReport | kFlagStandard;
constexpr uint32_t kLogged = 0x1FFC0;

struct FlagElement {
  uint32_t flag;
  const char* tag;
};

constexpr FlagElement kUses[] = {{kFlagEvent, "event"},
                                 {kFlagForcible, "forced"},
                                 {kFlagScreen, "scada"},
                                 {kFlagReport, "report"}};

constexpr FlagElement kLoggers[] = {
    {kFlagStandard, "GSTD"},         {kFlagHarmonics, "GARM"},
    {kFlagWaveform, "GFO"},          {kFlagExtendedWaveform, "GXFO"},
    {kFlagHalfCycleEvents, "GHEVQ"}, {kFlagExtendedEvents, "THXEVQ"},
    {kFlagDurationEvents, "GDEVQ"},  {kFlagVoltageEvents, "GVEVQ"},
    {kFlagDeviceEvents, "TEVE"},     {kFlagClosures, "TKVT"}};

// Variables that stand for all that a device of the type has logged of a kind. They are offered
// when that kind is wanted, or always for 0.
struct DirectVariable {
  const char* tag;
  const wchar_t* code;
  uint32_t wanted;
};
constexpr DirectVariable kEvents[] = {{"TEVE", L"TEVE", kFlagDeviceEvents}};
constexpr DirectVariable kSensorEvents[] = {{"TEVE", L"TEVE", 0}};
constexpr DirectVariable kClosures[] = {{"TKVT", L"TKVT", 0}};
constexpr DirectVariable kQualityEvents[] = {{"THXEVQ", L"HXEVQ", kFlagExtendedEvents},
                                             {"TEVE", L"TEVE", kFlagDeviceEvents}};
constexpr struct {
  const wchar_t* type;
  std::span<const DirectVariable> variables;
} kDirectVariables[] = {
    {kVirtualSystem, kEvents}, {kArvel, kEvents},         {kArvelTCP, kEvents},
    {kJandoral, kEvents},      {kJandoralRS, kEvents},    {kJandoralTCP, kEvents},
    {kJandorin, kEvents},      {kJandorinRS, kEvents},    {kJandorinTCP, kEvents},
    {kCadwel, kSensorEvents},  {kMorvath, kClosures},     {kMorvathRS, kClosures},
    {kMorvathTCP, kClosures},  {kKestrom, kQualityEvents}};

// The kinds of logged data that a client can choose.
constexpr struct {
  const char* type;
  int label;
  bool is_extended = false;
  bool allows_discriminator = false;
} kLoggerTypes[] = {{"GSTD", 33107_text, false, true},
                    {"GARM", 33108_text},
                    {"GFO", 33109_text},
                    {"GXFO", 33109_text, true},
                    {"GDEVQ", 33111_text},
                    {"GVEVQ", 33112_text},
                    {"TEVE", 34194_text},
                    {"TKVT", 34324_text},
                    {"THXEVQ", 32290_text, true}};

bool Holds(const std::vector<QDWString>& list, std::wstring_view text) {
  return std::any_of(list.begin(), list.end(),
                     [text](const QDWString& entry) { return entry.View() == text; });
}

// What the client wants to choose from.
struct Filter {
  uint32_t kinds = 0;
  std::vector<QDWString> visible;  // names; empty: all
  std::vector<QDWString> types;    // empty: all
  std::vector<QDWString> excluded_types;

  bool ListsType(const wchar_t* type) const {
    return (types.empty() || Holds(types, type)) && !Holds(excluded_types, type);
  }
  // For groups, the types that are wanted count more than those that are excluded.
  bool GroupsType(const wchar_t* type) const {
    return types.empty() ? !Holds(excluded_types, type) : Holds(types, type);
  }
  // For virtual drivers, the types that are excluded count more than those that are wanted.
  bool GroupsVirtualType(const wchar_t* type) const {
    return excluded_types.empty() ? types.empty() || Holds(types, type)
                                  : !Holds(excluded_types, type);
  }
};

Filter ReadFilter(const WebCall& call) {
  Filter filter;
  for (const std::string_view word : call.Values("type")) {
    filter.kinds |= word == "ALL" ? UINT32_MAX : KindOfWord(word);
  }
  if (filter.kinds == 0) filter.kinds = UINT32_MAX;
  for (const std::string_view id : call.Values("id")) {
    if (const LockedDriver driver(ParameterXmlText(id)); driver) {
      filter.visible.emplace_back(driver->Name());
    }
  }
  for (const std::string_view type : call.Values("deviceType")) {
    filter.types.push_back(ParameterXmlText(type));
  }
  for (const std::string_view type : call.Values("notDeviceType")) {
    filter.excluded_types.push_back(ParameterXmlText(type));
  }
  return filter;
}

// Writes the answer; holds the drivers it is about.
class Selection {
 public:
  explicit Selection(Filter filter)
      : filter_(std::move(filter)),
        drivers_(QDCommSystem::Get().Drivers()),
        virtual_drivers_(QDCommSystem::Get().VirtualDrivers()) {
    for (const QDDriver* driver : drivers_) drivers_by_id_.try_emplace(driver->Id(), driver);
  }

  std::string Write() {
    if (drivers_.empty() && virtual_drivers_.empty()) return "<devicesSelectionInfo/>";
    for (QDDriver* driver : drivers_) AddDevice(*driver);
    std::string groups;
    const std::shared_ptr<const XmlDocument> configuration = QDMainCfg::Get().Snapshot();
    if (const XmlNode* root = configuration->Node(L"DeviceGroups")) {
      groups = "<root>";
      AppendGroup(groups, *root, true);
      groups += "</root>";
    }

    std::string out = "<devicesSelectionInfo>";
    if (!devices_.empty()) out.append("<devices>").append(devices_).append("</devices>");
    out += groups;
    pictures_.AppendPictures(out);
    if (filter_.kinds & kDiscriminated && has_discriminable_) AppendDiscriminators(out);
    AppendLoggerTypes(out);
    return out += "</devicesSelectionInfo>";
  }

 private:
  // The device with all that it can be used for; nothing when its type is not wanted.
  void AddDevice(QDDriver& driver) {
    const wchar_t* const name = driver.Name();
    const wchar_t* const type = driver.Class();
    if (!filter_.ListsType(type)) return;
    const uint32_t kinds = driver.Flags() & filter_.kinds;
    std::string& out = devices_;
    out += "<device>";
    AppendElement(out, "id", name);
    if (std::wstring_view(name).starts_with(L"R$")) AppendVirtualName(out, name, type);
    AppendElement(out, "type", type);
    AppendElement(out, "enabled", kinds ? "T" : "F");
    const bool is_visible = filter_.visible.empty() || Holds(filter_.visible, name);
    AppendElement(out, "visible", is_visible ? "T" : "F");
    pictures_.AppendReference(out, type);
    if (kinds & kDiscriminated && driver.Flags() & kFlagDiscriminable) {
      has_discriminable_ = true;
      out += "<discriminable>T</discriminable>";
      const auto* device = dynamic_cast<const QDDriverDevice*>(&driver);
      if (device && *device->DefaultDiscriminator()) {
        AppendElement(out, "defaultDiscriminator", device->DefaultDiscriminator());
      }
    }
    AppendFlags(out, kUses, kinds);
    if (kinds & kLogged) {
      out += "<logger>";
      AppendFlags(out, kLoggers, kinds);
      out += "</logger>";
    }
    AppendDirectVariables(out, name, type, kinds);
    out += "</device>";
  }

  static void AppendVirtualName(std::string& out, std::wstring_view name, std::wstring_view type) {
    out += "<text>";
    if (type.starts_with(kVirtualSystem)) {
      AppendTextId(out, 34250_text);
    } else {
      // Without an underscore it is the whole name.
      AppendElement(out, "textStr", WideToUtf8(name.substr(name.find(L'_') + 1)));
    }
    out += "</text>";
  }

  static void AppendFlags(std::string& out, std::span<const FlagElement> elements, uint32_t flags) {
    for (const FlagElement& element : elements) {
      if (flags & element.flag) AppendElement(out, element.tag, "T");
    }
  }

  static void AppendDirectVariables(std::string& out, const wchar_t* name, std::wstring_view type,
                                    uint32_t kinds) {
    std::string variables;
    for (const auto& row : kDirectVariables) {
      if (row.type != type) continue;
      for (const DirectVariable& variable : row.variables) {
        if (variable.wanted && !(kinds & variable.wanted)) continue;
        AppendElement(variables, variable.tag, JoinDriverVariable(name, variable.code));
      }
    }
    if (!variables.empty()) out.append("<directVars>").append(variables).append("</directVars>");
  }

  void AppendGroup(std::string& out, const XmlNode& group, bool is_root) {
    AppendElement(out, "name", group.Value(L"Id"));
    for (const XmlNode* subgroup : SortedSubgroups(group)) {
      out += "<group>";
      AppendGroup(out, *subgroup, false);
      out += "</group>";
    }
    if (is_root) AppendVirtualDrivers(out);
    std::vector<QDWString> names;
    for (const QDWString& id : MemberIds(group)) {
      const auto driver = drivers_by_id_.find(id.View());
      if (driver != drivers_by_id_.end() && filter_.GroupsType(driver->second->Class())) {
        names.emplace_back(driver->second->Name());
      }
    }
    SortNames(names);
    for (const QDWString& name : names) AppendElement(out, "device", name);
  }

  // A group for each kind of virtual driver that is wanted.
  void AppendVirtualDrivers(std::string& out) {
    constexpr struct {
      const wchar_t* type;
      int label;  // of the group in the group; 0: none
    } kKinds[] = {{kVirtualCalculated, 34089_text},
                  {kVirtualEvents, 34099_text},
                  {kVirtualParking, 34297_text},
                  {kVirtualSystem, 0}};
    std::string content;
    for (const auto& kind : kKinds) {
      if (!filter_.GroupsVirtualType(kind.type)) continue;
      std::string devices;
      for (QDDriver* driver : virtual_drivers_) {
        if (!std::wstring_view(driver->Class()).starts_with(kind.type)) continue;
        AddDevice(*driver);
        AppendElement(devices, "device", driver->Name());
        if (!kind.label) break;  // there is only one system driver
      }
      if (devices.empty()) continue;
      if (kind.label) {
        content += "<group><text>";
        AppendTextId(content, kind.label);
        content += "</text>";
      }
      content += devices;
      if (kind.label) content += "</group>";
    }
    if (content.empty()) return;
    out += "<group>";
    AppendElement(out, "name", QDMeridaneSetup::Get().ProgramName());
    out.append(content).append("</group>");
  }

  static void AppendDiscriminators(std::string& out) {
    out += "<discriminators>";
    for (const QDWString& title : FileTitles(QDMeridaneSetup::Get().CfgFile(L"*.XDCT"))) {
      std::vector<QDWString> hour_types;
      if (!GetDiscriminatorHourTypes(title, hour_types)) continue;
      out += "<discriminator>";
      AppendElement(out, "id", title);
      for (const QDWString& hour : hour_types) {
        if (!hour.IsEmpty()) AppendElement(out, "hour", hour);
      }
      out += "</discriminator>";
    }
    out += "</discriminators>";
  }

  static void AppendLoggerTypes(std::string& out) {
    out += "<loggers>";
    for (const auto& logger : kLoggerTypes) {
      out += "<logger>";
      AppendElement(out, "type", logger.type);
      out += "<text>";
      AppendTextId(out, logger.label);
      if (logger.is_extended) {
        out += "<textStr> (</textStr>";
        AppendTextId(out, 34469_text);
        out += "<textStr>)</textStr>";
      }
      out += "</text>";
      if (logger.allows_discriminator) out += "<allowDiscriminator>T</allowDiscriminator>";
      out += "</logger>";
    }
    out += "</loggers>";
  }

  const Filter filter_;
  const QDHeldDrivers drivers_;
  std::unordered_map<std::wstring_view, const QDDriver*> drivers_by_id_;
  const QDHeldDrivers virtual_drivers_;
  std::string devices_;
  TypePictures pictures_;
  bool has_discriminable_ = false;
};

}  // namespace

bool ServeDevicesSelection(WebCall& call) {
  // Its drivers are let go before the answer is sent.
  const std::string xml = Selection(ReadFilter(call)).Write();
  return AnswerElement(call, xml);
}
