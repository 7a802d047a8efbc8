#include "app/main_frame.h"
#include "core/ui/edited_document.h"
#include "core/ui/identification_dialog.h"
#include "platform/system/storage/files.h"
#include "platform/ui/message_box.h"
#include "reports/template_files.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/paths.h"
#include "tools/texts/string_table.h"

namespace {

constexpr size_t kLongestPath = 259;

// Of a path "...\<id>.<name>.<extension>".
void SplitDocumentPath(const QDWString& path, QDWString& id, QDWString& name) {
  QDWString title, folder;
  ExtractNameFromPath(path, title, folder);
  SplitFileName(title, id, name);
}

// Empty when there is none, or its file is gone.
QDWString ActiveName(const ViewDocuments& documents) {
  const wchar_t* setting = documents.commands->active_setting;
  const auto path = setting ? UserSettings().ReadString(setting, kLongestPath) : std::nullopt;
  QDWString id, name;
  if (path && !path->empty() && _waccess(path->c_str(), 0) == 0) {
    SplitDocumentPath(path->c_str(), id, name);
  }
  return name;
}

// A name without a file makes none active.
void MakeActive(const ViewDocuments& documents, const QDWString& name) {
  if (const wchar_t* setting = documents.commands->active_setting) {
    UserSettings().WriteString(setting, FindDocumentFile(name, documents.extension));
  }
}

bool RenameFile(const ViewDocuments& documents, const QDWString& from, const QDWString& to) {
  const QDWString old_path = FindDocumentFile(from, documents.extension);
  QDWString id, name;
  SplitDocumentPath(old_path, id, name);
  return !old_path.IsEmpty() && _wrename(old_path, DocumentPath(id, to, documents.extension)) == 0;
}

// Comes after all else that follows a renaming: by the old name a start finds what a kill has left
// behind.
void WriteNameIntoFile(const ViewDocuments& documents, const QDWString& name) {
  XmlDocument file;
  if (!file.Load(FindDocumentFile(name, documents.extension))) return;
  file.Root()->SetValue(L"name", name);
  file.Save();  // should it fail, the name of the file counts
}

QDWString AsMenuText(const QDWString& name) {
  QDWString text;
  for (const wchar_t unit : name.View()) unit == L'&' ? text += L"&&" : text += unit;
  return text;
}

void Note(int event, const wchar_t* name, const wchar_t* other = nullptr) {
  QDSystemEventsServer::instance->saveSystemEvent(event, name, other);
}

}  // namespace

void CMainFrame::BindDocumentCommands() {
  for (const HostedView& hosted : parts_.views) {
    if (!hosted.Commands()) continue;
    const DocumentCommands& commands = *hosted.Commands();
    const auto bind = [this](ui::Ids ids, std::function<void(int)> run) {
      OnUpdate(ids, [this](CCmdUI& shown) { shown.Enable(IsEditMode()); });
      OnClick(ids, [this, run = std::move(run)](const ui::Notice& notice) {
        if (IsEditMode()) run(notice.id);
        return 0;
      });
    };
    bind(commands.items, [this, &hosted](int id) { OpenListedDocument(hosted, id); });
    bind(commands.create, [this, &hosted](int) { OnNewDocument(hosted); });
    bind(commands.create + 1, [this, &hosted](int) { OnRenameDocument(hosted); });
    bind(commands.create + 2, [this, &hosted](int) { OnDeleteDocument(hosted); });
    bind(commands.drop_down, [this, &hosted](int id) {
      const RECT button = tool_bar_.GetButtonRect(id);
      document_menus_[hosted.kind].menu.TrackPopupMenu(
          tool_bar_.ClientToScreen({button.left, button.bottom + 1}), this);
    });
  }
}

void CMainFrame::OnInitMenuPopup(CMenu& menu) {
  for (const CMenu& popup : edit_mode_popups_) menu.EnablePopup(popup, IsEditMode());
  for (auto& [kind, documents] : document_menus_) {
    if (menu == documents.menu) BuildDocumentMenu(*Hosted(kind));
  }
}

void CMainFrame::BuildDocumentMenu(const HostedView& hosted) {
  const DocumentCommands& commands = *hosted.Commands();
  auto& [menu, names, items] = document_menus_[hosted.kind];
  names = DocumentNames(hosted.documents->extension);
  const auto active = std::ranges::find(names, ActiveName(*hosted.documents));
  const bool has_active = active != names.end();
  if (has_active) std::rotate(names.begin(), active, active + 1);
  if (std::ssize(names) > commands.items.count) names.resize(commands.items.count);

  menu.RemoveAll();
  items.clear();
  menu.AppendMenu(commands.create, QDLoadString(commands.texts.new_item));
  for (int i = 0; i < std::ssize(names); ++i) {
    if (i == 0 || (i == 1 && has_active)) menu.AppendSeparator();
    items[menu.GetMenuItemCount()] = i;
    menu.AppendMenu(commands.items.first + i, AsMenuText(names[i]));
  }
}

