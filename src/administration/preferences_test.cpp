#include "administration/list_testing.h"
#include "administration/preferences_dialog.h"
#include "administration/smtp_dialog.h"
#include "core/main_cfg.h"
#include "deviceconfig/setup_testing.h"
#include "platform/ui/controls.h"
#include "platform/ui/store_on_ok.h"
#include "support/protected_password.h"
#include "testing/logged_texts.h"
#include "testing/mail_server.h"
#include "tools/stored_password.h"

namespace {

enum { kLanguage = 5201, kPort = 5205, kAuthentication = 5207, kSecurity, kPasswordActive = 5210 };
enum { kPassword = 5212, kAgain = 5214, kStartScreen, kMail = 5219 };
enum { kFeedActive = 5223, kFeedAddress = 5225, kFeedItems = 5227 };
enum {
  kFrom = 6051,
  kServer = 6053,
  kLogin,
  kUser = 6056,
  kSecret = 6058,
  kSecretAgain = 6060,
  kTest
};

class Preferences : public SetupTest {
 protected:
  Preferences() {
    root_.Write(L"..\\lng\\merdan.lng", "es x Espa\xF1ol 10\nfr x French 12\nen x English 9\n");
    for (const wchar_t* code : {L"en", L"es"}) {
      root_.Write(Format(L"..\\lng\\merdan.%s.stc", code).c_str(), "");
    }
    UserSettings().WriteString(L"Language", L"en");
    Store("<HTTP><Port>8080</Port></HTTP>");
    configuration_.Create(L"main");
  }
  void Store(const std::string& keys) {
    ASSERT_TRUE(node_.Parse(("<Preferences>" + keys + "</Preferences>").c_str()));
  }
  int Edit() {
    CDlgPreferences dialog(nullptr, node_.Root());
    const int result = dialog.DoModal();
    changes_ = dialog.Changed();
    return result;
  }

