#include "core/main_cfg.h"
#include "plugins/common/documents_posted_item.h"
#include "plugins/iomodules/channels.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/xml/xml_nodes.h"

namespace iomodule {
namespace {

constexpr const Family* kGaldorFamilies[] = {&kGaldorInputs, &kGaldorOutputs, &kGaldorCounters};

double AsStored(double value) { return ReadDouble(QDFormat(L"%f", value)); }

QDWString PostedText(const PostedItem& item, const wchar_t* field) {
  return item.Value(item.Device(), field).value_or(L"");
}

std::optional<Scale> PostedScale(const PostedItem& item, const Family& family) {
  const auto zero = item.Value(item.Device(), L"zero"),
             top = item.Value(item.Device(), L"fullScale");
  const auto type = item.Value(item.Device(), L"type");
  if (!zero || !top || !type) return std::nullopt;
  const double code = ReadDouble(*type);
  if (!(code > -1 && code < std::ssize(kSignalTypes))) return std::nullopt;
  const Scale scale{PostedText(item, L"unit"), ReadDouble(*zero), ReadDouble(*top),
                    static_cast<int>(code)};
  const bool fits = scale.zero >= -kLargestScale && scale.full_scale <= kLargestScale;
  return fits && scale.IsInOrder(family) ? std::optional(scale) : std::nullopt;
}

// Digital channels are posted under the names of analog ones too.
std::vector<PostedItem> PostedChannels(const XmlNode& form, const Family& family) {
  return PostedItem::AllOf(form, QDFormat(L"analog%s", family.tag), family.count);
}

// Gives the family's list. What else its entries hold stays.
void MergeFamily(XmlNode& device, const Family& family, bool scaled, const XmlNode& form,
                 const wchar_t* name) {
  NodeOrNew(device, family.ListTag());
  for (const PostedItem& item : PostedChannels(form, family)) {
    const std::optional<Scale> scale = scaled ? PostedScale(item, family) : std::nullopt;
    if (item.Device() != name || (scaled && !scale)) continue;
    XmlNode& entry = NodeOrNew(device, family.PathOf(item.Number()));
    entry.SetValue(L"Description", PostedText(item, L"description"));
    if (!scale) continue;
    entry.SetValue(L"Unit", scale->unit);
    entry.SetValue(L"Zero", scale->zero);
    entry.SetValue(L"FullScale", scale->full_scale);
    entry.SetValue(L"Type", kSignalTypes[scale->type]);
  }
}

int LevelsOf(const XmlNode& node) {
  int below = 0;
  for (const XmlNode* child : node.Childs()) below = std::max(below, LevelsOf(*child));
  return below + 1;
}

void CopyGaldorLists(const XmlNode& from, XmlNode& to) {
  for (const Family* family : kGaldorFamilies) {
    to.EraseTag(family->ListTag());
    if (const XmlNode* list = from.Node(family->ListTag())) AppendCopy(to, *list);
  }
}

}  // namespace

QDWString Bank::Housing(const QDDriver& driver) const {
  const wchar_t* type = in_expansion ? driver_type::kQuarnel : driver.Class();
  const wchar_t* name = QDMeridaneSetup::Get().DriverName(type);
  return *name ? name : type;  // only the types that can be added are sure to have a name
}

bool Scale::IsInOrder(const Family& family) const {
  return family.IsOutputs() ? AsStored(zero) < AsStored(full_scale) : zero <= full_scale;
}

bool MergeChannels(const Module& module, QDDriver& driver, const XmlNode& form) {
  const wchar_t* name = driver.Name();
  for (const Family* family : {&module.inputs, &module.outputs}) {
    const auto has_numbers = [&](const PostedItem& channel) {
      return channel.HasNumbers(name, {L"zero", L"fullScale", L"type"});
    };
    if (module.scaled && !std::ranges::all_of(PostedChannels(form, *family), has_numbers)) {
      return false;
    }
  }
  const auto change = [&](XmlNode& device) {
    MergeFamily(device, module.inputs, module.scaled, form, name);
    MergeFamily(device, module.outputs, module.scaled, form, name);
  };
  const auto apply = [&](XmlNode& device) {
    module.update(driver, device.Node(module.inputs.ListTag()),
                  device.Node(module.outputs.ListTag()));
  };
  return QDMainCfg::Get().ChangeDevice(driver.Id(), name, change, apply);
}

bool ReadInputsOutputsSetup(QDDriver& galdor, QDString& xml) {
  const std::shared_ptr<const XmlDocument> configuration = QDMainCfg::Get().Snapshot();
  const XmlNode* device = QDMainCfg::DeviceNode(*configuration, galdor.Id());
  if (!device) return false;
  XmlDocument lists;
  lists.Create(L"main");
  CopyGaldorLists(*device, *lists.Root());
  lists.CreateXmlCode(xml);
  return true;
}

bool ReplaceLists(QDDriver& galdor, const XmlNode& posted) {
  // The lists lie deeper in the configuration than here, and its reader has a limit.
  constexpr int kMostLevels = 100;
  if (LevelsOf(posted) > kMostLevels) return false;
  return QDMainCfg::Get().ChangeDevice(
      galdor.Id(), galdor.Name(), [&](XmlNode& device) { CopyGaldorLists(posted, device); },
      [&](XmlNode& device) { galdor.LoadCfg(device); });
}

}  // namespace iomodule
