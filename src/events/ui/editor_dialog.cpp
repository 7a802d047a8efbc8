#include "events/ui/editor_dialog.h"

#include <algorithm>

#include "platform/ui/drawing.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/xml_clipboard.h"

using namespace ui;

namespace {

void CopyToClipboard(const ElementList& list, const wchar_t* root_tag) {
  XmlDocument copied;
  copied.Create(root_tag);
  for (const XmlNode* element : list.SelectedElements()) AppendCopy(*copied.Root(), *element);
  if (copied.Root()->Size() > 0) PutXmlToClipboard(*copied.Root());
}

CMenu ClipboardMenu(const ElementList& list, const wchar_t* root_tag, int copy, int paste) {
  CMenu menu;
  if (list.GetNextSelected() >= 0) {
    menu.AppendMenu(copy, QDLoadString(732_text) += L"\tCtrl+C");
  }
  if (XmlDocument held; GetXmlFromClipboard(root_tag, held)) {
    menu.AppendMenu(paste, QDLoadString(742_text) += L"\tCtrl+V");
  }
  return menu;
}

}  // namespace

void QDEventEditor::BindList(int id, ElementList& list, Command add, Command modify,
                             Command remove) {
  const auto when = [this](const Command& command, const std::function<bool()>& may) -> Handler {
    return [this, command, may](const Notice&) -> LRESULT {
      if (command.method && may()) (this->*command.method)();
      return 1;
    };
  };
  const Handler on_add = when(add, [] { return true; });
  const Handler on_modify = when(modify, [&list] { return list.OnlySelected() != nullptr; });
  const Handler on_remove = when(remove, [&list] { return list.GetNextSelected() >= 0; });
  Bind(id, list);
  OnClick(add.button, on_add);
  if (modify.button) OnClick(modify.button, on_modify);
  OnClick(remove.button, on_remove);
  OnDoubleClick(id, on_modify);
  OnItem(id, &QDEventEditor::UpdateButtons);
  On(Event::kKey, id, [=, this](const Notice& notice) -> LRESULT {
    if (notice.key == VK_INSERT) return on_add(notice);
    if (notice.key == VK_DELETE) return on_remove(notice);
    if (!IsKeyDown(VK_CONTROL) || (notice.key != 'C' && notice.key != 'V')) return 0;
    const auto commands = clipboard_commands_.find(id);
    return commands != clipboard_commands_.end() &&
           OnCommand(notice.key == 'C' ? commands->second.copy : commands->second.paste);
  });
  lists_.push_back({&list, modify.button, remove.button});
}

void QDEventEditor::UpdateButtons() {
  for (const auto& [list, modify, remove] : lists_) {
    if (modify) EnableDlgItem(modify, list->OnlySelected() != nullptr);
    EnableDlgItem(remove, list->GetNextSelected() >= 0);
  }
}

void QDEventEditor::BindChoice(int id, ElementList& list) {
  Bind(id, list);
  OnItem(id, [this, &list](const Notice&) -> LRESULT {
    EnableDlgItem(IDOK, list.GetNextSelected() >= 0);
    return 0;
  });
  OnDoubleClick(id, [this, &list](const Notice&) -> LRESULT {
    if (list.GetNextSelected() >= 0) OnOK();
    return 0;
  });
}

void QDEventEditor::BindClipboard(int id, const ElementList& list, const wchar_t* root_tag,
                                  std::function<void(const XmlNode& root)> paste,
                                  ClipboardCommands commands) {
  clipboard_commands_[id] = commands;
  OnClick(commands.copy, [&list, root_tag](const Notice&) -> LRESULT {
    CopyToClipboard(list, root_tag);
    return 0;
  });
  OnClick(commands.paste, [this, root_tag, paste = std::move(paste)](const Notice&) -> LRESULT {
    XmlDocument held;
    if (!GetXmlFromClipboard(root_tag, held)) return 0;
    modified_ = true;
    paste(*held.Root());
    return 0;
  });
  On(Event::kRightClick, id, [this, &list, root_tag, commands](const Notice& notice) -> LRESULT {
    CMenu menu = ClipboardMenu(list, root_tag, commands.copy, commands.paste);
    if (menu.GetMenuItemCount() > 0) menu.TrackPopupMenu(notice.point, this);
    return 0;
  });
}

bool QDEventEditor::RemoveSelected(const ElementList& list, XmlNode& parent, int question) {
  if (!Confirm(this, question)) return false;
  for (XmlNode* element : list.SelectedElements()) parent.RemoveChild(element);
  return modified_ = true;
}

bool QDEventEditor::IsFilled(int field, int text) {
  const bool filled = !GetDlgItemText(field).IsEmpty();
  if (!filled) RefuseField(field, text);
  return filled;
}

bool QDEventEditor::IsAccepted(int field, int question, const QDWString& fault) {
  if (fault.IsEmpty() || Confirm(this, QDFormat(QDLoadString(question).Text(), fault))) return true;
  GotoDlgCtrl(field);
  return false;
}

bool QDEventEditor::IsValidName(int field, int empty_text, bool is_taken, int taken_text) {
  if (!IsFilled(field, empty_text)) return false;
  const QDWString name = GetDlgItemText(field);
  const int fault = !IsValidId(name, true)            ? 32764_text
                    : !HasPairedBrackets(name.View()) ? 64755_text
                    : is_taken                        ? taken_text
                                                      : 0;
  if (fault) RefuseField(field, fault);
  return !fault;
}

bool QDEventEditor::IsSameText(const QDWString& a, const QDWString& b) {
  std::wstring first(a.View()), second(b.View());
  std::erase(first, L'\r');
  std::erase(second, L'\r');
  return first == second;
}

void QDEventEditor::Store(XmlNode& element, const wchar_t* tag, const QDWString& text) {
  modified_ |= !IsSameText(element.Value(tag), text);
  element.SetValue(tag, text);
}

void QDEventEditor::SetTitle(const XmlNode& element, const wchar_t* tag, int new_text,
                             int modify_text) {
  SetWindowText(QDLoadString(element.Value(tag).IsEmpty() ? new_text : modify_text));
}

void QDEventEditor::ArrangeAtLeast(const Cell& root) {
  Arrange(*this, root);
  // With large letters a small screen has no room for all of it: the lists give way, not the
  // buttons.
  const SIZE screen = ScreenSize();
  SetMinimumSize({std::min(GetClientRect().Width(), screen.cx * 3 / 4),
                  std::min(GetClientRect().Height(), screen.cy * 3 / 4)});
}
