#include "user/security_manager.h"

#include <gtest/gtest.h>

#include "support/protected_password.h"
#include "user/built_in_users.h"
#include "user/security_testing.h"

namespace {

using Manager = QDSecurityManager;

bool MayAccess(const wchar_t* user, int type, const wchar_t* name) {
  const Manager::QDUser* const found = Manager::Get().User(user);
  return found != nullptr && Manager::Get().CanAccessResource({type, name}, *found);
}

}  // namespace

TEST(QDSecurityManager, GivesEachUserWhatItsProfilesHold) {
  const SecuredPlant plant;
  const struct {
    int type;
    const wchar_t* name;
    bool ana;  // Reader
    bool Ana;  // Reader and Operator
    bool system;
  } cases[] = {
      {Manager::kSystem, L"SYSTEM", true, true, true},
      {Manager::kDevice, L"2", true, true, false},
      {Manager::kDevice, L"Meter", true, true, false},
      {Manager::kDevice, L"meter", false, false, false},
      {Manager::kDevice, L"Relay", false, false, false},
      {Manager::kDevice, L"R$EVE", true, true, false},
      {Manager::kDevice, L"R$EVE_Boiler", true, true, false},
      {Manager::kDevice, L"R$EVENTS", false, false, false},
      {Manager::kDevice, L"R$SYS", true, true, false},
      {Manager::kDevice, L"R$CAL_Sums", true, true, false},
      {Manager::kDevice, L"R$CAL_Other", false, false, false},
      {Manager::kDeviceForce, L"Relay", false, true, false},
      {Manager::kDeviceForce, L"Meter", false, false, false},
      {Manager::kDeviceConfig, L"Link", false, true, false},
      {Manager::kEvent, L"Logger", false, true, false},
      {Manager::kEvent, L"Variables", false, false, false},
      {Manager::kScreen, L"s", false, true, false},
      {Manager::kForce, L"s", false, true, false},
      {Manager::kReport, L"r", false, true, false},
      {Manager::kReport, L"s", false, false, false},
      {0, L"", false, false, false},
  };
  for (const auto& c : cases) {
    const std::string what = std::to_string(c.type) + " " + WideToUtf8(c.name);
    EXPECT_EQ(MayAccess(L"ana", c.type, c.name), c.ana) << what;
    EXPECT_EQ(MayAccess(L"Ana", c.type, c.name), c.Ana) << what;
    EXPECT_EQ(MayAccess(kSystemUserName, c.type, c.name), c.system) << what;
    EXPECT_FALSE(MayAccess(L"idle", c.type, c.name)) << "a user without profiles cannot log in";
    EXPECT_FALSE(MayAccess(UnauthenticatedUserName, c.type, c.name));
  }
}

TEST(QDSecurityManager, ReadsProtectedPasswords) {
  SecuredPlant plant;
  EXPECT_STREQ(Manager::Get().User(L"ana")->Password(), L"pw");
  EXPECT_GE(Manager::Get().User(L"foreign")->Password().GetLength(), 25) << "matches nothing";
  QDWString stored;
  ASSERT_TRUE(ProtectPassword("s3same", stored));
  plant.Secure("<Profiles><P><Name>P</Name><Resources/></P></Profiles><Users>" +
               SecuredPlant::User("ana", WideToUtf8(stored.Text()), {"P"}) + "</Users>");
  EXPECT_STREQ(Manager::Get().User(L"ana")->Password(), L"s3same");
}

TEST(QDSecurityManager, SharesTheRightsOfEverybody) {
  SecuredPlant plant;
  const std::string profiles =
      "<Profiles><P><Name>Open</Name><Resources><R><Type>Report</Type><Id>r</Id></R></Resources>"
      "</P></Profiles><Users>" +
      SecuredPlant::User("guest", "x", {}) + "</Users>";
  const struct {
    const char* enabled;
    const char* profile;
    bool is_open;
  } cases[] = {{"T", "Open", true}, {"t", "Open", false}, {"T", "Other", false}};
  for (const auto& c : cases) {
    plant.Secure(profiles + "<NoAuthenticatedUser><Enabled>" + c.enabled +
                 "</Enabled><Profiles><P><Name>" + c.profile +
                 "</Name></P></Profiles></NoAuthenticatedUser>");
    EXPECT_EQ(MayAccess(UnauthenticatedUserName, Manager::kReport, L"r"), c.is_open);
    EXPECT_EQ(MayAccess(L"guest", Manager::kReport, L"r"), c.is_open);
  }
}

TEST(QDSecurityManager, WithoutAFileOnlyTheSystemUserHasRights) {
  SecuredPlant plant;
  DeleteFileW(L"C:\\Cfg\\Security.xcfg");
  EXPECT_TRUE(Manager::Get().SetEnabled(true));
  EXPECT_EQ(Manager::Get().User(L"ana"), nullptr);
  EXPECT_TRUE(MayAccess(kSystemUserName, Manager::kSystem, L"SYSTEM"));
  EXPECT_EQ(SystemUserPassword().GetLength(), 25);
}

TEST(QDSecurityManager, GrantsEverythingWhileItIsOff) {
  const SecuredPlant plant;
  const Manager::QDUser nobody(L"nobody", L"", {});
  EXPECT_FALSE(Manager::Get().CanAccessResource({Manager::kReport, L"r"}, nobody));
  EXPECT_FALSE(Manager::Get().SetEnabled(false));
  EXPECT_TRUE(Manager::Get().CanAccessResource({Manager::kReport, L"r"}, nobody));
}
