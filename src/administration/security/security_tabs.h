#pragma once

#include "administration/lists_dialog.h"
#include "administration/security/rights.h"

// The three pages of the security dialog. They share one document, and mark it dirty.

inline constexpr wchar_t kProfilesPath[] = L"Security/Profiles";
inline constexpr wchar_t kUsersPath[] = L"Security/Users";
inline constexpr wchar_t kAnonymousPath[] = L"Security/NoAuthenticatedUser";

class QDDlgAuthentifiedTab : public QDListsDialog {
 public:
  // The user has come to this page; another one may have changed the document.
  virtual void OnShown() {}
  // Enter ends nothing here.
  bool OnKeyDown(int key) override { return key == VK_RETURN; }

 protected:
  QDDlgAuthentifiedTab(const ui::Template& table, CWnd* parent, XmlDocument* security)
      : QDListsDialog(table, parent), security_(*security) {}

  XmlNode& Root() const { return *security_.Root(); }
  void MarkChanged() { security_.SetDirty(true); }
  // The profiles of a user, or of the access without a login, in a list. True when they changed.
  static void ListProfilesOf(const XmlNode* user, CListCtrl& list, bool last_first = false);
  bool GrantProfiles(XmlNode& user, bool unauthenticated);
  bool WithdrawProfiles(XmlNode& user, const QDWString& whose, const CListCtrl& list);

 private:
  XmlDocument& security_;
};

// A page with a list of named elements, which can be added, changed, removed, copied and pasted.
class QDAuthentifiedListTab : public QDDlgAuthentifiedTab {
 protected:
  struct Elements {
    ListButtons buttons;
    const wchar_t* path;
    const wchar_t* tag;
    const wchar_t* clipboard_tag;
    int removal_question;
  };
  QDAuthentifiedListTab(const ui::Template& table, CWnd* parent, XmlDocument* security,
                        const Elements& elements);

  // Lists them anew, the first one selected.
  void Fill();
  XmlNode* Selected() const { return OnlySelected(List(elements_.buttons.list)); }
  bool OnListKey(int list, int key) override;

  virtual void AddRowOf(const XmlNode& element) = 0;
  // Fills the page's other list for the one that is selected.
  virtual void ShowSelected() = 0;
  // Runs the element's dialog; true when it has changed.
  virtual bool Edit(XmlNode& element) = 0;
  virtual void BeforeRemoval(const XmlNode&) {}
  // Makes a copy fit for the clipboard; false when it cannot.
  virtual bool PrepareCopy(XmlNode&) { return true; }
  virtual bool IsReserved(const QDWString& /*name*/) const { return false; }

 private:
  void OnSelection();
  void Changed();
  void Add();
  void Change();
  void Remove();
  void Copy();
  void Paste();
  void OnListMenu(const ui::Notice& notice);

  const Elements elements_;
};

class QDDlgAuthentifiedProfileTab : public QDAuthentifiedListTab {
 public:
  QDDlgAuthentifiedProfileTab(CWnd* parent, XmlDocument* security, const GuardedThings& things);
  bool OnInitDialog() override;

 private:
  void AddRowOf(const XmlNode& profile) override;
  void ShowSelected() override;
  bool Edit(XmlNode& profile) override;
  void BeforeRemoval(const XmlNode& profile) override;
  void FillRights(const XmlNode& profile, int kind);
  // Calls `use` with each user's node "Profiles" and its element that names the profile.
  void ForEachGrant(const QDWString& name, const std::function<void(XmlNode&, XmlNode*)>& use);

  const GuardedThings things_;
};

class QDDlgAuthentifiedUserTab : public QDAuthentifiedListTab {
 public:
  QDDlgAuthentifiedUserTab(CWnd* parent, XmlDocument* security);
  bool OnInitDialog() override;
  void OnShown() override { FillUserProfiles(); }

 private:
  void AddRowOf(const XmlNode& user) override;
  void ShowSelected() override { FillUserProfiles(); }
  bool Edit(XmlNode& user) override;
  bool PrepareCopy(XmlNode& user) override;
  bool IsReserved(const QDWString& name) const override;
  void FillUserProfiles();
  void UpdateButtons();
  void OnGrant();
  void OnWithdraw();
};

class QDDlgAuthentifiedAnonymousTab : public QDDlgAuthentifiedTab {
 public:
  QDDlgAuthentifiedAnonymousTab(CWnd* parent, XmlDocument* security);
  bool OnInitDialog() override;
  void OnShown() override;

 private:
  XmlNode& Anonymous() const { return NodeOrNew(Root(), kAnonymousPath); }
  void OnEnabled();
  void OnGrant();
  void OnWithdraw();
};
