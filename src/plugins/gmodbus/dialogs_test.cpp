#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "driversupport/locked_driver.h"
#include "platform/ui/item_controls.h"
#include "plugins/common/user_variables_dialogs.h"
#include "plugins/gmodbus/device_cfg.h"
#include "plugins/gmodbus/register_dialog.h"
#include "plugins/gmodbus/simulated.h"
#include "support/value.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_testing.h"

namespace {

using ui::Script, ui::User;
using Editor = QDDeviceCfgGMODBUS;
using Variable = CDlgNewModifyVariableGMODBUS;
constexpr int kAddCoil = Editor::kAdd + Editor::kNextList;
constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;

void Name(User& user, const wchar_t* id, const wchar_t* address) {
  user.Type(Variable::kId, id);
  user.Type(Variable::kName, id);
  user.Type(Variable::kAddress, address);
}

// Runs the editor, whose last step is OK.
void Edit(const PluginPlant& plant, const std::function<void(Script&)>& steps) {
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    steps(script);
    script.On<Editor>(Clicks(IDOK));
  });
}

void AddRegister(Script& script, const wchar_t* id, const wchar_t* address) {
  script.On<Editor>(Clicks(Editor::kAdd)).On<Variable>([=](User& user) {
    Name(user, id, address);
    user.Click(IDOK);
  });
}

void LoadFirstMap(User& user) { user.DoubleClickAt(MapFileDialog::kMaps, {10, 6}); }

bool Reads(const PluginPlant& plant, const wchar_t* code, double expected) {
  return ui::WaitFor([&] {
    unsigned index = 0;
    QDValue value;
    return plant.Driver().LockVariable(code, index) && plant.Driver().ReadValue(index, value) &&
           value.Numeric() == expected;
  });
}

XmlNode& NodeOf(PluginPlant& plant) { return *plant.configuration.DeviceNode(L"2"); }

// "A=2 B=3 last=3"
std::string Codes(PluginPlant& plant) {
  std::wstring codes;
  for (const XmlNode* one : NodeOf(plant).Node(L"variables")->Childs()) {
    codes += Format(L"%s=%s ", one->Value(L"id").Text(), one->Value(L"varCode").Text());
  }
  return WideToUtf8(codes + L"last=" + NodeOf(plant).Value(L"lastVarCode").Text());
}

