#pragma once

#include "administration/security/security_tabs.h"
#include "toolsmfc/keeps_changes.h"
#include "toolsmfc/tab_pages.h"

// Profiles, users, and access without a login. Its pages change the document of Security.xcfg and
// mark it dirty; the caller saves it after IDOK. The other two are only read.
class QDDlgAuthentifiedCfg : public KeepsChanges<CDialog> {
 public:
  QDDlgAuthentifiedCfg(CWnd* parent, XmlDocument* security, const XmlNode* comm_system,
                       const XmlDocument* calculated_variables);

  bool OnInitDialog() override;
  void OnSize(int, int) override { pages_.Place(); }

 private:
  // The pages complete a new document as they open, which alone is nothing to lose.
  bool HasChanges() const override { return Content() != first_content_; }
  std::string Content() const;
  void OnTabChange() { pages_.ShowSelected().OnShown(); }

  XmlDocument* const security_;
  std::string first_content_;
  const GuardedThings things_;
  TabPages<QDDlgAuthentifiedTab> pages_;
};

// Runs that dialog on the installation's file and saves it; true when it has changed.
bool EditSecurity(CWnd* parent);
