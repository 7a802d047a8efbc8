#include "plugins/testing/dialogs.h"

#include "events/event_server.h"
#include "events/events_testing.h"
#include "events/ui/variables_selection.h"
#include "plugins/virtual/select_dialog.h"
#include "plugins/virtual/simulated.h"

namespace {

using ui::Script, ui::User;
using Dialog = CDlgSelectVarVIRTUAL;

std::string ManyCalculated() {
  std::string variables;
  for (int i = 0; i < 40; ++i) variables += Calculated(Format("V%d", i), Format("Temp. %d", i));
  return variables;
}

TEST(VirtualDialogs, Walk) {
  const CalculatedPlant plant(ManyCalculated());
  ui::Walk({{"calculated selection", [&] { SelectVariables(plant.Group(), 0x12); }}});
}

TEST(CalculatedSelectionDialog, ScrollsAndReturnsTheNewChoice) {
  const CalculatedPlant plant(ManyCalculated());
  Script script;
  script.On<Dialog>([](User& user, Dialog& dialog) {
    EXPECT_STREQ(user.Text(dialog.ButtonOf({L"V1"})), L"Temp. 1");
    user.Click(dialog.ButtonOf({L"V1"}));
    EXPECT_FALSE(dialog.GetDlgItem(dialog.BoxOf(L"V39"))->IsWindowVisible());
    for (int i = 0; i < 20; ++i) user.TurnWheel(Dialog::kScroll, -1);
    user.Click(dialog.BoxOf(L"V39"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Group(), kFlagScreen, 2, {L"R$CAL_Plant B.V0"}),
            "R$CAL_Plant B.V1 R$CAL_Plant B.V39 ");
}

TEST(CalculatedSelectionDialog, OpensOnlyForVariablesOfAKindAsked) {
  {
    const CalculatedPlant plant(Calculated("LIVE", "live", "<value>[Meter.V]</value>"));
    Script script;
    script.OnMessage(32239).OnMessage(32239).OnMessage(32239);
    const uint32_t masks[] = {kFlagReport, kFlagForcible, kFlagReport | kFlagDiscriminable};
    for (const uint32_t mask : masks) EXPECT_EQ(SelectVariables(plant.Group(), mask), "cancelled");
  }
  const CalculatedPlant plant(Calculated("A", "a") +
                              Calculated("F", "f", "<isForced>T</isForced>"));
  Script script;
  script.On<Dialog>([](User& user, Dialog& dialog) {
    EXPECT_EQ(dialog.BoxOf(L"A"), 0);
    user.Click(dialog.BoxOf(L"F"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Group(), kFlagForcible), "R$CAL_Plant B.F ");
}

TEST(VirtualSelections, OfTheSystemAndOfAnEventAreRegistered) {
  const CalculatedPlant plant("");
  LockedDriver(L"R$SYS")->Start();
  EXPECT_EQ(SelectVariables(*LockedDriver(L"R$SYS"), kFlagDeviceEvents, 1, {L"A.B"}),
            "A.B R$SYS.TEVE ");

  plant.root.Write(L"C:\\Cfg\\default.xeve",
                   "<main><events>" + EventXml(1, "High", "", "[Meter.V]==1") + "</events></main>");
  QDEventServer events;
  events.LoadCfg();
  QDCommSystem::Get().LoadEventsVariablesCfg();
  {
    const LockedDriver event(L"R$EVE_High");
    ASSERT_TRUE(event);
    event->Start();
    EXPECT_TRUE(Offered(SelectionOf(*event, kFlagScreen)).starts_with("ST "));
    EXPECT_FALSE(ScreenOf(*event).IsOK());
    Script script;
    script.On<CDlgSelectVarEventsVariables>([](User& user, CDlgSelectVarEventsVariables& dialog) {
      user.Click(dialog.BoxOf(L"ST"));
      user.Click(IDOK);
    });
    EXPECT_EQ(SelectVariables(*event, kFlagScreen), "R$EVE_High.ST ");
  }
  QDCommSystem::Get().Reset();
}

}  // namespace
