#include "core/debug_info.h"

#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

// Texts of the types of warnings, from type 1 on; 0: the whole text is in `extra`.
constexpr int kTypeTexts[] = {
    32647_text, 32649_text, 32651_text, 32648_text, 32650_text, 32652_text,  // 1
    32653_text, 32654_text, 32655_text, 32656_text, 32657_text, 32658_text,  // 7
    32659_text, 32660_text, 32661_text, 32662_text, 32663_text, 32664_text,  // 13
    32665_text, 32666_text, 32667_text, 32668_text, 32669_text, 32670_text,  // 19
    32671_text, 32672_text, 32673_text, 32674_text, 32675_text, 32676_text,  // 25
    32733_text, 32732_text, 32877_text, 0,          0,          33812_text,  // 31
    33811_text, 33966_text, 33967_text, 33968_text, 34015_text, 34016_text,  // 37
    34017_text, 34171_text, 34172_text, 34586_text, 34587_text, 34588_text,  // 43
    34589_text, 34590_text, 34591_text,                                      // 49
};

}  // namespace

QDDebugInfo* QDDebugInfo::instance = nullptr;

void QDDebugInfo::AddWarning(int code, const QDWString& name, const QDWString& info,
                             const QDWString& extra) {
  warnings_.push_back({code, name, info, extra});
}

void QDDebugInfo::Follow(int resource, const QDWString& name, const QDWString& new_name) {
  const auto is_its = [&](const Warning& one) {
    return (one.code & 0xF000) == resource && one.name == name;
  };
  if (new_name.IsEmpty()) std::erase_if(warnings_, is_its);
  for (Warning& one : warnings_) {
    if (is_its(one)) one.name = new_name;
  }
}

QDWString& QDDebugInfo::WarningStr(int index, QDWString& text) const {
  text = Name(index);
  text += L": ";
  const int type = WarningType(index);
  if (type > 0 && type <= static_cast<int>(std::size(kTypeTexts)) && kTypeTexts[type - 1]) {
    text += QDLoadString(kTypeTexts[type - 1]);
  }
  if (!warnings_[index].extra.IsEmpty()) {
    text += L" ";
    text += warnings_[index].extra;
  }
  return text;
}
