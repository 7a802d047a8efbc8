#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/parking/ilvane_cfg.h"
#include "plugins/parking/select_dialogs.h"
#include "plugins/parking/simulated.h"

namespace {

using ui::User;
using Sensor = QDDeviceCfgCadwel;
using Board = QDDeviceCfgIlvane;
using Gate = QDDeviceCfgHarrow;

constexpr int kWriteHeight = 17, kWriteBrightness = 65, kWriteRefresh = 69;

void Slide(User& user, int slider, int key) {
  user.Window().GetDlgItem(slider)->SetFocus();
  user.Press(key);
}

class CarParkPlugin : public SimulatedCarPark {
 protected:
  static bool Options(const wchar_t* name) {
    return QDDriverServices::ShowOptionsDlg(nullptr, &Driver(name));
  }
  // The codes of the boxes that can be ticked.
  static std::string Selectable(const wchar_t* name, uint32_t mask) {
    ui::Script script;
    script.On<SelectionDialog>([](User& user) {
      constexpr int kFirstId = 10000;
      for (int id = kFirstId; CWnd* control = user.Window().GetDlgItem(id); ++id) {
        const auto* box = dynamic_cast<CButton*>(control);
        if (box && box->IsBox() && box->IsWindowEnabled()) user.Click(id);
      }
      user.Click(IDOK);
    });
    std::string names = SelectVariables(Driver(name), mask);
    const std::string device = WideToUtf8(name) + ".";
    for (size_t at; (at = names.find(device)) != names.npos;) names.erase(at, device.size());
    return names;
  }
};

TEST_F(CarParkPlugin, Walk) {
  Start();
  const auto selecting = [](const wchar_t* name, uint32_t mask) {
    return [=] { SelectVariables(Driver(name), mask); };
  };
  constexpr uint32_t kHistory = kFlagReport | kFlagDiscriminable;
  ui::Walk({{"Cadwel set-up", [] { Options(L"Place"); }, {QDDlgOptions::kDevice}},
            {"Harrow set-up", [] { Options(L"Gate"); }},
            {"Ilvane set-up", [] { Options(L"Board"); }},
            {"Cadwel selection", selecting(L"Place", kFlagEvent | kHistory)},
            {"Ilvane selection", selecting(L"Board", kFlagEvent)},
            {"car park counter selection", selecting(kNorth, kFlagEvent | kHistory)},
            {"car park counter history", selecting(kNorth, kHistory)},
            {"car park zone selection", selecting(kRoof, kHistory)}});
}

TEST_F(CarParkPlugin, ANewHeightIsSentAloneAlsoAfterAFailedWrite) {
  bus_.Sensor(kPlace)->brightness = 130;
  Start();
  PressOption(Driver(L"Place"), QDDlgOptions::kDevice, [&](ui::Script& script) {
    script
        .On<Sensor>([&](User& user) {
          EXPECT_STREQ(user.Text(Sensor::kStation), L"0104");
          EXPECT_STREQ(user.Text(Sensor::kPercentage), L"50.0 %");
          user.Window().Item<QDParkingHeightCtrl>(Sensor::kHeight).SetPos(320.7);
          bus_.Sensor(kPlace)->refuses_height = true;
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES)
        .OnMessage(329, IDCANCEL)
        .On<Sensor>([&](User& user) {
          bus_.Sensor(kPlace)->refuses_height = false;
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(int{bus_.Sensor(kPlace)->height_code}, 18);
  EXPECT_EQ(int{bus_.Sensor(kPlace)->heard[kWriteBrightness]}, 0);
}

TEST_F(CarParkPlugin, ABrightnessThatAFailedWriteHasSetIsTakenBack) {
  bus_.Sensor(kPlace)->brightness = 10;
  Start();
  const int height = bus_.Sensor(kPlace)->height_code;
  PressOption(Driver(L"Place"), QDDlgOptions::kDevice, [&](ui::Script& script) {
    script
        .On<Sensor>([&](User& user) {
          Slide(user, Sensor::kSlider, VK_HOME);
          user.Window().Item<QDParkingHeightCtrl>(Sensor::kHeight).SetPos(320.7);
          bus_.Sensor(kPlace)->refuses_height = true;
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES)
        .OnMessage(329, IDCANCEL)
        .On<Sensor>([&](User& user) {
          EXPECT_EQ(int{bus_.Sensor(kPlace)->brightness}, 250);
          bus_.Sensor(kPlace)->refuses_height = false;
          user.Window().Item<CSliderCtrl>(Sensor::kSlider).SetPos(250);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(int{bus_.Sensor(kPlace)->brightness}, 10);
  EXPECT_NE(int{bus_.Sensor(kPlace)->height_code}, height);
}

TEST_F(CarParkPlugin, TheSensorIsBrightestAtTheTopAndTheDisplayAtTheRight) {
  bus_.Sensor(kPlace)->brightness = 100;
  bus_.Display(kGate)->brightness = 100;
  Start();
  PressOption(Driver(L"Place"), QDDlgOptions::kDevice, [](ui::Script& script) {
    script
        .On<Sensor>([](User& user) {
          Slide(user, Sensor::kSlider, VK_HOME);
          EXPECT_STREQ(user.Text(Sensor::kPercentage), L"100.0 %");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(int{bus_.Sensor(kPlace)->brightness}, 250);
  EXPECT_EQ(int{bus_.Sensor(kPlace)->heard[kWriteHeight]}, 0);

  ui::Script script;
  script.On<Gate>(PressOk)
      .On<Gate>([](User& user) {
        Slide(user, Gate::kSlider, VK_HOME);
        EXPECT_STREQ(user.Text(Gate::kPercentage), L"0.0 %");
        user.Click(IDOK);
      })
      .OnMessage(326, IDNO)
      .On<Gate>(PressOk)
      .OnMessage(326, IDYES);
  EXPECT_TRUE(Options(L"Gate"));
  EXPECT_TRUE(Options(L"Gate"));
  EXPECT_EQ(int{bus_.Display(kGate)->brightness}, 10);
}

TEST_F(CarParkPlugin, ABrightnessOutsideTheRangeIsLeftAlone) {
  bus_.Sensor(kPlace)->brightness = 255;
  bus_.Display(kGate)->brightness = 5;
  Start();
  PressOption(Driver(L"Place"), QDDlgOptions::kDevice,
              [](ui::Script& script) { script.On<Sensor>(PressOk); });
  ui::Script script;
  script.On<Gate>(PressOk);
  EXPECT_TRUE(Options(L"Gate"));
  EXPECT_EQ(int{bus_.Sensor(kPlace)->brightness}, 255);
  EXPECT_EQ(int{bus_.Display(kGate)->brightness}, 5);
}

TEST_F(CarParkPlugin, OldModelsShowOnlyWhatTheyHave) {
  bus_.Sensor(kPlace)->model = 29;
  bus_.Display(kGate)->firmware = 13;
  Start();
  PressOption(Driver(L"Place"), QDDlgOptions::kDevice, [](ui::Script& script) {
    script.On<Sensor>([](User& user) {
      EXPECT_EQ(user.Window().GetDlgItem(Sensor::kSlider), nullptr);
      ui::Inspect(user.Window(), "Cadwel2 set-up");
      user.Click(IDOK);
    });
  });
  ui::Script script;
  script
      .On<Gate>([&](User& user) {
        EXPECT_FALSE(user.Window().GetDlgItem(Gate::kSlider)->IsWindowVisible());
        line_.Close();
        user.Click(IDOK);
      })
      .OnMessage(330);
  EXPECT_TRUE(Options(L"Gate"));
  EXPECT_FALSE(Options(L"Gate"));
}

TEST_F(CarParkPlugin, SymbolsGoToConfigurationAndDriverWithoutAQuestion) {
  Start();
  ui::Script script;
  script.On<Board>(PressOk).On<Board>([](User& user) {
    user.Pick(Board::kCounterTabs, 1);
    for (const int choice :
         {Board::kSymbol + 2, Board::kColour + 1, Board::kZeroSymbol + 1, Board::kZeroColour + 2}) {
      user.Click(choice);
    }
    user.Pick(Board::kCounterTabs, 0);
    user.Click(IDOK);
  });
  EXPECT_FALSE(Options(L"Board"));
  EXPECT_FALSE(configuration_.Dirty());
  EXPECT_TRUE(Options(L"Board"));
  EXPECT_TRUE(configuration_.Dirty());
  const auto stored = [this](int counter) {
    std::string texts;
    const XmlNode* node =
        configuration_.DeviceNode(L"Board")->NodeV(L"Counters/Counter?Num=%d?", counter);
    for (const wchar_t* key : {L"Symbol", L"SymbolColor", L"ZeroSymbol", L"ZeroSymbolColor"}) {
      texts += WideToUtf8(node->Value(key).View()) + " ";
    }
    return texts;
  };
  EXPECT_EQ(stored(0), "0 00FF00 0 00FF00 ");
  EXPECT_EQ(stored(1), "2 FF0000 1 0000FF ");
  EXPECT_EQ(int{bus_.Display(kBoard)->heard[kWriteRefresh]}, 0);

  script.On<Board>([](User& user, Board& dialog) {
    user.Pick(Board::kCounterTabs, 1);
    EXPECT_EQ(dialog.GetCheckedRadio(Board::kSymbol), 2);
    const CBitmap arrow = dialog.GetDlgItem(Board::kZeroPreview + 1)->Grab();
    EXPECT_EQ(arrow.Pixel(9, 19), RGB(0, 0, 255));
    EXPECT_EQ(arrow.Pixel(13, 1), ui::SystemColour(ui::Colour::kFace));
    user.Click(IDCANCEL);
  });
  Options(L"Board");
}

TEST_F(CarParkPlugin, TheRefreshTimeIsAByteAndGoesWithTheBrightness) {
  Start();
  ui::Script script;
  for (const wchar_t* text : {L"300", L""}) {
    script.On<Board>([text](User& user) { user.Type(Board::kRefresh, text), user.Click(IDOK); })
        .OnMessage(63050);
  }
  script.On<Board>([](User& user) { user.Type(Board::kRefresh, L"255"), user.Click(IDOK); })
      .OnMessage(326, IDYES);
  EXPECT_TRUE(Options(L"Board"));
  EXPECT_EQ(int{bus_.Display(kBoard)->refresh}, 255);
  EXPECT_GT(int{bus_.Display(kBoard)->heard[kWriteBrightness]}, 0);
}

TEST_F(CarParkPlugin, SelectionsOfferWhatSuitsTheUse) {
  Start();
  EXPECT_EQ(Selectable(L"Place", kFlagEvent), "STATE MODE BUSYTIME ALARM HANDICAPPED ");
  EXPECT_EQ(Selectable(L"Board", kFlagScreen),
            "VALUE1 VALUE2 VALUE3 VALUE4 VALUE5 VALUE6 VALUE7 VALUE8 ");
  EXPECT_EQ(Selectable(kRoof, kFlagEvent), "EMPTY FULL TOTAL EMPTYPERCENT FULLPERCENT ");
  EXPECT_EQ(Selectable(kRoof, kFlagReport), "EMPTY FULL TOTAL EMPTYPERCENT FULLPERCENT OCCUPANCY ");
  EXPECT_EQ(Selectable(kNorth, kFlagReport),
            "EMPTYTOTAL FULLTOTAL TOTAL EMPTYTOTALPERCENT FULLTOTALPERCENT MOVEMENTS OCCUPANCY ");
  const std::string all = Selectable(kNorth, kFlagEvent);
  EXPECT_EQ(std::ranges::count(all, ' '), 25);
  EXPECT_TRUE(all.starts_with("EMPTY EMPTYRESERVED EMPTYTOTAL FULL ")) << all;
  EXPECT_TRUE(all.ends_with(" UNKNOWNRESERVEDPERCENT UNKNOWNTOTALPERCENT ")) << all;
}

TEST_F(CarParkPlugin, SingleVariablesAreChosenWithoutADialog) {
  Start();
  const struct {
    const wchar_t* driver;
    uint32_t mask;
    const wchar_t* before;
    const char* after;
  } cases[] = {
      {L"Place", kFlagForcible, L"X.V", "Place.BRIGHT "},
      {L"Board", kFlagForcible, L"Board.BRIGHT", ""},
      {L"Gate", kFlagForcible, L"X.V", "Gate.BRIGHT "},
      {L"Gate", kFlagEvent, L"X.V", "Gate.VALUE "},
      {L"Gate", kFlagEvent, L"Gate.VALUE", ""},
      {kNorth, kFlagForcible, L"X.V", "X.V R$PKC_North.BRIGHT "},
      {kRoof, kFlagForcible, L"X.V", "X.V R$PKC_Roof.EMPTY "},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(SelectVariables(Driver(c.driver), c.mask, 0, {c.before}), c.after);
  }
  Driver(L"Place").SetFlags(kFlagEvent);
  ui::Script script;
  script.OnMessage(32239);
  EXPECT_EQ(SelectVariables(Driver(L"Place"), kFlagForcible), "cancelled");
}

}  // namespace