TEST(GenericModbusDialogs, Walk) {
  const GenericModbusPlant plant(Many(17, 3));
  UserSettings().WriteDword(L"GMODBUSShowAdvancedOptions", 1);
  const auto options = [&] { ShowOptions(plant.Driver()); };
  constexpr int kEditor = QDDlgOptions::kDevice;
  ui::Walk({
      {"GMODBUS editor", options, {kEditor}},
      {"GMODBUS register", options, {kEditor, Editor::kAdd}},
      {"GMODBUS coil", options, {kEditor, kAddCoil}},
      {"GMODBUS saving", options, {kEditor, Editor::kSaveMap}},
      {"GMODBUS paged units", options, {QDDlgOptions::kUnits}},
      {"GMODBUS paged limits", options, {QDDlgOptions::kLimits}},
      {"GMODBUS variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }},
  });
}

TEST(RegisterMapEditor, AddsVariablesThatAreReadAtOnceAndAfterARestart) {
  GenericModbusPlant plant("");
  plant.unit.Set32(kRead, 10, std::bit_cast<uint32_t>(230.5f));
  plant.unit.Set(SimulatedModbusUnit::kCoils, 10, 1);
  plant.Start();
  Edit(plant, [](Script& script) {
    script.On<Editor>(Clicks(Editor::kAdd))
        .On<Variable>([](User& user) {
          Name(user, L"U", L"10");
          EXPECT_FALSE(user.Window().GetDlgItem(Variable::kIeee754)->IsWindowEnabled());
          user.Pick(Variable::kRegisters, L"2");
          user.Click(Variable::kIeee754);
          user.Click(IDOK);
        })
        .On<Editor>([](User& user) {
          EXPECT_GE(user.Text(Editor::kDetails).Find(L": IEE754\n"), 0);
          user.Click(kAddCoil);
        })
        .On<Variable>([](User& user) {
          Name(user, L"PUMP", L"10");
          user.Click(IDOK);
        })
        .On<Editor>(Clicks(Editor::kAdd))
        .On<Variable>(Clicks(IDCANCEL));
  });
  EXPECT_EQ(Codes(plant), "U=2 PUMP=3 last=3");
  for (int run = 0; run < 2; ++run) {
    EXPECT_TRUE(Reads(plant, L"U", 230.5) && Reads(plant, L"PUMP", 1) &&
                Reads(plant, L"STATUS", kStatusCommunicating));
    for (const wchar_t* type : {L"TEXT", L"ANALOG"}) {
      const XmlDocument screen = ScreenOf(plant.Driver(), type);
      EXPECT_TRUE(ControlOf(screen, L"U") && ControlOf(screen, L"PUMP"));
    }
    plant.Restart();
  }
}

TEST(RegisterMapEditor, ChangesNothingAfterCancelOrWithoutAChange) {
  GenericModbusPlant plant(Many(2));
  const std::string before = Texts(NodeOf(plant));
  Edit(plant, [](Script& script) {
    script
        .On<Editor>([](User& user) {
          user.Pick(Editor::kVariables, 0);
          user.Click(Editor::kModify);
        })
        .On<Variable>(Clicks(IDOK));
  });
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<Editor>([](User& user) {
      user.Pick(Editor::kVariables, 0);
      user.Click(Editor::kDelete);
      user.Click(Editor::kAdvanced);
      user.Click(IDCANCEL);
    });
  });
  EXPECT_EQ(Texts(NodeOf(plant)), before);
  EXPECT_FALSE(plant.configuration.Dirty());
  EXPECT_EQ(UserSettings().ReadDword(L"GMODBUSShowAdvancedOptions"), 1u);
}

TEST(RegisterMapEditor, SortsAsTextDeletesByKeyAndNeverReusesACode) {
  GenericModbusPlant plant(Register("a", 9) + Register("B", 10) + Register("C", 8));
  Edit(plant, [](Script& script) {
    script.On<Editor>([](User& user, Editor& editor) {
      auto& list = editor.Item<CListCtrl>(Editor::kVariables);
      for (const wchar_t* first : {L"B", L"a"}) {
        editor.OnNotify({.event = ui::Event::kHeader, .id = Editor::kVariables, .column = 2});
        EXPECT_STREQ(list.GetItemText(0), first);
      }
      user.Pick(Editor::kVariables, 2);
      user.Press(VK_DELETE);
      EXPECT_EQ(list.GetNextSelected(), 1);
      user.Press(VK_INSERT);
    });
    script.On<Variable>([](User& user) {
      Name(user, L"D", L"10");
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(Codes(plant), "a=10 C=9 D=12 last=12");
}

TEST(RegisterMapEditor, KeepsDecimalsAndLimitsWhenAVariableIsAdded) {
  GenericModbusPlant plant(Register("A", 1));
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UserUnitsDialog>([](User& user, UserUnitsDialog& units) {
      user.Click(units.DecimalsButton(L"A", 1));
      user.Click(IDOK);
    });
  });
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<UserLimitsDialog>([](User& user, UserLimitsDialog& limits) {
      user.Type(limits.FieldOf(L"A", kNominal), L"200");
      user.Click(IDOK);
    });
  });
  Edit(plant, [](Script& script) { AddRegister(script, L"B", L"2"); });
  plant.Driver().SetStatus(kStatusCommunicating);
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_STREQ(All(*ControlOf(screen, L"A"), L"decimals").at(0)->Value(), L"1");
  EXPECT_NE(Zones(ControlOf(screen, L"A")).find("198-202"), std::string::npos);
}

