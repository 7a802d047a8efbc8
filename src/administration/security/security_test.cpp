#include "administration/list_testing.h"
#include "administration/security/profile_dialog.h"
#include "administration/security/security_dialog.h"
#include "administration/security/user_dialogs.h"
#include "core/main_cfg.h"
#include "deviceconfig/setup_testing.h"
#include "support/protected_password.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/xml_clipboard.h"

namespace {

constexpr wchar_t kFile[] = L"..\\Cfg\\Security.xcfg";

enum {
  kTabs = 5270,
  kProfiles = 5281,
  kAddProfile,
  kChangeProfile,
  kRemoveProfiles,
  kRights = 5286
};
enum { kUsers = 5301, kAddUser, kChangeUser, kGrants = 5306, kGrant, kWithdraw };
enum { kName = 5321, kDescription = 5325, kPassword = 5328, kAgain = 5330 };
enum { kProfileName = 5009, kProfileTabs = 5629 };

std::string Grants(std::initializer_list<const char*> names) {
  std::string text;
  for (const char* name : names) text += Format("<Profile><Name>%s</Name></Profile>", name);
  return "<Profiles>" + text + "</Profiles>";
}

std::string Right(const char* type, const char* id) {
  return Format("<Resource><Type>%s</Type><Id>%s</Id></Resource>", type, id);
}

// A step on a page of the security dialog, that of the list.
auto OnPage(int list, std::function<void(ui::User&)> deeds) {
  return [list, deeds = std::move(deeds)](ui::User& user) {
    user.Pick(kTabs, list == kProfiles ? 0 : list == kUsers ? 1 : 2);
    ui::User page = user.AtPageOf(list);
    deeds(page);
  };
}

class Security : public SetupTest {
 protected:
  Security() {
    Configure(Parent("COM_RS", "Bus", "", Child("Arvel", "Main", 1) + Child("GMODBUS", "Plc", 2)));
    static_cast<XmlDocument&>(configuration_) = plant_;
    root_.Write(L"..\\Cfg\\s1.Hall.v2.XSCN", "");
    root_.Write(L"..\\Cfg\\12.Energy.XRPT", "");
    root_.Write(L"..\\Cfg\\default.xcal",
                "<variablesGroups><variablesGroup><id>g</id><name>Sums</name></variablesGroup>"
                "</variablesGroups>");
    root_.Write(kFile, "<main><Security><Profiles><Profile><Name>Watch</Name><Resources>" +
                           Right("Special", "SystemEvents") + Right("Device", "gone") +
                           Right("Report", "12") + Right("Event", "actived") +
                           Right("Event", "Logger") + Right("CalculatedVariables", "g") +
                           Right("Force", "s1") + Right("Force", "s1") +
                           "</Resources></Profile><Profile><Name>Work</Name></Profile></Profiles>"
                           "<Users><User><Name>ann</Name><Password>clear1</Password>" +
                           Grants({"Watch", "Work"}) +
                           "</User></Users><NoAuthenticatedUser><Enabled>T</Enabled>" +
                           Grants({"Watch"}) + "</NoAuthenticatedUser></Security></main>");
  }

  // Runs the dialog, presses its OK after the script's steps, and reads the file.
  bool Edit() {
    script_.On<QDDlgAuthentifiedCfg>(Clicks(IDOK));
    const bool changed = EditSecurity(nullptr);
    EXPECT_TRUE(saved_.Load(kFile));
    return changed;
  }
  std::string PasswordOf(const wchar_t* user) const {
    QDString password;
    const QDWString stored =
        saved_.Root()->NodeV(L"Security/Users/User?Name=%s?", user)->Value(L"Password");
    return IsProtectedPassword(stored) && UnprotectPassword(stored, password) ? password.Text()
                                                                              : "?";
  }

