#include "app/main_frame.h"
#include "platform/ui/message_box.h"
#include "reports/template_files.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "user/user_rights.h"

namespace {

constexpr size_t kMostEntries = 15;  // of the history

// What the window showed last, in the user's settings: the name of a document, or this.
constexpr wchar_t kLastView[] = L"lastDriver";
constexpr wchar_t kStatusViewName[] = L"STATUS";
constexpr size_t kLongestName = 259;

}  // namespace

const HostedView* CMainFrame::Hosted(ViewKind kind) const {
  for (const HostedView& hosted : parts_.views) {
    if (hosted.kind == kind) return &hosted;
  }
  return nullptr;
}

const ViewDocuments* CMainFrame::Editing() const {
  if (!view_ || history_.empty() || IsRunMode()) return nullptr;
  const HostedView* hosted = Hosted(history_.back().kind);
  return hosted ? hosted->documents : nullptr;
}

bool CMainFrame::DocumentExists(const ViewDocuments& documents, const QDWString& name) {
  return !FindDocumentFile(name, documents.extension).IsEmpty();
}

void CMainFrame::OpenStartView(bool may_be_new) {
  const bool is_first = std::exchange(first_run_prompt_pending_, false);
  if (QDCommSystem::Get().ParentDrivers().empty()) {
    SetView(nullptr);
    if (is_first && may_be_new) OfferWizard();
    return;
  }
  history_.push_back(StartView());
  plant_.StartServices();
  ShowCurrentView(true);
}

CMainFrame::ViewEntry CMainFrame::StartView() const {
  const QDWString last = UserSettings().ReadString(kLastView, kLongestName).value_or(L"").c_str();
  if (IsEditMode() && last != kStatusViewName) {
    for (const HostedView& hosted : parts_.views) {
      if (hosted.documents && DocumentExists(*hosted.documents, last)) return {hosted.kind, last};
    }
  }
  return {kStatusView, {}};
}

void CMainFrame::SaveLastView() const {
  if (history_.empty()) return;
  const ViewEntry& last = history_.back();
  UserSettings().WriteString(kLastView,
                             last.kind == kStatusView ? kStatusViewName : last.name.Text());
}

bool CMainFrame::OpenView(ViewKind kind, const QDWString& name) {
  const HostedView* hosted = Hosted(kind);
  if (hosted && hosted->documents && !DocumentExists(*hosted->documents, name)) {
    AfxMessageBox(QDFormat(QDLoadString(806).Text(), name.Text()), MB_OK, this);
    return false;
  }
  history_.push_back({kind, name});
  return ShowCurrentView(true);
}

void CMainFrame::TellView(UINT message) {
  if (view_) view_->SendMessage(message);
}

bool CMainFrame::MayShow(const HostedView& hosted, const QDWString& name) {
  return IsEditMode() || !hosted.documents ||
         CanAccessResources(hosted.documents->right, name, this);
}

bool CMainFrame::ShowCurrentView(bool drop_denied) {
  const ViewEntry entry = history_.back();
  const HostedView* hosted = Hosted(entry.kind);
  std::unique_ptr<CWnd> view;
  // The present view saves first: the new one may read what it edits.
  if (hosted && MayShow(*hosted, entry.name) && SaveView()) {
    view = hosted->open(*this, entry.name);
  }
  if (!view) {
    if (drop_denied && history_.size() > 1) history_.pop_back();
    return false;
  }
  KillTimer(kRefreshTimer);  // this one is fresh
  SetView(std::move(view));
  if (history_.size() > kMostEntries) history_.erase(history_.begin());
  return true;
}

RECT CMainFrame::ViewRoom() const {
  if (view_) return view_->GetClientRect();
  RECT room = GetClientRect();
  if (IsToolBarShown()) room.top = tool_bar_.GetRectIn(*this).bottom;
  if (IsStatusBarShown()) room.bottom = status_bar_.GetRectIn(*this).top;
  return room;
}

bool CMainFrame::SaveView() { return !view_ || view_->SendMessage(WM_SAVE_CFG) != kViewNotSaved; }

void CMainFrame::ChangeDocuments(const std::function<void()>& change) {
  const bool edits = Editing() != nullptr;
  const bool saved = edits && SaveView();
  change();
  if (!saved) return;
  const ViewEntry& entry = history_.back();
  if (auto view = Hosted(entry.kind)->open(*this, entry.name)) SetView(std::move(view));
}

void CMainFrame::SetView(std::unique_ptr<CWnd> view) {
  if (view_) {
    view_->SendMessage(WM_STOP_VIEW_UPDATES);
    CFrameWnd::SetView(nullptr);
    view_->DestroyWindow();
  }
  view_ = std::move(view);
  CFrameWnd::SetView(view_.get());
  UpdateTitle();
}