void CMainFrame::OnMenuRButtonUp(CMenu& menu, int position) {
  for (const auto& [kind, documents] : document_menus_) {
    if (menu != documents.menu || !documents.items.contains(position)) continue;
    const DocumentCommands& commands = *Hosted(kind)->Commands();
    CMenu deeds;
    deeds.AppendMenu(commands.create + 1, QDLoadString(32389));
    deeds.AppendMenu(commands.create + 2, QDLoadString(commands.texts.delete_item));
    pointed_document_ = documents.names[documents.items.at(position)];
    deeds.TrackPopupMenu(ui::CursorPosition(), this);
    pointed_document_.Empty();
    return;
  }
}

bool CMainFrame::IsShown(ViewKind kind, const QDWString& name) const {
  return view_ && !history_.empty() && history_.back().Is(kind, name);
}

void CMainFrame::OpenListedDocument(const HostedView& hosted, int id) {
  const std::vector<QDWString>& names = document_menus_[hosted.kind].names;
  const size_t index = id - hosted.Commands()->items.first;
  if (index < names.size()) ShowDocument(hosted, QDWString(names[index]));
}

void CMainFrame::ShowDocument(const HostedView& hosted, const QDWString& name) {
  const bool stays = IsShown(hosted.kind, name) && !hosted.Commands()->reopens;
  if (stays || OpenView(hosted.kind, name)) MakeActive(*hosted.documents, name);
}

bool CMainFrame::AskFreeName(const ViewDocuments& documents, int title, QDWString& name) {
  const QDWString own_name = name;
  for (;;) {
    CDlgIntroduceIdentification dialog(this);
    dialog.Setup(name, QDLoadString(title), QDLoadString(355));
    if (dialog.DoModal() != IDOK) return false;
    name = dialog.Id();
    const bool respelled = name != own_name && CompareNoCase(name, own_name) == 0;
    if (respelled || !DocumentExists(documents, name)) return true;
    AfxMessageBox(documents.name_taken, MB_OK, this);
  }
}

void CMainFrame::OnNewDocument(const HostedView& hosted) {
  const DocumentCommands& commands = *hosted.Commands();
  QDWString name;
  if (!AskFreeName(*hosted.documents, commands.texts.new_title, name)) return;
  XmlDocument file;
  commands.write_new(name, ViewRoom(), file);
  if (!SaveEdited(this, file)) return;
  Note(commands.created_event, name);
  hosted.documents->changed();
  ShowDocument(hosted, name);
}

void CMainFrame::OnRenameDocument(const HostedView& hosted) {
  const ViewDocuments& documents = *hosted.documents;
  const DocumentCommands& commands = *hosted.Commands();
  const QDWString old_name = std::exchange(pointed_document_, {});
  if (old_name.IsEmpty()) return;
  MakeActive(documents, old_name);
  QDWString name;
  for (;;) {
    name = old_name;
    if (!AskFreeName(documents, commands.texts.rename_title, name)) return;
    if (RenameFile(documents, old_name, name)) break;
    if (AfxMessageBox(commands.texts.rename_failed, MB_RETRYCANCEL | MB_ICONERROR, this) != IDRETRY)
      return;
  }
  Note(commands.renamed_event, old_name, name);
  MakeActive(documents, name);
  for (ViewEntry& entry : history_) {
    if (entry.Is(hosted.kind, old_name)) entry.name = name;
  }
  if (IsShown(hosted.kind, name)) {
    view_->SendMessage(WM_RENAME_TEMPLATE, reinterpret_cast<WPARAM>(name.Text()));
    UpdateTitle();
  }
  TellOfDocument(hosted, old_name, name);
  WriteNameIntoFile(documents, name);
}

void CMainFrame::OnDeleteDocument(const HostedView& hosted) {
  const ViewDocuments& documents = *hosted.documents;
  const DocumentCommands& commands = *hosted.Commands();
  const QDWString name = std::exchange(pointed_document_, {});
  if (name.IsEmpty()) return;
  MakeActive(documents, name);
  if (!Confirm(this, QDFormat(QDLoadString(commands.texts.delete_question).Text(), name.Text()))) {
    return;
  }
  const QDWString path = FindDocumentFile(name, documents.extension);
  if (path.IsEmpty()) return;
  if (!DeleteFileW(path)) {
    AfxMessageBox(QDFormat(QDLoadString(64423).Text(), name.Text()), MB_ICONERROR, this);
    return;
  }
  const bool was_shown = IsShown(hosted.kind, name);
  if (was_shown) SetView(nullptr);  // unsaved: that would bring the file back
  Note(commands.deleted_event, name);
  MakeActive(documents, {});
  std::erase_if(history_, [&](const ViewEntry& entry) { return entry.Is(hosted.kind, name); });
  TellOfDocument(hosted, name, {});
  if (was_shown && (history_.empty() || !ShowCurrentView(false))) OpenStartView();
}

void CMainFrame::TellOfDocument(const HostedView& hosted, const QDWString& old_name,
                                const QDWString& name) {
  debug_bar_.Follow(hosted.documents->warnings, old_name, name);
  if (hosted.Commands()->follow) hosted.Commands()->follow(old_name, name);
  TellView(hosted.Commands()->modified_message);
  hosted.documents->changed();
}
