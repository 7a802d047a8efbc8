#include "administration/security/security_dialog.h"

#include "core/main_cfg.h"
#include "core/ui/edited_document.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_writer.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kPages = 5270 };

constexpr Control kControls[] = {
    {kPages, kTabs},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{560, 290}, kSizingFrame, kControls, Text(878)};
constexpr SIZE kSmallest{750, 400};

}  // namespace

QDDlgAuthentifiedCfg::QDDlgAuthentifiedCfg(CWnd* parent, XmlDocument* security,
                                           const XmlNode* comm_system,
                                           const XmlDocument* calculated_variables)
    : KeepsChanges(kDialog, parent),
      security_(security),
      things_{comm_system, calculated_variables} {
  OnSelect(kPages, &QDDlgAuthentifiedCfg::OnTabChange);
}

bool QDDlgAuthentifiedCfg::OnInitDialog() {
  CTabCtrl& tabs = Item<CTabCtrl>(kPages);
  tabs.SetImageList(Pictures({129, 133, 132}, CBitmap::Load(129).Height()));
  pages_.Add(tabs, QDLoadString(879), 0,
             std::make_unique<QDDlgAuthentifiedProfileTab>(this, security_, things_));
  pages_.Add(tabs, QDLoadString(880), 1,
             std::make_unique<QDDlgAuthentifiedUserTab>(this, security_));
  pages_.Add(tabs, QDLoadString(889), 2,
             std::make_unique<QDDlgAuthentifiedAnonymousTab>(this, security_));
  Arrange(*this, Column{Put(kPages), OkCancel()});
  SetMinimumSize(kSmallest);
  pages_.ShowSelected();
  first_content_ = Content();
  return true;
}

std::string QDDlgAuthentifiedCfg::Content() const {
  XmlWriter writer;
  writer.Write(*security_->Root());
  return std::string(writer.Bytes());
}

bool EditSecurity(CWnd* parent) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  XmlDocument security;
  if (!LoadForEditing(parent, security, setup.CfgFile(L"Security.xcfg"), L"main")) return false;
  if (security.Root()->Size() == 0) security.Root()->SetValue(L"Version", kProgramVersion);
  for (const wchar_t* path : {kProfilesPath, kUsersPath, kAnonymousPath}) {
    NodeOrNew(*security.Root(), path);
  }
  XmlDocument calculated;
  if (!LoadForEditing(parent, calculated, setup.CfgFile(L"default.xcal"), L"variablesGroups")) {
    return false;
  }
  const XmlNode* devices = QDMainCfg::Get().Node(L"CommSystem");
  bool has_changed = false;
  const auto edit = [&] {
    return QDDlgAuthentifiedCfg(parent, &security, devices, &calculated).DoModal();
  };
  const auto store = [&](CWnd* asker) {
    has_changed = security.Dirty();
    return !has_changed || SaveEdited(asker, security);
  };
  return EditUntilStored(parent, edit, store) && has_changed;
}