  QDMainCfg configuration_;
  XmlDocument saved_;
  ui::Script script_;
};

TEST_F(Security, RebuildsAProfilesRightsAndCarriesItsNameToAllWhoHaveIt) {
  script_.On<QDDlgAuthentifiedCfg>(OnPage(kProfiles, Clicks(kChangeProfile)))
      .On<QDDlgAuthentifiedProfileSetup>(Clicks(IDOK));
  EXPECT_FALSE(Edit());

  script_
      .On<QDDlgAuthentifiedCfg>(
          OnPage(kProfiles,
                 [](ui::User& page) {
                   EXPECT_EQ(page.Window().Item<CListCtrl>(kRights).GetItemCount(), 5);
                   EXPECT_NE(Rows(page, kRights).find("Hall.v2 "), std::string::npos);
                   page.Click(kChangeProfile);
                 }))
      .On<QDDlgAuthentifiedProfileSetup>(Enters({{kProfileName, L"WORK"}}))
      .OnMessage(895)
      .On<QDDlgAuthentifiedProfileSetup>([](ui::User& user) {
        ui::User devices = user.AtPageOf(5650);
        devices.DoubleClick(5666, 1), devices.DoubleClick(5666, 0);
        devices.Pick(5650, 1), devices.Pick(5667, 0), devices.Click(5658);
        user.Pick(kProfileTabs, 2);
        user.AtPageOf(5692).DoubleClick(5692, 0);
        user.Type(kProfileName, L"Guard"), user.Click(IDOK);
      });
  ASSERT_TRUE(Edit());
  EXPECT_EQ(XmlOf(saved_.Node(L"Security/Profiles/Profile?Name=Guard?/Resources")),
            "<Resources>" + Right("Device", "id Plc") + Right("Device", "id Main") +
                Right("DeviceForce", "id Main") + Right("Force", "s1") + Right("Event", "Logger") +
                Right("CalculatedVariables", "g") + Right("Special", "SystemEvents") +
                "</Resources>");
  EXPECT_EQ(XmlOf(saved_.Node(L"Security/Users/User/Profiles")), Grants({"Guard", "Work"}));
  EXPECT_EQ(XmlOf(saved_.Node(L"Security/NoAuthenticatedUser/Profiles")), Grants({"Guard"}));

  script_.On<QDDlgAuthentifiedCfg>(OnPage(kProfiles, Clicks(kRemoveProfiles)))
      .OnMessage(896, IDYES);
  ASSERT_TRUE(Edit());
  EXPECT_EQ(root_.Read(kFile).find("Guard"), std::string::npos);
}

TEST_F(Security, RefusesNamesAndPasswordsThatCannotServe) {
  const struct {
    const wchar_t *name, *password, *again;
    int message;
  } cases[] = {
      {L"", L"", L"", 905},        {L"a b", L"", L"", 34745},
      {L"ann", L"", L"", 906},     {L"anonymous", L"", L"", 906},
      {L"Ann", L"x", L"y", 584},   {L"MeridaneSystemUser", L"", L"", 906},
      {L"Ann", L"é", L"é", 34746}, {L"Ann", L"thirteenUnits", L"thirteenUnits", 64814},
  };
  script_.On<QDDlgAuthentifiedCfg>(OnPage(kUsers, Clicks(kAddUser)));
  for (const auto& c : cases) {
    script_.On<QDDlgAuthentifiedUserAdd>(
        Enters({{kName, c.name}, {kPassword, c.password}, {kAgain, c.again}}));
    script_.OnMessage(c.message);
  }
  script_.On<QDDlgAuthentifiedUserAdd>(Enters({{kPassword, L"open7"}, {kAgain, L"open7"}}));
  ASSERT_TRUE(Edit());
  EXPECT_EQ(PasswordOf(L"Ann"), "open7");

  // Empty fields keep it.
  script_
      .On<QDDlgAuthentifiedCfg>(
          OnPage(kUsers,
                 [](ui::User& page) {
                   page.DoubleClick(kUsers,
                                    page.Window().Item<CListCtrl>(kUsers).GetItemText(0) != L"Ann");
                 }))
      .On<QDDlgAuthentifiedUserAdd>(Enters({{kName, L"Bea"}}));
  ASSERT_TRUE(Edit());
  EXPECT_EQ(PasswordOf(L"Bea"), "open7");
}

TEST_F(Security, GrantsAndWithdrawsProfiles) {
  script_
      .On<QDDlgAuthentifiedCfg>(
          OnPage(kUsers, [](ui::User& page) { page.Pick(kGrants, 0), page.Click(kWithdraw); }))
      .On<CDialog>(Clicks(IDYES))
      .On<QDDlgAuthentifiedCfg>(OnPage(5351, Clicks(5352)))
      .On<QDDlgAuthentifiedUserAddProfile>([](ui::User& user) {
        EXPECT_EQ(Rows(user, 5329), "Work|");
        user.Pick(5329, 0), user.Click(IDOK);
      })
      .On<QDDlgAuthentifiedCfg>(OnPage(5351, [](ui::User& page) {
        EXPECT_EQ(Rows(page, 5351), "Work|Watch|");
        page.Click(5350);
        page.Window().GetParent()->PostMessage(WM_COMMAND, IDOK);
      }));
  ASSERT_TRUE(EditSecurity(nullptr));
  ASSERT_TRUE(saved_.Load(kFile));
  EXPECT_EQ(XmlOf(saved_.Node(L"Security/Users/User/Profiles")), Grants({"Work"}));
  EXPECT_EQ(XmlOf(saved_.Node(L"Security/NoAuthenticatedUser")),
            "<NoAuthenticatedUser><Enabled>F</Enabled>" + Grants({"Watch", "Work"}) +
                "</NoAuthenticatedUser>");
}

TEST_F(Security, CopiesUsersWithoutShowingTheirPasswords) {
  script_.On<QDDlgAuthentifiedCfg>([](ui::User& user) {
    user.Pick(kTabs, 1);
    ui::User page = user.AtPageOf(kUsers);
    page.Pick(kUsers, 0), PressIn(page, kUsers, 'C', MK_CONTROL);
    XmlDocument copied;
    ASSERT_TRUE(GetXmlFromClipboard(L"authentifiedUserClipboard", copied));
    EXPECT_EQ(XmlOf(copied.Root()).find("clear1"), std::string::npos);
    for (const wchar_t* name : {L"ANN", L"Anonymous", L""}) {
      copied.Root()->NewChild(L"User")->SetValue(L"Name", name);
    }
    PutXmlToClipboard(*copied.Root());
    PressIn(page, kUsers, 'V', MK_CONTROL);
    user.Click(IDOK);
  });
  ASSERT_TRUE(EditSecurity(nullptr));
  ASSERT_TRUE(saved_.Load(kFile));
  std::wstring names;
  for (const XmlNode* user : ChildrenAt(saved_.Root(), kUsersPath)) {
    names += Format(L"%s ", user->Value(L"Name").Text());
  }
  EXPECT_EQ(names, L"ann ann_1 ANN_2 Anonymous_1 ");
  EXPECT_EQ(PasswordOf(L"ann_1"), "clear1");
}

TEST_F(Security, KeepsADamagedFile) {
  root_.Write(kFile, "<main><Security><Users>");
  script_.OnMessage(61700);
  EXPECT_TRUE(Edit());
  EXPECT_EQ(saved_.Value(L"Security/NoAuthenticatedUser/Enabled"), L"F");
  EXPECT_EQ(root_.Read(L"..\\Cfg\\Security.xcfg.1"), "<main><Security><Users>");
}

}  // namespace
