#include "administration/add_device_dialog.h"
#include "administration/device_system_dialog.h"
#include "administration/device_tree.h"
#include "administration/device_wizard.h"
#include "administration/groups_dialog.h"
#include "administration/line_warnings_dialog.h"
#include "administration/list_testing.h"
#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/hyperlink.h"

namespace {

enum { kParents = 6001, kAddParent, kRemoveParents = 6004, kChildren = 6006, kAddChild };
enum { kAddDevices = 5006, kAddGroup, kDevices = 5015, kGroups = 5018 };

std::string Entries(std::initializer_list<const char*> names) {
  std::string text;
  for (const char* name : names) text += Format("<Device><Id>id %s</Id></Device>", name);
  return "<Devices>" + text + "</Devices>";
}

std::string Group(const char* name, const std::string& inside = "") {
  return Format("<Group><Id>%s</Id>%s</Group>", name, inside);
}

class DeviceEditors : public SetupTest {
 protected:
  DeviceEditors() {
    Configure(Parent("COM_RS", "Bus", "<Port>3</Port>",
                     Child("Arvel", "Main", 1) + Child("Harrow", "Sign", 2)) +
                  Parent("COM_GMBTCP", "Net", "", Child("Arvel", "Pump", 2)) +
                  Parent("Xarel", "Gate", "<StNum>1</StNum><Type>ModbusTCP</Type>"),
              "<DeviceGroups>" + Entries({"Main", "Pump", "lost"}) + "<Groups>" +
                  Group("Hall", Entries({"Main", "Main", "Sign"}) + "<Groups>" + Group("Desk") +
                                    "</Groups>") +
                  Group("Yard") + "</Groups></DeviceGroups>");
  }
  int EditSystem() { return QDDlgDeviceSystemCfg(nullptr, Root()).DoModal(); }
  int EditGroups() { return CDlgDefineGroups(nullptr, Groups(), System()).DoModal(); }
  XmlNode* Groups() { return plant_.Node(L"DeviceGroups"); }
  static std::string Children(const char* type, int count) {
    std::string text;
    for (int i = 1; i <= count; ++i) text += Child(type, Format("%s %d", type, i), 100 + i);
    return text;
  }
};

TEST_F(DeviceEditors, OfferWhatFitsThePlace) {
  const auto offered = [this](XmlNode* parent, bool connections_only) {
    std::vector<int> ids;
    ui::Script script;
    script.On<QDDlgDeviceSystemAddDevice>([&](ui::User& user) {
      for (int id = 5050; id <= 5113; ++id) {
        if (user.Window().GetDlgItem(id)->IsWindowVisible()) ids.push_back(id);
      }
      user.Click(IDCANCEL);
    });
    parent ? AddChildDriver(nullptr, parent, Root())
           : AddParentDriver(nullptr, Root(), connections_only);
    return ids;
  };
  Configure(Parent("COM_PARKING", "Park", ""));
  EXPECT_EQ(offered(Named(L"Park"), false), std::vector({5085, 5098, 5111}));
  EXPECT_EQ(offered(nullptr, true),
            std::vector({5058, 5059, 5060, 5061, 5062, 5063, 5065, 5066, 5090, 5092, 5093, 5112}));

  XmlDocument product;
  product.Parse("<Drivers><Driver><Id>Zephan</Id><Name>Z</Name></Driver></Drivers>");
  setup_.ReadDriversSetup(product.Root());
  EXPECT_EQ(offered(nullptr, false), std::vector({5092, 5093}));
}

// From the first to the last column that differs from the background.
int InkWidth(const CBitmap& picture, int top, int bottom) {
  int first = picture.Width(), last = 0;
  for (int y = top; y < bottom; ++y) {
    for (int x = 0; x < picture.Width(); ++x) {
      if (picture.Pixel(x, y) == picture.Pixel(0, 0)) continue;
      first = std::min(first, x);
      last = std::max(last, x);
    }
  }
  return last - first + 1;
}

TEST_F(DeviceEditors, ShowTheWholeNamesOfConverters) {
  ui::SpeakLanguage(L"es");
  XmlDocument product;
  product.Create(L"Drivers");
  const std::pair<const wchar_t*, int> types[] = {
      {L"COM_MBTCP", 64412}, {L"COM_GTCP", 64413}, {L"COM_GUDP", 64414}, {L"COM_GMBTCP", 64415}};
  for (const auto& [type, name] : types) {
    XmlNode& driver = *product.Root()->NewChild(L"Driver");
    driver.SetValue(L"Id", type);
    driver.SetValue(L"Name", QDLoadString(name));
  }
  setup_.ReadDriversSetup(product.Root());
  ui::Script script;
  script.On<QDDlgDeviceSystemAddDevice>([](ui::User& user) {
    user.Window().GetDlgItem(IDCANCEL)->SetFocus();  // its mark would be ink
    int shown = 0;
    for (int id = 5058; id <= 5066; ++id) {
      const auto* link = dynamic_cast<QDHyperlink*>(user.Window().GetDlgItem(id));
      if (!link || !link->IsWindowVisible()) continue;
      ++shown;
      const RECT room = link->GetClientRect();
      const int end = link->ContentHeight();
      EXPECT_LE(end, room.bottom) << id;
      // What sets it apart from the others, such as "(Modbus/TCP)", is the last line.
      const std::wstring name(link->GetWindowText().View());
      const SIZE line = link->GetFont().TextSize(name.substr(name.rfind(L'(')).c_str());
      EXPECT_GE(InkWidth(link->Grab(), end - line.cy, end), line.cx - 3) << id;
    }
    EXPECT_EQ(shown, 4);
    user.Click(IDCANCEL);
  });
  AddParentDriver(nullptr, Root(), false);
  ui::SpeakLanguage(L"en");
}

TEST_F(DeviceEditors, WriteWhatGoesWithATypeAndKeepTheLimitsOfABus) {
  Configure(Parent("COM_PARKING", "Park", "", Children("Harrow", 5) + Children("Galdor", 9)) +
            Parent("COM_RS", "Bus", "", Children("Harrow", 5) + Children("Cadwel", 128)));
  const struct {
    const wchar_t* parent;
    int link;
    const wchar_t* type;
    int limit;
    const wchar_t* line = L"";
  } cases[] = {
      {nullptr, 5072, L"EskelTCP", 0, L"UDP"}, {nullptr, 5073, L"EskelTCP", 0, L"ModbusTCP"},
      {nullptr, 5062, L"COM_PARKING", 0},      {L"Park", 5085, L"Harrow", 5},
      {L"Park", 5098, L"Galdor", 0},           {L"Bus", 5085, L"Harrow", 0},
      {L"Bus", 5111, L"Cadwel", 128},          {L"Bus", 5087, L"GMODBUS", 0},
  };
  for (const auto& c : cases) {
    XmlDocument node = NewDriverNode(L"Device");
    ui::Script script;
    script.On<CDialog>(Clicks(c.link));
    if (c.limit) {
      script.OnMessage(QDFormat(QDLoadString(34423), c.type, c.limit))
          .On<CDialog>(Clicks(IDCANCEL));
    }
    QDDlgDeviceSystemAddDevice(nullptr, node.Root(), c.parent ? Named(c.parent) : nullptr)
        .DoModal();
    EXPECT_EQ(node.Value(L"Driver"), c.limit ? L"" : c.type);
    EXPECT_EQ(node.Value(L"Type"), c.line);
    EXPECT_EQ(node.Value(L"parkId").GetLength(), c.link == 5062 ? 8 : 0);
    EXPECT_EQ(node.Value(L"forcedAsShown"), c.link == 5087 ? L"T" : L"");
  }
}

TEST_F(DeviceEditors, AddDevicesToTheirGroupAndRemoveThemFromAll) {
  ui::Script script;
  script.On<QDDlgDeviceSystemCfg>(Clicks(IDOK));
  EXPECT_EQ(EditSystem(), IDCANCEL);

  setup_.SetVersion(0x11);  // the car-park program
  script
      .On<QDDlgDeviceSystemCfg>([](ui::User& user) {
        EXPECT_EQ(Rows(user, kParents), "Bus COM_RS|Gate Xarel|Net COM_GMBTCP|");
        EXPECT_EQ(Rows(user, kChildren), "Main Arvel|Sign Harrow|");
        user.Pick(kParents, 2), user.Click(kAddChild);
      })
      .On<QDDlgDeviceSystemAddDevice>([](ui::User& user) { user.Click(5267), user.Click(5077); })
      .On<QDDlgChildDeviceCfg>(Enters({{5600, L"Fan"}}))
      .On<QDDlgDeviceSystemCfg>(
          [](ui::User& user) { user.Pick(kParents, 0), user.Click(kRemoveParents); })
      .OnMessage(374, IDYES)
      .On<QDDlgDeviceSystemCfg>(Clicks(IDOK));
  EXPECT_EQ(EditSystem(), IDOK);
  EXPECT_FALSE(Named(L"Bus"));
  EXPECT_EQ(Groups()->Value(L"Groups/Group?Id=Net?/Devices/Device/Id"),
            Named(L"Fan")->Value(L"Id"));
  EXPECT_EQ(XmlOf(Groups()->Node(L"Devices")), Entries({"Pump", "lost"}));
  EXPECT_EQ(Groups()->Node(L"Groups/Group?Id=Hall?/Devices")->Size(), 0);
}

TEST_F(DeviceEditors, MoveADeviceWhereItFits) {
  const auto drag = [](ui::User& user, int from, int to) {
    Drag(user, kChildren, RowPoint(user, kChildren, from), kParents, RowPoint(user, kParents, to));
    return Rows(user, kChildren);
  };
  ui::Script script;
  script.On<QDDlgDeviceSystemCfg>([&](ui::User& user) {
    EXPECT_EQ(drag(user, 1, 2), "Main Arvel|Sign Harrow|");  // no such type there
    EXPECT_EQ(drag(user, 0, 1), "Main Arvel|Sign Harrow|");  // the gateway's own number
    EXPECT_EQ(drag(user, 0, 2), "Sign Harrow|");
    user.Click(IDOK);
  });
  EXPECT_EQ(EditSystem(), IDOK);
  EXPECT_TRUE(Named(L"Net")->Node(L"ChildDevices/ChildDevice?Id=id Main?"));

  Configure(Parent("COM_PARKING", "Park", "", Children("Harrow", 4)) +
            Parent("COM_RS", "Bus", "",
                   Child("Harrow", "A", 1) + Child("Harrow", "B", 2) + Child("Harrow", "C", 101) +
                       Child("GMODBUS", "D", 1)));
  EXPECT_TRUE(CanMoveDevices({Named(L"A")}, *Named(L"Park")));
  EXPECT_FALSE(CanMoveDevices({Named(L"A"), Named(L"B")}, *Named(L"Park")));
  EXPECT_FALSE(CanMoveDevices({Named(L"C")}, *Named(L"Park")));
  EXPECT_TRUE(CanMoveDevices({Named(L"D")}, *Named(L"Bus")));
}

TEST_F(DeviceEditors, AskForWhatADeviceTellsNotOverModbusTcp) {
  struct Own : QDDlgChildDeviceCfg {
    using QDDlgChildDeviceCfg::QDDlgChildDeviceCfg;
    bool AsksForSettings() const override { return true; }
    bool GetModbusTCPCfg(XmlNode* device) override {
      device->SetValue(L"Scale", L"HIGH");
      return true;
    }
  };
  SetChildDialog<Own>(L"Bosk");
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>",
                   Driver("ChildDevice", "Morvath", "Mains",
                          "<StNum>1</StNum><DownloadIEC>T</DownloadIEC>") +
                       Child("Bosk", "Oven", 2)) +
            Parent("COM_GMBTCP", "Net", "<Address>127.0.0.1</Address><Socket>1</Socket>"));
  const auto drag = [](ui::User& user) {
    Drag(user, kChildren, RowPoint(user, kChildren, 0), kParents, RowPoint(user, kParents, 1));
  };
  ui::Script script;
  script
      .On<QDDlgDeviceSystemCfg>([&](ui::User& user) {
        drag(user);
        EXPECT_EQ(Rows(user, kChildren), "Oven Bosk|");
        drag(user);
      })
      .On<Own>(Clicks(IDCANCEL))
      .On<QDDlgDeviceSystemCfg>([&](ui::User& user) {
        EXPECT_EQ(Rows(user, kChildren), "Oven Bosk|");
        drag(user);
      })
      .On<Own>(Clicks(IDOK))
      .On<QDDlgDeviceSystemCfg>([](ui::User& user) {
        EXPECT_EQ(Rows(user, kChildren), "");
        user.Click(IDOK);
      });
  EXPECT_EQ(EditSystem(), IDOK);
  EXPECT_EQ(Named(L"Mains")->Value(L"DownloadIEC"), L"F");
  EXPECT_EQ(Named(L"Oven")->Value(L"Scale"), L"HIGH");
}

