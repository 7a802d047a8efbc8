#include "plugins/common/documents_posted_item.h"

#include <algorithm>

#include "driversupport/variable_names.h"
#include "tools/posted_number.h"
#include "tools/xml/xml_nodes.h"

namespace {

// "analogInput3:Plant.zero"
struct FormId {
  explicit FormId(const XmlNode& node) {
    QDWString parameter;
    SplitFilterDriverVariable(node.Value(L"id"), item, parameter, device, field);
  }
  QDWString item, device, field;
};

}  // namespace

std::vector<PostedItem> PostedItem::AllOf(const XmlNode& form, const wchar_t* kind, int count) {
  const std::wstring prefix = kind;
  std::vector<PostedItem> items;
  for (const XmlNode* node : ChildrenAt(&form, L"", (prefix + L"Cfg").c_str())) {
    const FormId id(*node);
    if (!id.item.View().starts_with(prefix)) continue;
    PostedItem item;
    item.node_ = node;
    item.name_ = id.item;
    item.device_ = id.device;
    item.number_ = ReadInt(id.item.Text() + prefix.size());
    if (item.number_ >= 1 && item.number_ <= count) items.push_back(item);
  }
  return items;
}

std::optional<QDWString> PostedItem::Value(const wchar_t* device, const wchar_t* field) const {
  const XmlNode* value = nullptr;
  for (const XmlNode* variable : ChildrenAt(node_, L"", L"variable")) {
    const FormId id(*variable);
    if (id.item == name_ && id.device == device && id.field == field) {
      value = variable->Node(L"value");
    }
  }
  return value ? std::optional(value->Value()) : std::nullopt;
}

bool PostedItem::HasNumbers(const wchar_t* device,
                            std::initializer_list<const wchar_t*> fields) const {
  return std::ranges::all_of(fields, [&](const wchar_t* field) {
    const std::optional<QDWString> text = Value(device, field);
    return !text || text->IsEmpty() || ReadPostedNumber(*text);
  });
}
