#include "fuzz/fuzz.h"
#include "user/built_in_users.h"
#include "user/security_testing.h"

// Whatever Security.xcfg holds, the program's own user has its right and no other.
TEST(Fuzz, Security) {
  const SecuredPlant plant;
  ThrowAt(
      [&](std::string_view bytes) {
        plant.root.Write(L"C:\\Cfg\\Security.xcfg", bytes);
        QDSecurityManager& manager = QDSecurityManager::Get();
        manager.SetEnabled(true);
        const QDSecurityManager::QDUser* const system = manager.User(kSystemUserName);
        ASSERT_TRUE(system);
        EXPECT_TRUE(system->CanAccessResource({QDSecurityManager::kSystem, L"SYSTEM"}));
      },
      {plant.root.Read(L"C:\\Cfg\\Security.xcfg")});
}
