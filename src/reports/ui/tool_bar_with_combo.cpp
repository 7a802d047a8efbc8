#include "reports/ui/tool_bar_with_combo.h"

#include "reports/ui/editor_messages.h"

int CSmartComboBox::InsertUniqueString(int index, const wchar_t* text) {
  if (*text == 0) return -1;
  if (const int equal = FindStringExact(text); equal >= 0) {
    DeleteString(equal);
    if (index > equal) --index;
  }
  return InsertString(index, text);
}

bool CToolBarWithCombo::CreateComboBox(CSmartComboBox& box, int id, int text_width) {
  AddControl(box, {id, ui::kComboBox}, text_width + 2 * ui::kScrollBar);
  OnSelect(id, [this](const ui::Notice& notice) {
    ::PostMessage(notified_, WM_TOOL_BAR_COMBO, notice.id, notice.item);
    return 0;
  });
  return box.HasWindow();
}