TEST(RegisterMaps, BringTheirOrderOfWordsToAnotherDevice) {
  std::string file;
  {
    GenericModbusPlant first(
        Register("E", 4, "<registers>2</registers>"),
        "<littleEndianData>T</littleEndianData><maxRegisters>8</maxRegisters>");
    Edit(first, [](Script& script) {
      script.On<Editor>(Clicks(Editor::kSaveMap)).On<MapFileDialog>([](User& user) {
        user.Type(MapFileDialog::kName, L"Low first");
        user.Click(IDOK);
      });
    });
    ASSERT_TRUE(ReadFileBytes(L"C:\\Cfg\\GMODBUS\\Low first.xgmb", file));
    size_t at = 0;
    for (const char* name :
         {"<maxRegisters>", "<lastVarCode>", "<littleEndianData>", "<variables>"})
      EXPECT_NE(at = file.find(name, at), file.npos) << name;
  }
  GenericModbusPlant second("");
  second.root.Write(L"C:\\Cfg\\GMODBUS\\Low first.xgmb", file);
  second.unit.Set32(kRead, 4, 0x00010002);
  Edit(second, [](Script& script) {
    script.On<Editor>(Clicks(Editor::kLoadMap)).On<MapFileDialog>(LoadFirstMap);
  });
  EXPECT_STREQ(NodeOf(second).Value(L"littleEndianData"), L"T");
  EXPECT_STREQ(NodeOf(second).Value(L"maxRegisters"), L"8");
  second.Start();
  EXPECT_TRUE(Reads(second, L"E", 0x00020001));
}

TEST(RegisterMaps, GiveNoVariableTheHistoryOfAnother) {
  GenericModbusPlant plant(Register("OLD", 1) + Register("SAME", 2),
                           "<lastVarCode>5</lastVarCode>");
  plant.root.Write(L"C:\\Cfg\\GMODBUS\\Other.xgmb", "<other><variables>" + Register("CLASH", 1) +
                                                        Register("SAME", 20) + Register("OWN", 6) +
                                                        Coil("TWIN", 6) + "</variables></other>");
  Edit(plant, [](Script& script) {
    script
        .On<Editor>([](User& user) {
          user.Pick(Editor::kVariables, 0);
          user.Click(Editor::kDelete);
          user.Click(Editor::kLoadMap);
        })
        .OnMessage(34312, IDYES)
        .On<MapFileDialog>(LoadFirstMap);
    AddRegister(script, L"NEW", L"30");
  });
  EXPECT_EQ(Codes(plant), "CLASH=22 SAME=3 OWN=7 TWIN=23 NEW=24 last=24");
}

TEST(RegisterMapEditor, GivesWhatIsDescribedAnewItsOwnHistory) {
  GenericModbusPlant plant(Register("HEAT", 1) + Register("GAS", 2));
  const auto remove_first = [](User& user) {
    user.Pick(Editor::kVariables, 0);
    user.Click(Editor::kDelete);
  };
  Edit(plant, [&](Script& script) {
    script.On<Editor>(remove_first);  // GAS
    AddRegister(script, L"GAS", L"5");
    script.On<Editor>(remove_first);
  });
  EXPECT_EQ(Codes(plant), "HEAT=2 last=3");
  Edit(plant, [&](Script& script) {
    AddRegister(script, L"WATER", L"6");
    AddRegister(script, L"GAS", L"5");
  });
  EXPECT_EQ(Codes(plant), "HEAT=2 WATER=4 GAS=3 last=4");
}

TEST(RegisterMapEditor, BeginsBeyondTheCodesOfAnUnknownDeviceOfItsName) {
  GenericModbusPlant plant("");
  plant.root.Write(L"C:\\Data\\2020\\01\\Meter 01-2020.std", "x");
  plant.root.Write(L"C:\\Cfg\\GMODBUS\\Old.xgmb",
                   "<old><variables>" + Register("GAS", 1) + "</variables></old>");
  Edit(plant, [](Script& script) {
    script.On<Editor>(Clicks(Editor::kLoadMap)).On<MapFileDialog>(LoadFirstMap);
    AddRegister(script, L"HEAT", L"5");
  });
  const std::string codes = Codes(plant);
  EXPECT_TRUE(codes.starts_with("GAS=2 HEAT=")) << codes;
  EXPECT_GT(ReadInt(codes.c_str() + 11), 1'000'000) << codes;
}

