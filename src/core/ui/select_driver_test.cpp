#include "core/ui/select_driver.h"

#include "core/driver_services.h"
#include "core/ui/select_hour_type.h"
#include "driversupport/locked_driver.h"
#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/walk.h"
#include "support/discriminator_index.h"
#include "toolsmfc/layout.h"
#include "user/internal_requests.h"
#include "web/plant_testing.h"

namespace {

using Selection = QDDriverServices::Selection;
using ui::User;

// What the model's dialog was given, and what it answers in turn; nothing is Cancel.
Selection given;
int given_flags = 0;
std::list<std::optional<Selection>> answers;

bool ModelDialog(CWnd*, QDDriver*, Selection& selection, int flags, int) {
  given = selection;
  given_flags = flags;
  const std::optional<Selection> answer = answers.front();
  answers.pop_front();
  selection = answer.value_or(Selection());
  return answer.has_value();
}

std::string Joined(const Selection& names) {
  std::string text;
  for (const QDWString& name : names) text += WideToUtf8(name.View()) + " ";
  return text;
}

// The devices "D1" and "Relay", whose counter V can be split by the tariffs "A" and "Summer".
class DeviceSelection : public testing::Test {
 protected:
  DeviceSelection() {
    QDLayout::SetupMetrics();
    plant_.setup.SetVersion(0);
    plant_.setup.SetHttpServerPort(plant_.server.server.Port());
    for (const wchar_t* file : {L"C:\\Cfg\\Summer.XDCT", L"C:\\Cfg\\A.XDCT"}) {
      plant_.root.Write(file,
                        "<main><hourTypes><hour><name>Valley</name></hour>"
                        "<hour><name>Peak</name></hour></hourTypes></main>");
    }
    QDDriverServices::Add(LockedDriver(L"D1")->GetRuntimeClass(), nullptr, &ModelDialog, nullptr);
  }
  ~DeviceSelection() override { CancelClientManager(nullptr); }

  // The group "A & co" holds both.
  static void OpenGroup(User& user) {
    auto& groups = user.Window().Item<CTreeCtrl>(QDSelectDriver::kGroups);
    user.PickNode(QDSelectDriver::kGroups, groups.GetChildItem(groups.GetRootItem()));
  }

