#include "reports/ui/editor_frame.h"

#include "core/damaged_file.h"
#include "core/ui/edited_document.h"
#include "platform/system/storage/files.h"
#include "platform/ui/message_box.h"
#include "reports/ui/editor_messages.h"
#include "reports/ui/formula_dialogs.h"
#include "reports/ui/report_name_dialog.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

QDEditControlWnd::QDEditControlWnd(const EditorKind& kind, const XmlDocument& fields)
    : kind_(kind),
      document_(kind.document),
      context_{kind, document_, fields, ui::InstalledFontFamilies(),
               [this]() -> QDGlobalProperties& { return Canvas().Properties(); }},
      properties_(context_) {
  BindMessages();
  BindCommands();
}

QDEditControlWnd::~QDEditControlWnd() { DestroyWindow(); }

void QDEditControlWnd::BindMessages() {
  const auto on = [this](UINT message, std::function<void(WPARAM, LPARAM)> handler) {
    OnMessage(message, [handler = std::move(handler)](WPARAM wparam, LPARAM lparam) {
      handler(wparam, lparam);
      return 0;
    });
  };
  for (const UINT message : {WM_SELECTION_CHANGED, WM_ELEMENT_ADDED}) {
    on(message, [this](WPARAM, LPARAM change) {
      modified_ |= change == kDocumentChanged;
      ShowProperties(change == kDocumentChanged);
    });
  }
  for (const UINT message : {WM_ELEMENT_EDITED, WM_BACKGROUND_EDITED}) {
    on(message, [this](WPARAM, LPARAM change) { OnPropertyChange(change); });
  }
  on(WM_TOOL_BAR_COMBO, [this](WPARAM id, LPARAM selection) {
    OnComboBox(static_cast<int>(id), static_cast<int>(selection));
  });
  on(WM_CHANGE_TIMER_STATE, [this](WPARAM blinks, LPARAM) {
    if (blinks == 0) Canvas().StopTimer();
    if (blinks == 1) Canvas().PlayTimer();
  });
  on(WM_STYLES_MODIFIED, [this](WPARAM, LPARAM) { StylesModified(); });
}

bool QDEditControlWnd::OnCreateFrame() {
  context_.frame = Handle();
  desk_.CreateChild(this, {0, {}}, {});
  desk_.SetLayout([this](const RECT& client) {
    if (!pages_.empty()) Canvas().MoveWindow(client);
  });
  SetView(&desk_);
  AppendPage();
  CreateBars();
  ShowPage(0);
  return true;
}

void QDEditControlWnd::OnDestroy() { SaveBars(); }

bool QDEditControlWnd::LoadReport(const QDWString& name) {
  if (!HasWindow()) return false;
  document_ = TemplateDocument(kind_.document);
  file_ = FindDocumentFile(name, kind_.document.extension);
  XmlDocument file;
  const bool is_read = document_.Load(name, file);
  if (!is_read && !file_.IsEmpty()) {
    AfxMessageBox(QDFormat(L"%s\n\n%s", QDLoadString(61903).Text(), Utf8ToWide(NativePath(file_))),
                  MB_ICONERROR, this);
    file_.Empty();
  }
  modified_ = !is_read || document_.id.IsEmpty();
  // The name of the file counts. One that was copied by hand is another document than its source;
  // where there is no source, a renaming was cut short.
  if (!document_.name.IsEmpty() && document_.name != name) {
    document_.name = name;
    if (IsCopy()) document_.id.Empty();
  }
  if (document_.id.IsEmpty()) document_.id = NewGuidText();
  GetParent()->SetWindowText(Name().IsEmpty() ? QDLoadString(32468) : Name());

  current_ = 0;
  pages_.clear();
  for (const XmlNode* page : ChildrenAt(file.Root(), L"", L"page")) AppendPage().SetTemplate(*page);
  if (pages_.empty()) AppendPage();
  ShowPage(0);
  Canvas().SetFocus();
  return true;
}

bool QDEditControlWnd::IsCopy() const {
  const QDWString all = DocumentPath(document_.id, L"*", kind_.document.extension);
  return std::ranges::any_of(FindFiles(all), [this](const FoundFile& other) {
    const QDWString path = QDMeridaneSetup::Get().CfgFile(other.name.c_str());
    return CompareNoCase(path, file_) != 0;
  });
}

bool QDEditControlWnd::SaveReport() {
  if (!Name().IsEmpty()) return WriteReport();
  CDlgInformesList dialog(this, kind_);
  if (dialog.DoModal() != IDOK) return false;
  dialog.GetName(document_.name);
  return WriteReport();
}

