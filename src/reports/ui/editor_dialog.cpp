#include "reports/ui/editor_dialog.h"

#include "platform/ui/message_box.h"
#include "reports/text_elements.h"
#include "reports/ui/editor_messages.h"
#include "reports/ui/page_setup_dialog.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr ui::Template kEditor{{660, 400}, ui::kChildPage};

constexpr std::pair<const wchar_t*, int> kDateFields[] = {{QDCardDate::kNow, 32530_text},
                                                          {QDCardDate::kBegin, 32531_text},
                                                          {QDCardDate::kEnd, 32532_text}};

const wchar_t* TextOf(WPARAM parameter) { return reinterpret_cast<const wchar_t*>(parameter); }

}  // namespace

CDlgEditor::CDlgEditor(CWnd* parent, const EditorKind& kind)
    : CDialog(kEditor, parent), frame_(kind, fields_) {
  CreateDatabaseFields(kind);
  BindMessages();
  for (const int command : {ID_EDIT_COPY, ID_EDIT_PASTE, ID_EDIT_CUT, ID_EDIT_SELECT_ALL,
                            ID_EDIT_UNDO, ID_DELETE_CONTROL}) {
    OnClick(command, [this](const ui::Notice& notice) { return frame_.OnCommand(notice.id); });
  }
  OnClick(ID_DEVICE_OPTIONS, &CDlgEditor::OnPageSetup);
  OnClick(ID_FILE_SAVE,
          [this](const ui::Notice&) { return frame_.IsModified() && frame_.SaveReport(); });
  OnClick(ID_FILE_SAVE_AS, [this](const ui::Notice&) {
    GetParent()->PostMessage(WM_COMMAND, ID_FILE_SAVE_AS);  // it will replace this view
    return 0;
  });
}

void CDlgEditor::BindMessages() {
  const auto on = [this](UINT message, std::function<void(WPARAM)> handler) {
    OnMessage(message, [handler = std::move(handler)](WPARAM wparam, LPARAM) {
      handler(wparam);
      return 0;
    });
  };
  on(WM_CHANGE_TIMER_STATE, [this](WPARAM on) { frame_.PostMessage(WM_CHANGE_TIMER_STATE, on); });
  on(WM_RENAME_TEMPLATE, [this](WPARAM name) { frame_.Rename(TextOf(name)); });
  on(WM_SELECT_CONTROL_BY_ID, [this](WPARAM id) {
    if (id) frame_.SelectElementById(TextOf(id));
  });
  on(WM_GET_EDIT_MENU_STATE, [this](WPARAM state) {
    if (state) frame_.Canvas().GetEditMenuState(*reinterpret_cast<EditMenuState*>(state));
  });
  on(WM_CONTROL_HIDE_WARNING, [this](WPARAM) { frame_.Canvas().ControlHideWarning(); });
  on(WM_STYLES_MODIFIED, [this](WPARAM) { frame_.StylesModified(); });
  for (const UINT message : {WM_EVENTS_GROUPS_MODIFIED, WM_SCREENS_MODIFIED, WM_REPORTS_MODIFIED}) {
    on(message, [this](WPARAM) { frame_.Properties().Refresh(); });
  }
  OnMessage(WM_IS_DIRTY, [this](WPARAM, LPARAM) { return frame_.IsModified(); });
  OnMessage(WM_SAVE_CFG, [this](WPARAM, LPARAM) { return Save() ? 0 : kViewNotSaved; });
  OnMessage(WM_SAVE_AS_TEMPLATE, [this](WPARAM name, LPARAM) {
    return frame_.SaveCopy(TextOf(name)) ? 0 : kViewNotSaved;
  });
}

void CDlgEditor::CreateDatabaseFields(const EditorKind& kind) {
  fields_.Create(L"fields");
  if (!kind.has_date_fields) return;
  for (const auto& [id, name] : kDateFields) {
    XmlNode* field = fields_.Root()->NewChild(L"field");
    field->SetValue(L"id", id);
    field->SetValue(L"name", QDLoadString(name));
    field->SetValue(L"type", L"date");
  }
}

std::unique_ptr<CWnd> CDlgEditor::Open(CWnd& parent, const QDWString& name) {
  return Opened(std::make_unique<CDlgEditor>(&parent), parent, name);
}

std::unique_ptr<CWnd> CDlgEditor::Opened(std::unique_ptr<CDlgEditor> editor, CWnd& parent,
                                         const QDWString& name) {
  if (!editor->Create(&parent)) return nullptr;
  editor->Setup(name);
  return editor;
}

bool CDlgEditor::Create(CWnd* parent) {
  if (!CDialog::Create(parent) || !frame_.Create(L"EditControl", GetClientRect(), this))
    return false;
  SetLayout([this](const RECT& client) { frame_.MoveWindow(client); });
  frame_.ShowWindow();
  return true;
}

bool CDlgEditor::Save() {
  if (!frame_.IsModified()) return true;
  // Its name tells them from those of a dialog at whose OK this is asked.
  const QDWString question = frame_.Name().IsEmpty()
                                 ? QDLoadString(32472)
                                 : QDFormat(QDLoadString(61906).Text(), frame_.Name().Text());
  // Not by Confirm: Escape must not lose them.
  const int answer = AfxMessageBox(question, MB_YESNO | MB_ICONQUESTION, this);
  if (answer == IDYES) return frame_.SaveReport();
  // Neither: the program must end, and nobody answers.
  return answer == IDNO || frame_.SaveBesideStored();
}

void CDlgEditor::OnPageSetup() {
  CDlgGlobalProperties dialog(nullptr);
  dialog.SetGlobalProperties(frame_.GetPageProperties(-1));
  if (dialog.DoModal() == IDOK) frame_.PostMessage(WM_ELEMENT_EDITED, 0, kDocumentChanged);
}