TEST_F(DeviceEditors, EscapeAsksBeforeItLosesChanges) {
  const struct {
    int answer;
    int result;
  } cases[] = {{IDYES, IDOK}, {IDNO, IDCANCEL}, {IDCANCEL, IDCANCEL}};
  for (const auto& c : cases) {
    const auto escape = [](ui::User& user) { user.Press(VK_ESCAPE); };
    ui::Script script;
    script.On<QDDlgDeviceSystemCfg>([](ui::User& user) { user.DoubleClick(kChildren, 1); })
        .On<QDDlgChildDeviceCfg>(Enters({{5602, QDFormat(L"Gate %d", c.answer)}}))
        .On<QDDlgDeviceSystemCfg>([&](ui::User& user) {
          // Still the one that was changed.
          EXPECT_EQ(user.Window().Item<CListCtrl>(kChildren).GetNextSelected(), 1);
          escape(user);
        })
        .OnMessage(32472, c.answer);
    if (c.answer == IDCANCEL) script.On<QDDlgDeviceSystemCfg>(Clicks(IDCANCEL));
    EXPECT_EQ(EditSystem(), c.result);

    script.On<QDDlgDeviceSystemCfg>(escape);  // nothing to lose
    EXPECT_EQ(EditSystem(), IDCANCEL);
  }
}