  QDMainCfg configuration_;
  XmlDocument node_;
  CDlgPreferences::Changes changes_;
};

TEST_F(Preferences, RefuseWhatCannotWork) {
  const struct {
    int field;
    const wchar_t* text;
    int message;
  } cases[] = {
      {kPort, L"", 589},         {kPort, L"1024", 32398},    {kPort, L"65536", 32398},
      {kFeedItems, L"0", 34446}, {kFeedAddress, L"", 34447}, {kPassword, L"a b", 795},
      {kAgain, L"other", 584},
  };
  Store("<RSS><active>T</active></RSS><EditionPassword><Active>T</Active></EditionPassword>");
  for (const auto& c : cases) {
    ui::Script script;
    script.On<CDlgPreferences>(Enters({{c.field, c.text}}))
        .OnMessage(c.message)
        .On<CDlgPreferences>(Clicks(IDCANCEL));
    EXPECT_EQ(Edit(), IDCANCEL);
  }
}

TEST_F(Preferences, TellWhatHasChanged) {
  root_.Write(L"..\\Cfg\\1.Yard.XSCN", "");
  root_.Write(L"..\\Cfg\\2.hall.XSCN", "");
  ui::Script script;
  script.On<CDlgPreferences>(Clicks(IDOK));
  EXPECT_EQ(Edit(), IDCANCEL);

  script.On<CDlgPreferences>([](ui::User& user) {
    EXPECT_EQ(user.Window().Item<CComboBox>(kLanguage).GetCount(), 2);
    user.Pick(kLanguage, L"Español"), user.Pick(kStartScreen, 1), user.Click(kFeedActive);
    user.Click(kPasswordActive), user.Click(IDOK);  // without a password it stays off
  });
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_TRUE(changes_.rssChanged && changes_.languageChanged);
  EXPECT_FALSE(changes_.portChanged || changes_.smtpChanged || changes_.systemEventsChanged);
  EXPECT_EQ(changes_.language, L"es");
  EXPECT_EQ(XmlOf(node_.Root()),
            "<Preferences><HTTP><Port>8080</Port></HTTP><Client><ActiveMenu>T</ActiveMenu></Client>"
            "<Authentication>F</Authentication><SaveSystemEvents>F</SaveSystemEvents>"
            "<EditionPassword><Active>F</Active><Password></Password></EditionPassword>"
            "<RSS><active>T</active><url>127.0.0.1</url><items>10</items></RSS>"
            "<StartScreen>hall</StartScreen></Preferences>");

  _wremove(L"..\\lng\\merdan.lng");  // an empty list is no change
  script.On<CDlgPreferences>(Clicks(IDOK));
  EXPECT_EQ(Edit(), IDCANCEL);

  node_.Root()->SetValue(L"StartScreen", L"hal");  // is gone, whatever others are called
  script.On<CDlgPreferences>(Clicks(IDOK));
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(node_.Value(L"StartScreen"), L"");
}

TEST_F(Preferences, AreStoredByASecondOkWhenTheFirstFailed) {
  int tries = 0;
  const ui::StoreOnOk scope([&](CDialog&) { return ++tries == 2; });
  ui::Script script;
  script.On<CDlgPreferences>(Enters({{kPort, L"8081"}})).On<CDlgPreferences>(Clicks(IDOK));
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_TRUE(changes_.portChanged);
}

TEST_F(Preferences, AskBeforeTheyAreLost) {
  Store("");
  ui::Script script;
  script.On<CDlgPreferences>([](ui::User& user) { user.Close(); });
  EXPECT_EQ(Edit(), IDCANCEL);

  script.On<CDlgPreferences>([](ui::User& user) { user.Click(kMail), user.Close(); })
      .On<CDlgPreferencesSmtp>(Enters({{kFrom, L"plant@example.org"}, {kServer, L"mail"}}))
      .OnMessage(32472, IDYES);
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(node_.Value(L"SMTP/Server"), L"mail");

  script.On<CDlgPreferences>([](ui::User& user) { user.Click(kAuthentication), user.Close(); })
      .OnMessage(32472, IDYES);
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(node_.Value(L"Authentication"), L"T");
}

TEST_F(Preferences, ProtectThePasswordOfTheEditMode) {
  QDWString scrambled = L"Secret1";
  EncodePassword(scrambled);
  Store("<EditionPassword><Active>T</Active><Password>" + WideToUtf8(scrambled.View()) +
        "</Password></EditionPassword>");
  ui::Script script;
  script.On<CDlgPreferences>([](ui::User& user) { user.Click(kPasswordActive), user.Click(IDOK); });
  EXPECT_EQ(Edit(), IDOK);
  const QDWString stored = node_.Value(L"EditionPassword/Password");
  EXPECT_EQ(node_.Value(L"EditionPassword/Active"), L"F");
  EXPECT_TRUE(IsProtectedPassword(stored));
  EXPECT_EQ(ReadEditionPassword(stored), QDWString(L"Secret1"));
}

TEST_F(Preferences, SendATestMailAndKeepItsPasswordProtected) {
  MailServer server;
  ASSERT_TRUE(server.Start("LOGIN"));
  XmlNode* smtp = &NodeOrNew(*node_.Root(), L"SMTP");
  const auto test_with = [](const wchar_t* password) {
    return [password](ui::User& user) {
      user.Type(kSecret, password), user.Type(kSecretAgain, password), user.Click(kTest);
    };
  };
  ui::Script script(60000);
  script
      .On<CDlgPreferencesSmtp>([](ui::User& user) {
        user.Type(kFrom, L"plant@example.org"), user.Type(kServer, L"127.0.0.1");
        user.Click(kLogin), user.Type(kUser, L"plant"), user.Click(kTest);
      })
      .OnMessage(33061)
      .On<CDlgPreferencesSmtp>(test_with(L"wrong"))
      .OnMessage(34150)
      .On<CDlgPreferencesSmtp>(test_with(L"secret"))
      .OnMessage(34149)
      .On<CDlgPreferencesSmtp>(Clicks(IDOK));
  EXPECT_EQ(CDlgPreferencesSmtp(nullptr, smtp, server.port).DoModal(), IDOK);
  EXPECT_TRUE(LoggedTexts(root_).starts_with("The test mail has not been sent: 535 "));
  EXPECT_NE(server.Received().find("LOGIN accepted\nplant@example.org|"), std::string::npos);
  EXPECT_TRUE(IsProtectedPassword(smtp->Value(L"Password")));
  EXPECT_EQ(QDMeridaneSetup::UnprotectSmtpPassword(smtp->Value(L"Password")), "secret");

  script.On<CDlgPreferencesSmtp>(Clicks(IDOK));
  EXPECT_EQ(CDlgPreferencesSmtp(nullptr, smtp).DoModal(), IDCANCEL);

  script.On<CDlgPreferences>(Clicks(kMail))
      .On<CDlgPreferencesSmtp>([](ui::User& user) { user.Click(kLogin), user.Click(IDOK); })
      .On<CDlgPreferences>(Clicks(IDOK));
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_TRUE(changes_.smtpChanged);
  EXPECT_FALSE(smtp->Node(L"User") || smtp->Node(L"Password"));
}

TEST_F(Preferences, Walk) {
  Store("<Authentication>T</Authentication>");
  Configure(Parent("COM_RS", "Bus", "", Child("Arvel", "Main", 1) + Child("Tamrik", "Pump", 2)));
  static_cast<XmlDocument&>(configuration_) = plant_;
  root_.Write(L"..\\Cfg\\Security.xcfg",
              "<main><Security><Profiles><Profile><Name>Watch</Name><Resources><Resource><Type>"
              "Device</Type><Id>id Main</Id></Resource></Resources></Profile></Profiles><Users>"
              "<User><Name>ann</Name></User></Users></Security></main>");
  const auto open = [this] { Edit(); };
  const auto on_tab = [](int tab, int button) {
    return [=](ui::User& user) { user.Pick(5270, tab), user.AtPageOf(button).Click(button); };
  };
  ui::Walk({
      {"preferences", open},
      {"mail", open, {kMail}},
      {"security", open, {kSecurity}},
      {"profile", open, {kSecurity, on_tab(0, 5283)}},
      {"user", open, {kSecurity, on_tab(1, 5302)}},
      {"user profiles", open, {kSecurity, on_tab(1, 5307)}},
  });
}

}  // namespace