TEST(RegisterMaps, GiveTheirNameWhenTheKeyboardChoosesOne) {
  const GenericModbusPlant plant("");
  plant.root.Write(L"C:\\Cfg\\GMODBUS\\Boiler.xgmb", "<main/>");
  plant.root.Write(L"C:\\Cfg\\GMODBUS\\Pump.xgmb", "<main/>");
  Edit(plant, [](Script& script) {
    script.On<Editor>(Clicks(Editor::kSaveMap)).On<MapFileDialog>([](User& user) {
      user.Pick(MapFileDialog::kMaps, 0);
      user.Window().GetDlgItem(MapFileDialog::kMaps)->SetFocus();
      user.Press(VK_DOWN);
      EXPECT_STREQ(user.Text(MapFileDialog::kName), L"Pump");
      user.Click(IDCANCEL);
    });
  });
}

TEST(RegisterMaps, AreNeverLostOrReplacedUnasked) {
  const GenericModbusPlant plant("");
  plant.root.Write(L"C:\\Cfg\\GMODBUS\\Cut.xgmb", "<main><vari");
  plant.root.Write(L"C:\\Cfg\\GMODBUS\\Folder.xgmb\\file", "");
  const auto save_as = [](const wchar_t* name) {
    return [name](User& user) {
      user.Type(MapFileDialog::kName, name);
      user.Click(IDOK);
    };
  };
  Edit(plant, [&](Script& script) {
    script.On<Editor>(Clicks(Editor::kSaveMap))
        .On<MapFileDialog>(Clicks(IDOK))
        .OnMessage(34313)
        .On<MapFileDialog>(save_as(L"..\\default"))
        .OnMessage(32764)
        .On<MapFileDialog>([](User& user) {
          user.Pick(MapFileDialog::kMaps, 0);
          user.Click(IDOK);
        })
        .OnMessage(34314, IDNO)
        .On<MapFileDialog>(save_as(L"Folder"))
        .OnMessage(34314, IDYES)
        .OnMessage(62300)
        .On<MapFileDialog>(Clicks(IDCANCEL))
        .On<Editor>(Clicks(Editor::kLoadMap))
        .On<MapFileDialog>(Clicks(IDOK))
        .OnMessage(34315)
        .On<MapFileDialog>(LoadFirstMap)
        .OnMessage(34316)
        .On<MapFileDialog>(Clicks(IDCANCEL));
  });
}

TEST(RegisterDialog, RefusesWhatCannotBeRead) {
  const GenericModbusPlant plant(Register("A", 10, "<registers>4</registers><name>Taken</name>"));
  const struct {
    int field;
    const wchar_t* text;
    int message;
  } cases[] = {
      {Variable::kId, L"", 34215},           {Variable::kId, L"a b", 34216},
      {Variable::kId, L"A", 34219},          {Variable::kId, L"STATUS", 34219},
      {Variable::kId, L"VDTTM", 34219},      {Variable::kName, L"", 34217},
      {Variable::kName, L"a.b", 34218},      {Variable::kName, L"Taken", 34220},
      {Variable::kAddress, L"65535", 34221}, {Variable::kAddress, L"13", 34222},
      {Variable::kZero, L"0.0001", 550},     {Variable::kFullScale, L"x", 552},
      {Variable::kFullScale, L"-1", 553},
  };
  const auto fill = [](User& user) {
    Name(user, L"B", L"65534");
    for (const int id : {Variable::kZero, Variable::kFullScale}) user.Type(id, L"0");
  };
  Edit(plant, [&](Script& script) {
    script.On<Editor>(Clicks(Editor::kAdd)).On<Variable>(Clicks(Variable::kAnalog));
    for (const auto& c : cases) {
      script.On<Variable>([&](User& user) {
        fill(user);
        user.Type(c.field, c.text);
        user.Click(IDOK);
      });
      script.OnMessage(c.message);
    }
    script.On<Variable>([&](User& user) {
      fill(user);
      user.Click(IDOK);
    });
  });
}

