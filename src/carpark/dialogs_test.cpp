#include <gtest/gtest.h>

#include "carpark/counter_dialog.h"
#include "carpark/display_dialogs.h"
#include "carpark/events_dialog.h"
#include "carpark/height_ctrl.h"
#include "carpark/setup_dialog.h"
#include "deviceconfig/setup_testing.h"
#include "toolsmfc/list_controls.h"

namespace {

using ui::User;
using Counter = QDDlgParkingCounterSetup;
using Sensors = QDDlgParkingCounterSetupTabSensor;
using InOut = QDDlgParkingCounterSetupTabInOut;
using Zones = QDDlgParkingCounterSetupTabZones;
using Single = QDDlgParkingDisplaySetup;
using Multi = QDDlgParkingIlvaneSetup;
using Events = QDDlgParkingEvents;

constexpr int kCellField = 100;
constexpr wchar_t kFile[] = L"C:\\Cfg\\default.xpark";

// A prepared document: the counters "North" (with sensors), "Roof" (without) and "Talvery", the
// display "Gate", the multi-display "Board", a module with four channels and one with eight.
class CarParkDialogs : public SetupTest {
 protected:
  CarParkDialogs() {
    setup_.SetCfgPath(L"C:\\Cfg\\");
    EXPECT_TRUE(document_.Parse(
        "<oxbel><counters>"
        "<counter><id>t</id><name>Talvery</name></counter>"
        "<counter><id>n</id><name>North</name><hasZoneNoSensor>F</hasZoneNoSensor>"
        "<sensors><sensor>P2</sensor><sensor>P1</sensor></sensors>"
        "<counterSensors><counterSensor>gone</counterSensor></counterSensors><crossingZones>"
        "<crossingZone><fennickId>b</fennickId><fennickInput>5</fennickInput></crossingZone>"
        "<crossingZone><fennickId>a</fennickId><fennickInput>5</fennickInput></crossingZone>"
        "</crossingZones></counter>"
        "<counter><id>r</id><name>Roof</name><hasZoneNoSensor>T</hasZoneNoSensor>"
        "<totalPlaces>40</totalPlaces><inputs>"
        "<input><fennickId>b</fennickId><fennickInput>2</fennickInput></input></inputs></counter>"
        "</counters><displays><display><id>Gate</id><counters><counter>t</counter>"
        "<counter>gone</counter></counters></display></displays>"
        "<ilvanes><display><id>Board</id><counters><num>1</num><counter>r</counter></counters>"
        "<counters><num>8</num><counter>n</counter></counters></display></ilvanes><galdors>"
        "<galdor><id>b</id><name>Ramp</name><bothWay>T</bothWay></galdor>"
        "<galdor><id>a</id><name>barrier</name><bothWay>F</bothWay></galdor></galdors></oxbel>"));
  }

  int RunSetup() { return QDDlgParkingSetup(nullptr, &document_).DoModal(); }
  XmlNode* CounterOf(const wchar_t* id) {
    return document_.Root()->NodeV(L"counters/counter?id=%s?", id);
  }
  int RunCounter(const wchar_t* id) {
    return Counter(nullptr, CounterOf(id), &document_).DoModal();
  }

  // The texts below a node, in order.
  static std::string Texts(const XmlNode* node) {
    if (!node) return "none";
    std::string texts = node->Size() ? "" : WideToUtf8(node->Value().View()) + " ";
    for (const XmlNode* child : node->Childs()) texts += Texts(child);
    return texts;
  }
  static std::string Rows(User user, int id, int column = 0) {
    const auto& list = user.Window().Item<CListCtrl>(id);
    std::string rows;
    for (int row = 0; row < list.GetItemCount(); ++row) {
      rows += WideToUtf8(list.GetItemText(row, column).View()) + "|";
    }
    return rows;
  }
  static void Move(User user, int list, std::initializer_list<int> rows, int button) {
    for (const int row : rows) user.Window().Item<CListCtrl>(list).Select(row);
    user.Click(button);
  }
  static auto Opening(int tab, const wchar_t* row) {
    return [=](User& user) {
      user.Pick(QDDlgParkingSetup::kTabs, tab);
      user.Pick(tab ? QDDlgParkingSetup::kDisplays : QDDlgParkingSetup::kCounters, row);
      user.Click(QDDlgParkingSetup::kModify);
    };
  }
  std::string Stored(const wchar_t* path) {
    XmlDocument stored;
    stored.Load(kFile);
    return Texts(stored.Node(path));
  }

