#include "core/main_cfg.h"
#include "driversupport/variable_names.h"
#include "plugins/iomodules/channels.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/xml_nodes.h"

namespace iomodule {
namespace {

// The id of a form's item or field: "analogInput3:Plant.zero".
struct FormId {
  explicit FormId(const XmlNode& node) {
    QDWString parameter;
    SplitFilterDriverVariable(node.Value(L"id"), item, parameter, device, field);
  }
  QDWString item, device, field;
};

// The value that an item gives that field last; null without one.
const XmlNode* PostedValue(const XmlNode& item, const wchar_t* field) {
  const FormId own(item);
  const XmlNode* value = nullptr;
  for (const XmlNode* variable : ChildrenAt(&item, L"", L"variable")) {
    const FormId id(*variable);
    if (id.item == own.item && id.device == own.device && id.field == field) {
      value = variable->Node(L"value");
    }
  }
  return value;
}

QDWString PostedText(const XmlNode& item, const wchar_t* field) {
  const XmlNode* value = PostedValue(item, field);
  return value ? value->Value() : QDWString();
}

std::optional<Scale> PostedScale(const XmlNode& item, const Family& family) {
  const XmlNode *zero = PostedValue(item, L"zero"), *top = PostedValue(item, L"fullScale");
  const XmlNode* type = PostedValue(item, L"type");
  if (!zero || !top || !type) return std::nullopt;
  const double code = ReadDouble(type->Value());
  if (!(code > -1 && code < std::ssize(kSignalTypes))) return std::nullopt;
  const Scale scale{PostedText(item, L"unit"), ReadDouble(zero->Value()), ReadDouble(top->Value()),
                    static_cast<int>(code)};
  const bool fits = scale.zero >= -kLargestScale && scale.full_scale <= kLargestScale;
  return fits && scale.IsInOrder(family) ? std::optional(scale) : std::nullopt;
}

// Digital channels are posted under the names of analog ones too.
std::vector<ChannelSetup> PostedChannels(const XmlNode& form, const Family& family, bool scaled,
                                         const wchar_t* device) {
  const std::wstring prefix = family.outputs ? L"analogOutput" : L"analogInput";
  std::vector<ChannelSetup> channels;
  for (const XmlNode* item : ChildrenAt(&form, L"", (prefix + L"Cfg").c_str())) {
    const FormId id(*item);
    if (!id.item.View().starts_with(prefix) || id.device != device) continue;
    const int number = ReadInt(id.item.Text() + prefix.size());
    if (number < 1 || number > family.count) continue;
    const std::optional<Scale> scale = scaled ? PostedScale(*item, family) : std::nullopt;
    if (scale || !scaled) channels.push_back({number, PostedText(*item, L"description"), scale});
  }
  return channels;
}

}  // namespace

QDWString Bank::Housing(const QDDriver& driver) const {
  const wchar_t* type = in_expansion ? driver_type::kQuarnel : driver.Class();
  const wchar_t* name = QDMeridaneSetup::Get().DriverName(type);
  return *name ? name : type;  // only the types that can be added are sure to have a name
}

void ChannelSetup::Store(XmlNode& device, const Family& family) const {
  XmlNode& entry = NodeOrNew(device, family.PathOf(number));
  entry.SetValue(L"Description", description.Text());
  if (!scale) return;
  entry.SetValue(L"Unit", scale->unit.Text());
  entry.SetValue(L"Zero", scale->zero);
  entry.SetValue(L"FullScale", scale->full_scale);
  entry.SetValue(L"Type", kSignalTypes[scale->type]);
}

bool WriteInputsOutputsSetup(const Module& module, QDDriver& driver, const XmlNode& form) {
  const QDWString name = driver.Name();
  const auto inputs = PostedChannels(form, module.inputs, module.scaled, name);
  const auto outputs = PostedChannels(form, module.outputs, module.scaled, name);
  const auto merge = [&](QDMainCfg& configuration) {
    XmlNode* device = configuration.DeviceNode(driver.Id());
    if (!device) return false;
    const XmlNode& input_list = NodeOrNew(*device, module.inputs.ListTag());
    const XmlNode& output_list = NodeOrNew(*device, module.outputs.ListTag());
    for (const ChannelSetup& input : inputs) input.Store(*device, module.inputs);
    for (const ChannelSetup& output : outputs) output.Store(*device, module.outputs);
    configuration.SetDirty(true);
    module.update(driver, &input_list, &output_list);
    return true;
  };
  return QDMainCfg::Get().Change(merge, name);
}

}  // namespace iomodule