TEST(RegisterDialog, KeepsWhatTheUserLeftAlone) {
  GenericModbusPlant plant(
      Register("A", 1,
               "<units>#SECONDS</units><precision>5</precision><analog>T</analog><analogType>2"
               "</analogType><analogFullScale>1500.5</analogFullScale><analogPrecision>18"
               "</analogPrecision>") +
      Register("B", 2,
               "<units>#/min</units><analog>T</analog><analogPrecision>8</analogPrecision>"));
  Edit(plant, [](Script& script) {
    script.On<Editor>([](User& user) { user.DoubleClick(Editor::kVariables, 0); })
        .On<Variable>([](User& user) {
          user.Click(Variable::kSampleMode + 4);
          EXPECT_TRUE(user.Window().GetDlgItem(Variable::kForTariffs)->IsWindowEnabled());
          user.Click(Variable::kAccess + 1);
          EXPECT_FALSE(user.Window().GetDlgItem(Variable::kForReports)->IsWindowEnabled());
          user.Click(IDOK);
        })
        .On<Editor>([](User& user) { user.DoubleClick(Editor::kVariables, 1); })
        .On<Variable>([](User& user) {
          user.Click(Variable::kAnalog);
          user.Click(IDOK);
        });
  });
  for (XmlNode* variable : NodeOf(plant).Node(L"variables")->Childs()) variable->Erase(L"guid");
  EXPECT_EQ(
      Texts(*NodeOf(plant).Node(L"variables")),
      "id=A name=Title A sampleMode=differential units=#SECONDS type=NUMERIC initAddress=1 "
      "registers=1 save=T incremental=F sign=F iee754=F wr=WRITE precision=5 varCode=2 "
      "analog=T analogType=2 analogPrecision=18 analogZero=0.000000 "
      "analogFullScale=1500.500000 "
      "id=B name=Title B sampleMode=average units=#/min type=NUMERIC initAddress=2 registers=1 "
      "save=T incremental=F sign=F iee754=F wr=READ precision=0 varCode=3 analog=F ");
}

TEST(RegisterDialog, LeadsTheKeyboardAlongItsRows) {
  GenericModbusPlant plant("");
  Edit(plant, [](Script& script) {
    script.On<Editor>(Clicks(kAddCoil)).On<Variable>([](User& user) {
      constexpr int kFields[] = {Variable::kName, Variable::kDescription, Variable::kId,
                                 Variable::kAddress};
      for (const int id : kFields) {
        EXPECT_TRUE(user.Window().GetDlgItem(id)->HasFocus()) << id;
        user.Press(VK_TAB);
      }
      user.Click(IDCANCEL);
    });
  });
}

TEST(RegisterDialog, SumsUpACounterUntilTheUserChoosesOtherwise) {
  GenericModbusPlant plant("");
  const auto add = [](const wchar_t* id, const wchar_t* address, const std::vector<int>& clicks) {
    return [=](User& user) {
      Name(user, id, address);
      for (const int control : clicks) user.Click(control);
      user.Click(IDOK);
    };
  };
  constexpr int kAdd = Editor::kAdd, kTick = Variable::kIncremental;
  Edit(plant, [&](Script& script) {
    script.On<Editor>(Clicks(kAdd)).On<Variable>(add(L"Sum", L"1", {kTick}));
    script.On<Editor>(Clicks(kAdd)).On<Variable>(add(L"Mean", L"2", {kTick, kTick}));
    script.On<Editor>(Clicks(kAdd)).On<Variable>(add(L"Top", L"3", {Variable::kSampleMode, kTick}));
  });
  std::string modes;
  for (const XmlNode* mode : All(*NodeOf(plant).Node(L"variables"), L"sampleMode")) {
    modes += WideToUtf8(mode->Value().View()) + " ";
  }
  EXPECT_EQ(modes, "differential average max ");
}