TEST_F(DeviceEditors, TheWizardOffersFreePortsAndKeepsNoneForNothing) {
  SimulatedLine used(kModbusRtu), free(kModbusRtu);
  PlugIn(used, "COM9"), PlugIn(free, "COM10");
  Configure(Parent("JandoralRS", "Own", "<Type>RS</Type><Port>09</Port>"));
  const std::string before = XmlOf(Root());
  ui::Script script;
  script
      .On<QDDlgDeviceSystemWizzard>([](ui::User& user) {
        user.Click(5002);
        EXPECT_EQ(Rows(user, kParents).find("port 9"), std::string::npos);
        user.Pick(kParents, L"Serial port 10"), user.Click(IDOK);
      })
      .On<QDDlgDeviceSystemAddDevice>(Clicks(IDCANCEL))
      .On<QDDlgDeviceSystemWizzard>([](ui::User& user) {
        user.Click(5002), user.Click(IDCANCEL);  // back to the first page
        user.Click(IDOK);
      });
  EXPECT_EQ(QDDlgDeviceSystemWizzard(nullptr, Root()).DoModal(), IDCANCEL);
  EXPECT_EQ(XmlOf(Root()), before);
}

TEST_F(DeviceEditors, TheWizardAsksBeforeItsClosedWindowLosesADevice) {
  for (const int answer : {IDYES, IDNO}) {
    Configure(Parent("COM_GMBTCP", "Net", ""));
    ui::Script script;
    script
        .On<QDDlgDeviceSystemWizzard>(
            [](ui::User& user) { user.Click(5002), user.Pick(kParents, L"Net"), user.Click(IDOK); })
        .On<QDDlgDeviceSystemAddDevice>([](ui::User& user, QDDlgDeviceSystemAddDevice& dialog) {
          if (dialog.IsDlgButtonChecked(5267)) user.Click(5267);  // no search
          user.Click(5077);
        })
        .On<QDDlgChildDeviceCfg>(Enters({{5600, L"Fan"}}))
        .OnMessage(604, IDYES)
        .On<QDDlgDeviceSystemWizzard>([](ui::User& user) { user.Close(); })
        .OnMessage(63250, answer);
    EXPECT_EQ(QDDlgDeviceSystemWizzard(nullptr, Root()).DoModal(),
              answer == IDYES ? IDOK : IDCANCEL);
  }
}

