#pragma once

#include "administration/security/security_tabs.h"
#include "toolsmfc/tab_pages.h"

// Profiles, users, and access without a login. Its pages change the document of Security.xcfg and
// mark it dirty; the caller saves it after IDOK. The other two are only read.
class QDDlgAuthentifiedCfg : public CDialog {
 public:
  QDDlgAuthentifiedCfg(CWnd* parent, XmlDocument* security, const XmlNode* comm_system,
                       const XmlDocument* calculated_variables);

  bool OnInitDialog() override;
  void OnSize(int, int) override { pages_.Place(); }

 private:
  void OnTabChange() { pages_.ShowSelected().OnShown(); }

  XmlDocument* const security_;
  const GuardedThings things_;
  TabPages<QDDlgAuthentifiedTab> pages_;
};

// Runs that dialog on the installation's file and saves it; true when it has changed.
bool EditSecurity(CWnd* parent);
