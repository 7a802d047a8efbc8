#include "core/driver_services.h"

#include <gtest/gtest.h>

#include "testing/idle_driver.h"

namespace {

class Meter : public IdleDriver {
  RUNTIME_CLASS_OF(Meter, QDDriver)
  const wchar_t* Class() const override { return L"Meter"; }
};

class BetterMeter : public Meter {
  RUNTIME_CLASS_OF(BetterMeter, Meter)
};

class Unknown : public Meter {
  RUNTIME_CLASS_OF(Unknown, Meter)
};

TEST(QDDriverServices, AsksTheVeryClassOfTheDriver) {
  const auto yes = [](CWnd*, QDDriver*) { return true; };
  const auto no = [](CWnd*, QDDriver*) { return false; };
  const auto viewer = [](QDDriver* driver, QDString& xml, QDWString& type, void*) {
    xml = "<varsViewer/>";
    type = driver->Class();
    return true;
  };
  const QDDriverServices::TestEntries only_mine;
  ASSERT_TRUE(QDDriverServices::Add(Meter::GetThisClass(), yes, nullptr, nullptr));
  ASSERT_TRUE(QDDriverServices::Add(Meter::GetThisClass(), no, nullptr, nullptr));
  ASSERT_TRUE(QDDriverServices::Add(BetterMeter::GetThisClass(), no, nullptr, nullptr));
  EXPECT_TRUE(QDDriverServices::AddDeviceVarsViewer(Meter::GetThisClass(), viewer));
  EXPECT_FALSE(QDDriverServices::AddDeviceVarsViewer(Unknown::GetThisClass(), viewer));

  Meter meter;
  BetterMeter better;
  Unknown unknown;
  QDString xml;
  QDWString type;
  QDDriverServices::Selection selection;
  EXPECT_TRUE(QDDriverServices::ShowOptionsDlg(nullptr, &meter));  // the first entry counts
  EXPECT_TRUE(QDDriverServices::ProcessHttpDeviceVarsViewer(&meter, xml, type, nullptr));
  EXPECT_EQ(type, L"Meter");
  EXPECT_FALSE(QDDriverServices::SelectVarDlg(nullptr, &meter, selection, -1, 1));
  EXPECT_FALSE(QDDriverServices::ShowOptionsDlg(nullptr, &better));
  EXPECT_FALSE(QDDriverServices::ProcessHttpDeviceVarsViewer(&better, xml, type, nullptr));
  EXPECT_FALSE(QDDriverServices::ShowOptionsDlg(nullptr, &unknown));
  EXPECT_EQ(QDDriverServices::CreateChildOptionsDlg(nullptr, &unknown), nullptr);

  int more = 0;
  while (QDDriverServices::Add(Unknown::GetThisClass(), nullptr, nullptr, nullptr)) ++more;
  EXPECT_EQ(more, 63);
}

}  // namespace