TEST_F(DeviceEditors, NameGroupsAndFillThem) {
  ui::Script script;
  script
      .On<CDlgDefineGroups>([](ui::User& user) {
        EXPECT_EQ(Rows(user, kDevices), "id lost|Main|Pump|");
        user.Click(kAddGroup), user.EditLabel(L"YARD");
      })
      .OnMessage(393)
      .On<CDlgDefineGroups>([](ui::User& user) {
        user.PickNode(kGroups, Node(user, kGroups, {}));
        user.Click(kAddGroup);
        EXPECT_TRUE(Node(user, kGroups, {L"New group_1"}));
        user.EditLabel(L"Attic"), user.Click(kAddDevices);
      })
      .On<CDlgDefineGroupAddDevices>(Clicks(IDOK))
      .OnMessage(3323)
      .On<CDlgDefineGroupAddDevices>([](ui::User& user) {
        EXPECT_EQ(Rows(user, kDevices), "Gate|Main|Pump|Sign|");
        user.Pick(kDevices, 2), user.Click(IDOK);
      })
      .On<CDlgDefineGroups>([](ui::User& user) {
        user.PickNode(kGroups, Node(user, kGroups, {L"Hall"})), user.Click(5017);
      })
      .OnMessage(388, IDYES)
      .On<CDlgDefineGroups>([](ui::User& user) {
        user.Pick(kDevices, 0), PressIn(user, kDevices, VK_DELETE), user.Click(IDOK);
      });
  EXPECT_EQ(EditGroups(), IDOK);
  EXPECT_EQ(XmlOf(Groups()), "<DeviceGroups>" + Entries({"Main", "Pump", "Sign"}) +
                                 "<Groups>" +  // where "Sign" was is gone
                                 Group("Yard") + Group("New group") +
                                 Group("Attic", Entries({"Pump"})) + "</Groups></DeviceGroups>");
}