  const QDDriverServices::TestEntries dialogs_;
  WebPlant plant_{"D1"};
};

TEST(QDSelectDriver, AsksForEachKindByItsWord) {
  const std::pair<int, const char*> cases[] = {
      {-1, "?type=ALL"},
      {0, ""},
      {0x8, "?type=FORCED"},
      {0x42, "?type=DISCRIMINABLE?type=LOGGER?type=GSTD"},
      {0x1020, "?type=REPORT?type=LOGGER"},
  };
  for (const auto& [flags, expected] : cases) {
    QDString parameters = "old";
    QDSelectDriver::FlagToParam(flags, parameters);
    EXPECT_STREQ(parameters, expected);
  }
}

TEST_F(DeviceSelection, Walk) {
  QDWString device;
  Selection selection;
  const auto hour_types = [&] {
    answers = {Selection{L"D1.V"}};
    QDSelectDriver::SelectVar(nullptr, L"Summer.XDCT:D1", selection, 0x42, 1);
  };
  for (const wchar_t* tariff : {L"A.XDCT", L"Summer.XDCT"}) CreateDiscriminatorIndex(tariff);
  ui::Walk({{"device selection", [&] { QDSelectDriver::Select(nullptr, device, 0x42); }},
            {"hour type selection", hour_types}});
}

TEST_F(DeviceSelection, GivesTheDeviceWithTheChosenTariff) {
  const std::pair<int, const wchar_t*> cases[] = {
      {0, L"D1"}, {1, L"A.XDCT:D1"}, {2, L"Summer.XDCT:D1"}};
  for (const auto& [entry, expected] : cases) {
    ui::Script script;
    script.On<QDSelectDriver>([entry = entry](User& user) {
      OpenGroup(user);
      EXPECT_FALSE(user.Window().GetDlgItem(IDOK)->IsWindowEnabled());
      user.Pick(QDSelectDriver::kDevices, L"D1");
      user.Pick(QDSelectDriver::kDiscriminators, entry);
      user.Click(IDOK);
    });
    QDWString device;
    EXPECT_TRUE(QDSelectDriver::Select(nullptr, device, 0x42));
    EXPECT_STREQ(device, expected);
  }
}

TEST_F(DeviceSelection, LeavesOutTheExcludedAndTheTariffsWhenSeveralAreChosen) {
  ui::Script script;
  script.On<QDSelectDriver>([](User& user, QDSelectDriver& dialog) {
    OpenGroup(user);
    EXPECT_EQ(dialog.Item<CListCtrl>(QDSelectDriver::kDevices).GetItemCount(), 1);
    EXPECT_FALSE(dialog.GetDlgItem(QDSelectDriver::kDiscriminators)->IsWindowVisible());
    user.DoubleClick(QDSelectDriver::kDevices, 0);
  });
  const QDSelectDriver::Names excluded{L"D1"};
  QDSelectDriver::Names chosen;
  EXPECT_TRUE(QDSelectDriver::SelectMultiDriver(nullptr, chosen, nullptr, &excluded));
  EXPECT_EQ(chosen, QDSelectDriver::Names{L"Relay"});
}

TEST_F(DeviceSelection, TranslatesBetweenPlainAndFilteredNames) {
  const Selection both{L"Summer.XDCT@Peak:D1.V", L"Summer.XDCT@Valley:D1.V"};
  const struct {
    const wchar_t* device;
    Selection before;
    const char *given, *after;
  } cases[] = {
      {L"Summer.XDCT:D1", {}, "", "Summer.XDCT@Valley:D1.V Summer.XDCT@Peak:D1.V D1.Out "},
      {L"Summer.XDCT:D1",
       {both.front(), L"Relay.Out", L"D1.Gone", L"D1.Out"},
       "D1.Out ",
       "Summer.XDCT@Valley:D1.V D1.Out "},
      {L"Summer.XDCT:D1", both, "D1.V ", "D1.Out "},
      {L"A.XDCT:D1", both, "", "A.XDCT@Valley:D1.V A.XDCT@Peak:D1.V D1.Out "},
      {L"Summer.xdct:D1", {L"Relay.V"}, "Relay.V ", "D1.V D1.Out "},
      {L"Missing.XDCT:D1", {}, "", "D1.V D1.Out "},
  };
  for (const auto& c : cases) {
    answers = {Selection{L"D1.V", L"D1.Out"}};
    Selection selection = c.before;
    EXPECT_TRUE(QDSelectDriver::SelectVar(nullptr, c.device, selection, 0x42, 5));
    EXPECT_EQ(Joined(given), c.given);
    EXPECT_EQ(Joined(selection), c.after);
  }
}

TEST_F(DeviceSelection, AsksForTheHourTypeOfASingleVariable) {
  answers = {Selection{L"D1.Out"}, Selection{L"D1.V"}};
  Selection selection;
  EXPECT_TRUE(QDSelectDriver::SelectVar(nullptr, L"Summer.XDCT:D1", selection, 0x42, 1));
  EXPECT_EQ(Joined(selection), "D1.Out ");

  ui::Script script;
  script.On<QDSelectDiscriminatorVarDlg>([](User& user) {
    user.Pick(QDSelectDiscriminatorVarDlg::kRows, 1);  // sorted: Peak, Valley
    user.Click(IDOK);
  });
  EXPECT_TRUE(QDSelectDriver::SelectVar(nullptr, L"Summer.XDCT:D1", selection, 0x42, 1));
  EXPECT_EQ(Joined(selection), "Summer.XDCT@Valley:D1.V ");
}

TEST_F(DeviceSelection, ReturnsToTheDevicesWhenTheModelsDialogIsCancelled) {
  answers = {std::nullopt};
  ui::Script script;
  script
      .On<QDSelectDriver>([](User& user) {
        OpenGroup(user);
        user.DoubleClick(QDSelectDriver::kDevices, 0);
      })
      .On<QDSelectDriver>([](User& user) { user.Click(IDCANCEL); });
  Selection selection{L"Relay.V"};
  EXPECT_FALSE(QDSelectDriver::SelectDriverAndVar(nullptr, selection, 0x42, 0));
  EXPECT_EQ(given_flags, 0x40);  // no tariff was chosen
  EXPECT_EQ(Joined(selection), "Relay.V ");
}

}  // namespace