TEST(GenericModbusLimits, NameTheRefusedFieldAndBringItsPageToTheFront) {
  const GenericModbusPlant plant(Many(31, 1) + Register("SET", 50, "<wr>WRITE</wr>"));
  int refused = 0;
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [&](Script& script) {
    script
        .On<UserLimitsDialog>([&](User& user, UserLimitsDialog& limits) {
          EXPECT_EQ(limits.ShowLineOf(L"SET") + limits.ShowLineOf(L"B001"), 0);
          user.Type(refused = limits.FieldOf(L"N031", kMinW), L"2");
          user.Pick(limits.PageTabsOf(0), 0);
          EXPECT_STREQ(user.Text(refused), L"1");
          user.Click(IDOK);
        })
        .OnMessage(Message({L"Title N031\n\n", QDLoadString(32273), L"\n\n", QDLoadString(352)}))
        .On<UserLimitsDialog>([&](User& user) {
          EXPECT_STREQ(user.Text(refused), L"2");
          user.Type(refused + 1, L"2.5");
          user.Click(IDOK);
        });
  });
  EXPECT_EQ(plant.Stored(L"ViewSetups/ViewSetup/Check?Var=N031?"),
            "Var=N031 Nominal=0.000000 MaxW=1.000000 MaxD=1.000000 MinW=2.000000 MinD=2.500000 ");
  EXPECT_STREQ(plant.configuration.Value(L"ViewSetups/ViewSetup/Check?Var=N001?/MinW"),
               L"1.000000");
}

TEST(GenericModbusUnits, StoreOnlyWhatWasChanged) {
  GenericModbusPlant plant(Many(16) + Register("PRESSURE", 20, "<precision>2</precision>"));
  PressOption(plant.Driver(), QDDlgOptions::kUnits,
              [](Script& script) { script.On<UserUnitsDialog>(Clicks(IDOK)); });
  EXPECT_FALSE(plant.configuration.Dirty());
  plant.configuration.Root()->SetValue(L"UnitSetups/UnitSetup?DriverId=2?/Unit?Name=N002?/Decimals",
                                       7);
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UserUnitsDialog>([](User& user, UserUnitsDialog& units) {
      user.Click(units.DecimalsButton(L"N010", 1));
      user.Pick(units.PageTabsOf(0), 0);
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups/UnitSetup/Unit?Name=N002?"), "Name=N002 Decimals=7 ");
  EXPECT_EQ(plant.Stored(L"UnitSetups/UnitSetup/Unit?Name=N010?"), "Name=N010 Decimals=1 ");
  EXPECT_FALSE(plant.configuration.Root()->Node(L"UnitSetups/UnitSetup/Unit?Name=PRESSURE?"));
}

TEST(GenericModbusSelectionDialog, CountsNewTicksOverAllPages) {
  const GenericModbusPlant plant(Many(10, 40));
  Script script;
  script
      .On<UserSelectionDialog>([](User& user, UserSelectionDialog& dialog) {
        EXPECT_EQ(dialog.PageTabsOf(0), 0);
        EXPECT_EQ(dialog.Item<CTabCtrl>(dialog.PageTabsOf(1)).GetItemCount(), 4);
        user.Click(dialog.BoxOf(L"B040"));
        user.Click(dialog.BoxOf(L"N002") - 1);
        user.Click(dialog.BoxOf(L"N001") - 1);  // chosen before
        user.Click(dialog.BoxOf(L"B001"));
      })
      .OnMessage(Words(197, 2).text)
      .On<UserSelectionDialog>([](User& user, UserSelectionDialog& dialog) {
        EXPECT_FALSE(dialog.IsDlgButtonChecked(dialog.BoxOf(L"B001")));
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagScreen, 2, {L"Meter.N001", L"Other.X"}),
            "Meter.N002 Meter.B040 ");
}

TEST(GenericModbusSelectionDialog, OffersWhatServesOneOfTheKindsAsked) {
  const GenericModbusPlant plant(Register("IN", 1) + Register("OUT", 2, "<wr>WRITE</wr>"));
  Script script;
  script
      .On<UserSelectionDialog>([](User& user, UserSelectionDialog& dialog) {
        EXPECT_EQ(dialog.ShowLineOf(L"OUT"), 0);
        user.Click(dialog.BoxOf(L"IN"));
        user.Click(IDOK);
      })
      .On<UserSelectionDialog>(Clicks(IDOK));
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagHarmonics | kFlagScreen, 1), "Meter.IN ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagHarmonics, 0, {L"Meter.IN"}), "");
}

}  // namespace