TEST_F(DeviceEditors, MoveAndCopyGroupsAndTheirDevices) {
  using Path = std::vector<const wchar_t*>;
  ui::Script script;
  script.On<CDlgDefineGroups>([](ui::User& user) {
    const auto at = [&](const Path& path) { return NodePoint(user, kGroups, path); };
    Drag(user, kDevices, RowPoint(user, kDevices, 1), kGroups, at({L"Yard"}), MK_CONTROL);
    user.PickNode(kGroups, Node(user, kGroups, {}));
    Drag(user, kDevices, RowPoint(user, kDevices, 2), kGroups, at({L"Yard"}));
    Drag(user, kGroups, at({L"Yard"}), kGroups, at({}), MK_CONTROL);
    Drag(user, kGroups, at({L"Yard"}), kGroups, at({L"Hall"}));
    Drag(user, kGroups, at({L"Hall"}), kGroups, at({L"Hall", L"Desk"}));  // never into itself
    user.Click(IDOK);
  });
  EXPECT_EQ(EditGroups(), IDOK);
  EXPECT_EQ(XmlOf(Groups()->Node(L"Devices")), Entries({"Main", "lost"}));
  EXPECT_EQ(XmlOf(Groups()->Node(L"Groups/Group?Id=Hall?/Groups")),
            "<Groups>" + Group("Desk") + Group("Yard", Entries({"Main", "Pump"})) + "</Groups>");
  EXPECT_TRUE(Groups()->Node(L"Groups/Group?Id=Yard_1?/Devices"));
  EXPECT_EQ(Groups()->Node(L"Groups")->Size(), 2);
}

TEST_F(DeviceEditors, AddGroupsTwentyLevelsDeep) {
  ui::Script script;
  script.On<CDlgDefineGroups>([](ui::User& user) {
    int levels = 0;
    for (; levels < 30 && user.Window().GetDlgItem(kAddGroup)->IsWindowEnabled(); ++levels) {
      user.Click(kAddGroup), user.EditLabel(L"Inner");
    }
    EXPECT_EQ(levels, 20);
    user.Click(IDCANCEL);
  });
  EXPECT_EQ(EditGroups(), IDCANCEL);
}

TEST_F(DeviceEditors, Walk) {
  using Warning = QDSetupCommSystem::QDSetupConnectionWarning;
  QDSetupCommSystem checker;
  checker.AddWarning({Warning::kNoLine, L"1", L"Main", 3, L"Bus", 19200, 9600, true});
  checker.AddWarning({Warning::kSharedStation, L"2", L"Pump", 4, L"Cellar", 9600, 9600, false});
  const auto system = [this] { EditSystem(); };
  const auto groups = [this] { EditGroups(); };
  ui::Walk({
      {"devices", system},
      {"add connection", system, {kAddParent}},
      {"add device", system, {kAddChild}},
      {"wizard", [this] { QDDlgDeviceSystemWizzard(nullptr, Root()).DoModal(); }},
      {"groups", groups},
      {"group devices", groups, {kAddDevices}},
      {"line warnings", [&] { QDDlgSetupCommSystemWarnings(nullptr, &checker).DoModal(); }},
  });
  ui::Script script;
  script.On<QDDlgDeviceSystemWizzard>([](ui::User& user) {
    user.Click(5002);
    ui::Inspect(user.Window(), "wizard connections");
    user.Click(IDCANCEL), user.Click(IDOK);
  });
  QDDlgDeviceSystemWizzard(nullptr, Root()).DoModal();
}

}  // namespace