  XmlDocument document_;
};

TEST_F(CarParkDialogs, Walk) {
  const auto setup = [this] { RunSetup(); };
  ui::Walk({{"car park", setup},
            {"car park counter", setup, {Opening(0, L"North")}},
            {"car park zone", setup, {Opening(0, L"Roof")}},
            {"car park display", setup, {Opening(1, L"Gate")}},
            {"car park multi-display", setup, {Opening(1, L"Board")}},
            {"car park events", [] { Events(nullptr).DoModal(); }}});
}

TEST_F(CarParkDialogs, WhatIsAcceptedUnchangedOrCancelledIsNoChange) {
  XmlNode* const shown = document_.Node(L"displays/display/counters");
  ASSERT_TRUE(shown);
  shown->RemoveChild(ChildrenAt(shown, L"").back());  // the counter that is gone
  const std::string before = XmlOf(document_.Root());
  ui::Script script;
  script.On<QDDlgParkingSetup>(Clicks(QDDlgParkingSetup::kAdd))
      .On<Counter>([](User& user) { user.Close(); })
      .On<QDDlgParkingSetup>(Opening(0, L"Roof"))
      .On<Counter>(Clicks(IDOK))
      .On<QDDlgParkingSetup>(Opening(1, L"Gate"))  // whose second column reads "Talvery" too
      .On<Single>(Clicks(IDOK))
      .On<QDDlgParkingSetup>(Opening(1, L"Board"))
      .On<Multi>(Clicks(IDOK))
      .On<QDDlgParkingSetup>(Clicks(IDOK));
  EXPECT_EQ(RunSetup(), IDCANCEL);
  EXPECT_EQ(XmlOf(document_.Root()), before);
}

TEST_F(CarParkDialogs, AddsACounterOfAGoodNameAndDeletesSeveral) {
  ui::Script script;
  script.On<QDDlgParkingSetup>(Clicks(QDDlgParkingSetup::kAdd));
  const std::pair<const wchar_t*, int> refused[] = {
      {L"", 34061}, {L"..\\x", 32764}, {L"P1.North", 32764}, {L"NORTH", 34058}};
  for (const auto& [name, message] : refused) {
    script.On<Counter>(Enters({{Counter::kName, name}})).OnMessage(message);
  }
  script
      .On<Counter>([](User& user) {
        user.Click(Counter::kWithoutSensors);
        Enters({{Counter::kName, L"Cellar"}})(user);
      })
      .OnMessage(34060)
      .On<Counter>(Enters({{Counter::kPlaces, L"12"}}))
      .On<QDDlgParkingSetup>([](User& user) {
        EXPECT_EQ(Rows(user, QDDlgParkingSetup::kCounters), "Cellar|North|Roof|Talvery|");
        Move(user, QDDlgParkingSetup::kCounters, {1, 2, 3}, QDDlgParkingSetup::kDelete);
      })
      .OnMessage(34056, IDYES)
      .On<QDDlgParkingSetup>(Clicks(IDOK));
  EXPECT_EQ(RunSetup(), IDOK);
  ASSERT_EQ(document_.Node(L"counters")->Size(), 1);
  const XmlNode& added = *document_.Node(L"counters/counter");
  EXPECT_EQ(added.Value(L"id").GetLength(), 36);
  EXPECT_EQ(added.Value(L"parkId").GetLength(), 8);
  EXPECT_TRUE(Texts(&added).ends_with(" Cellar T 12 ")) << Texts(&added);
}

TEST_F(CarParkDialogs, ACounterTakesSensorsCountersAndCrossingTimes) {
  ui::Script script;
  script
      .On<Counter>([](User& user) {
        const User page = user.AtPageOf(Sensors::kSensors);
        EXPECT_EQ(Rows(page, Sensors::kOthers), "Roof|Talvery|");
        Move(page, Sensors::kOthers, {1}, Sensors::kInclude);
        Move(page, Sensors::kSensors, {0}, Sensors::kDelete);
      })
      .OnMessage(34063, IDYES)
      .On<Counter>([](User& user) {
        user.Pick(Counter::kTabs, 1);
        User page = user.AtPageOf(Zones::kZones);
        EXPECT_EQ(Rows(page, Zones::kZones, 1), "Channel 5 (backward )|");
        Move(page, Zones::kFree, {0}, Zones::kAdd);
        const RECT cell = page.Window().Item<CEditableList>(Zones::kZones).GetSubItemRect(0, 2);
        for (int click = 0; click < 2; ++click) {
          page.ClickAt(Zones::kZones, {cell.left + 5, cell.top + 5});
        }
        User field(*page.Window().GetDlgItem(Zones::kZones));
        field.Type(kCellField, L"2x500");
        field.Press(VK_RETURN);  // ends the edit alone
        user.Click(IDOK);
      });
  EXPECT_EQ(RunCounter(L"n"), IDOK);
  EXPECT_EQ(Texts(CounterOf(L"n")), "n North F P2 t b 5 250 a 1 10 ");
}

TEST_F(CarParkDialogs, AZoneTakesDetectorsInTheOrderOfItsLists) {
  ui::Script script;
  script.On<Counter>([](User& user) {
    user.Pick(Counter::kTabs, 1);
    User page = user.AtPageOf(InOut::kFree);
    Move(page, InOut::kFree, {2}, InOut::kToInputs);
    Move(page, InOut::kFree, {0, 9}, InOut::kToOutputs);
    for (int click = 0; click < 2; ++click) {
      user.AtPageOf(InOut::kFree)
          .Window()
          .OnNotify({.event = ui::Event::kHeader, .id = InOut::kOutputs, .column = 1});
    }
    page.Window().GetDlgItem(InOut::kFree)->SetFocus();
    user.Press(VK_ESCAPE);
  });
  script.OnMessage(32472, IDYES);
  EXPECT_EQ(RunCounter(L"r"), IDOK);
  EXPECT_EQ(Texts(CounterOf(L"r")->Node(L"inputs")), "a 3 b 2 ");
  EXPECT_EQ(Texts(CounterOf(L"r")->Node(L"outputs")), "b 8 a 1 ");
}

TEST_F(CarParkDialogs, TheOtherKindOfZoneDropsWhatItCannotUse) {
  ui::Script script;
  script
      .On<Counter>([](User& user) {
        user.Click(Counter::kWithoutSensors);
        Enters({{Counter::kPlaces, L"7"}})(user);
      })
      .On<Counter>([](User& user) {
        user.Type(Counter::kPlaces, L"1,5");
        user.Click(Counter::kWithoutSensors);
        user.Click(IDOK);
      });
  EXPECT_EQ(RunCounter(L"n"), IDOK);
  EXPECT_EQ(RunCounter(L"r"), IDOK);
  EXPECT_EQ(Texts(CounterOf(L"n")), "n North T P1 P2  7 ");
  EXPECT_EQ(Texts(CounterOf(L"r")), "r Roof F ");
}

TEST_F(CarParkDialogs, ADisplayKeepsCountersByNameAndAMultiDisplayAsAdded) {
  ui::Script script;
  script.On<QDDlgParkingSetup>(Opening(1, L"Gate"))
      .On<Single>([](User& user) {
        Move(user, Single::kOthers, {0, 1}, Single::kAdd);
        user.Click(IDOK);
      })
      .On<QDDlgParkingSetup>([](User& user) {
        EXPECT_EQ(Rows(user, QDDlgParkingSetup::kDisplays, 1),
                  "Talvery|( North + ... + Talvery )|");
        Opening(1, L"Board")(user);
      })
      .On<Multi>([](User& user) {
        user.DoubleClick(Multi::kOthers, 1);
        user.Pick(Multi::kPages, 1);
        Move(user, Multi::kOthers, {0, 1}, Multi::kAdd);
        EXPECT_EQ(Rows(user, Multi::kShown), "North|Roof|Talvery|");
        Move(user, Multi::kShown, {2}, Multi::kRemove);
        user.Click(IDOK);
      })
      .On<QDDlgParkingSetup>(Clicks(IDOK));
  EXPECT_EQ(RunSetup(), IDOK);
  EXPECT_EQ(Texts(document_.Node(L"displays")), "Gate n r t ");
  EXPECT_EQ(Texts(document_.Node(L"ilvanes")), "Board 0 r 1 r n 2 3 4 5 6 7 ");
}

TEST_F(CarParkDialogs, OkForgetsCountersThatAreGone) {
  document_.Node(L"ilvanes/display/counters/counter")->SetValue(L"gone");
  ui::Script script;
  script.On<QDDlgParkingSetup>(Opening(0, L"North"))
      .On<Counter>(Clicks(IDOK))
      .On<QDDlgParkingSetup>(Opening(1, L"Gate"))
      .On<Single>(Clicks(IDOK))
      .On<QDDlgParkingSetup>(Opening(1, L"Board"))
      .On<Multi>(Clicks(IDOK))
      .On<QDDlgParkingSetup>(Clicks(IDOK));
  EXPECT_EQ(RunSetup(), IDOK);
  EXPECT_EQ(Texts(document_.Node(L"displays")), "Gate t ");
  EXPECT_EQ(XmlOf(document_.Root()).find("gone"), std::string::npos);
}

TEST_F(CarParkDialogs, EventsAreCheckedAndSavedBesideTheCounters) {
  root_.Write(kFile,
              "<oxbel><counters><counter><id>n</id></counter></counters><events><eventError>"
              "<name>Broken</name></eventError></events></oxbel>");
  ui::Script script;
  script.On<Events>(Enters({{Events::kError.name, L"..\\x"}})).OnMessage(32764);
  script
      .On<Events>([](User& user) {
        user.Click(Events::kError.active);
        user.Click(Events::kStay.active);
        user.Click(Events::kStay.notify);
        EXPECT_STREQ(user.Text(Events::kStay.time), L"6");
        Enters({{Events::kStay.time, L""}})(user);
      })
      .OnMessage(34055);
  for (const wchar_t* hours : {L"0", L"100"}) {
    script.On<Events>(Enters({{Events::kStay.time, hours}})).OnMessage(34054);
  }
  script.On<Events>(Enters({{Events::kStay.time, L"99"}, {Events::kStay.name, L""}}))
      .OnMessage(34072)
      .On<Events>(Enters({{Events::kStay.name, L"Long"}, {Events::kGroupName, L""}}))
      .OnMessage(34073)
      .On<Events>(Enters({{Events::kStay.description, L"D"}, {Events::kGroupName, L"G"}}));
  EXPECT_EQ(Events(nullptr).DoModal(), IDOK);
  EXPECT_EQ(Stored(L"events"), "21212121-2121-2121-2121-212121212121 Long D F T 356400 ");
  EXPECT_EQ(Stored(L"eventsGroups").substr(36), " G ");
  EXPECT_EQ(Stored(L"counters"), "n ");
}

TEST_F(CarParkDialogs, ADamagedFileIsPutAsideBeforeEventsAreSaved) {
  root_.Write(kFile, "<oxbel><counters>");
  ui::Script script;
  script.OnMessage(61700).On<Events>(Clicks(IDOK));
  EXPECT_EQ(Events(nullptr).DoModal(), IDOK);
  EXPECT_EQ(FindFiles(L"C:\\Cfg\\*").size(), 2u);
}

TEST_F(CarParkDialogs, TheSensorIsDraggedWithinItsScale) {
  CDialog window(ui::Template({200, 200}, ui::kFixedFrame));
  ASSERT_TRUE(window.Create(nullptr));
  QDParkingHeightCtrl height;
  height.CreateChild(&window, {1000, ui::kHeightCtrl}, {0, 0, 150, 270});  // 200 pixels of scale
  height.SetRange(200, 400);
  height.SetPos(250.9);
  User user(window);
  const POINT grip{height.PictureRect().left + 2, height.PictureRect().top + 2};
  user.MouseDown(1000, {2, grip.y});
  user.MouseMove(1000, {2, 0});
  user.MouseUp(1000, {2, 0});
  EXPECT_EQ(height.GetPos(), 250.9);

  user.MouseDown(1000, grip);
  for (const auto& [y, expected] : {std::pair(grip.y - 30, 280), {0, 400}, {269, 200}}) {
    user.MouseMove(1000, {grip.x, y});
    EXPECT_EQ(height.GetPos(), expected);
  }
  user.MouseUp(1000, grip);
  user.MouseMove(1000, grip, 0);
  EXPECT_EQ(height.GetPos(), 200);
}

}  // namespace