bool QDEditControlWnd::SaveBesideStored() {
  const QDWString aside =
      file_.IsEmpty() ? file_ : CopyAside(file_, L"had unsaved changes when the program ended");
  if (SaveReport()) return true;
  if (!aside.IsEmpty()) _wremove(aside);
  return false;
}

bool QDEditControlWnd::SaveCopy(const QDWString& name) {
  const QDWString source_id = std::exchange(document_.id, NewGuidText());
  const QDWString source_name = std::exchange(document_.name, name);
  const QDWString source_file = std::exchange(file_, {});
  if (WriteReport()) return true;
  document_.id = source_id;
  document_.name = source_name;
  file_ = source_file;
  return false;
}

bool QDEditControlWnd::WriteReport() {
  XmlDocument file;
  document_.Write(file, [this](XmlNode& root) {
    for (const auto& page : pages_) page->SaveTemplate(root);
  });
  if (!SaveEdited(this, file)) return false;
  // Under a new id: two files of one name would leave it open which one is served.
  if (!file_.IsEmpty() && CompareNoCase(file_, file.FileName()) != 0) DeleteFileW(file_);
  file_ = file.FileName();
  modified_ = false;
  if (kind_.last_saved) UserSettings().WriteString(kind_.last_saved, Name());
  QDSystemEventsServer::instance->saveSystemEvent(kind_.document.saved_event, Name(), nullptr);
  (QDMeridaneSetup::Get().*kind_.document.invalidate)();
  return true;
}

void QDEditControlWnd::Rename(const QDWString& name) {
  if (file_.IsEmpty()) return;  // a damaged file is not this document's
  document_.name = name;
  file_ = FindDocumentFile(name, kind_.document.extension);
  modified_ = true;
}

QDEditTemplateWnd& QDEditControlWnd::AppendPage() {
  QDEditTemplateWnd& page = *pages_.emplace_back(std::make_unique<QDEditTemplateWnd>(kind_, *this));
  page.SetFontFactor(double{TemplateDocument::kScreenDpi} / document_.dpi[1]);
  page.Create(desk_);
  return page;
}

void QDEditControlWnd::ShowPage(int index) {
  const bool has_keyboard = Canvas().HasFocus();  // else it stays, in the list of warnings say
  current_ = std::clamp(index, 0, PageCount() - 1);
  for (const auto& page : pages_) {
    page->ShowWindow(page.get() == &Canvas());
    page->StopTimer();
  }
  Canvas().MoveWindow(desk_.GetClientRect());
  Canvas().InitializeScrollBars();
  Canvas().PlayTimer();
  if (has_keyboard) Canvas().SetFocus();
  FillPageBox();
  UpdateZoomCombo();
  ShowProperties(true);
}

void QDEditControlWnd::ShowProperties(bool refresh) {
  const QDWString id = Canvas().GetSelectedControl();
  properties_.SetControl([this, id] { return Canvas().GetControlById(id); }, refresh);
}

QDGlobalProperties* QDEditControlWnd::GetPageProperties(int index) const {
  if (index < -1 || index >= PageCount()) return nullptr;
  return &pages_[index < 0 ? current_ : index]->Properties();
}

void QDEditControlWnd::SelectElementById(const QDWString& id) {
  for (int page = 0; page < PageCount() && !Canvas().GetControlById(id); ++page) {
    if (pages_[page]->GetControlById(id)) ShowPage(page);
  }
  Canvas().SelectControlById(id);
}

void QDEditControlWnd::StylesModified() {
  for (const auto& page : pages_) page->StylesModified();
  ShowProperties(true);
  Canvas().Invalidate();
}

void QDEditControlWnd::AddPage() {
  AppendPage();
  ShowPage(PageCount() - 1);
  modified_ = true;
}

void QDEditControlWnd::DeletePage() {
  if (!Confirm(this, 34193_text)) return;
  const int deleted = std::exchange(current_, 0);
  const std::unique_ptr<QDEditTemplateWnd> page = std::move(pages_[deleted]);
  pages_.erase(pages_.begin() + deleted);
  ShowPage(deleted);
  Canvas().SetFocus();
  modified_ = true;
}

void QDEditControlWnd::EditFormulas() {
  Canvas().StopTimer();
  CDlgFormules dialog(this, kind_.document.flags);
  dialog.EnableDiscriminators(kind_.document.discriminators);
  dialog.SetData(&document_.formulas);
  const NamedFormulas before = ReadNamedFormulas(&document_.formulas);
  if (dialog.DoModal() == IDOK) {
    modified_ |= ReadNamedFormulas(&document_.formulas) != before;
    ShowProperties(true);
  }
  Canvas().PlayTimer();
}

void QDEditControlWnd::OnPropertyChange(LPARAM change) {
  Canvas().InitializeScrollBars();
  if (change == kDocumentChanged) modified_ |= Canvas().AddUndoInfo(false);
}
