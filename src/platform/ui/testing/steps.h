#pragma once

#include <utility>
#include <vector>

#include "platform/ui/testing/script.h"

// The steps that scripts take again and again:
//
//   script.On<ListDialog>(Clicks(kAdd)).On<NameDialog>(Enters(kName, L"Line 1"));

inline void PressOk(ui::User& user) { user.Click(IDOK); }
inline void PressCancel(ui::User& user) { user.Click(IDCANCEL); }

// Presses these buttons, one after the other.
auto Clicks(auto... ids) {
  return [=](ui::User& user) { (user.Click(ids), ...); };
}

// Types into fields, and presses OK.
using TypedFields = std::vector<std::pair<int, QDWString>>;
inline auto Enters(TypedFields fields) {
  return [fields = std::move(fields)](ui::User& user) {
    for (const auto& [id, text] : fields) user.Type(id, text);
    user.Click(IDOK);
  };
}
inline auto Enters(int id, const wchar_t* text) { return Enters({{id, text}}); }

inline bool IsEnabled(ui::User& user, int id) {
  return user.Window().GetDlgItem(id)->IsWindowEnabled();
}

// Where to click on something that is drawn there.
inline POINT Middle(const RECT& rect) {
  return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}
