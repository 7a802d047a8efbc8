// Other installations and OPC servers are set up through the main window. The other installation is
// a real copy of the program.
#include "plugins/testing/dialogs.h"

#include "administration/add_device_dialog.h"
#include "administration/device_system_dialog.h"
#include "app/configuration.h"
#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "ctrlsupport/buttons.h"
#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "plugins/common/map_editor.h"
#include "plugins/merdan/device_dialog.h"
#include "plugins/merdan/selection_screen.h"
#include "plugins/merdan/variable_browser.h"
#include "plugins/opc_client/device_dialog.h"

#include "deviceconfig/setup_testing.h"
#include "support/value.h"
#include "systemevents/system_events_server.h"
#include "testing/installed_program.h"
#include "testing/simulated_opc_server.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"

namespace {

constexpr wchar_t kFile[] = L"C:\\plant\\Cfg\\default.xcfg";
constexpr int kLongWait = 60000;
enum { kDevicesCommand = 31871, kParents = 6001, kAddParent = 6002, kRemoteLink = 5101 };
enum { kName = 5001, kAddress = 5005, kPort = 5007 };

class OutsideDevices : public SetupTest {
 protected:
  OutsideDevices() { SetupLocalize(); }
  ~OutsideDevices() override {
    frame_.reset();
    StopBehindTheFrame(devices_);
  }

  void Start(const std::string& drivers) {
    root_.Write(kFile, "<main><Information><Version>2.7.2a</Version></Information><CommSystem>" +
                           drivers + "</CommSystem></main>");
    ASSERT_TRUE(LoadConfiguration());
    frame_.emplace(
        MainFrameParts{.services = no_services_, .program = L"C:\\plant\\bin\\my program"});
    ASSERT_TRUE(frame_->Create(L"Meridane", {}));
    frame_->Show();
    frame_->StartCommSystem();
  }
  void EditDevices() { frame_->SendMessage(WM_COMMAND, kDevicesCommand); }

  static bool Shows(const wchar_t* name, double wanted) {
    return ui::WaitFor(
        [&] {
          QDDriverVariable variable(name);
          QDValue value;
          return variable.Lock() && variable.ReadValue(value) && value.Numeric() == wanted;
        },
        kLongWait);
  }

  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  const std::vector<RunModeService> no_services_;
  std::optional<CMainFrame> frame_;
};

TEST_F(OutsideDevices, AnOpcClientKeepsItsHistoryUnderANewName) {
  const LocalOpcServer server;
  server->Set(L"Boiler.Temp", {OpcVariant::kDouble, 71.5});
  Start(Parent("OPCCLIENT", "Old",
               "<Address>opcda://localhost/Simulated.1</Address><SavePeriod>1</SavePeriod>"
               "<variables><variable><id>T</id><type>NUMERIC</type><group>Boiler</group>"
               "<item>Temp</item><wr>READ</wr><save>T</save></variable></variables>"));
  const auto file_of = [now = QDDateTime::UTC()](const wchar_t* device) {
    return Format(L"..\\Data\\%04d\\01\\%s 01-%04d.std", now.Year() - 1, device, now.Year() - 1);
  };
  root_.Write(file_of(L"Old").c_str(), "its past");
  ui::Script script(kLongWait);
  script.On<QDDlgDeviceSystemCfg>([](ui::User& user) { user.DoubleClick(kParents, 0); })
      .On<QDDlgNewModifyOPCClient>(Enters({{kName, L"New"}}))
      .On<QDDlgDeviceSystemCfg>(Clicks(IDOK));
  EditDevices();
  EXPECT_TRUE(Shows(L"New.T", 71.5));
  EXPECT_EQ(root_.Read(file_of(L"New").c_str()), "its past");
}

// The controls of that kind in the other installation's choice of variables.
template <typename Control>
std::vector<Control*> ControlsOf(CWnd& dialog) {
  std::vector<Control*> found;
  // Windows are numbered in the order of their making.
  for (uintptr_t number = dialog.Handle().number; IsWindow(HWND(number)); ++number) {
    if (auto* control = dynamic_cast<Control*>(CWnd::FromHandle(HWND(number)))) {
      found.push_back(control);
    }
  }
  return found;
}

// Turns the tabs around it until it is in sight.
void Reveal(CWnd& window) {
  if (dynamic_cast<CDialog*>(&window)) return;
  CWnd& parent = *window.GetParent();
  Reveal(parent);
  if (!dynamic_cast<QDCtrlTab*>(&parent)) return;
  const int tabs = parent.Item<CTabCtrl>(QDCtrlBase::kInner).GetItemCount();
  for (int tab = 0; tab < tabs && !window.IsWindowVisible(); ++tab) {
    ui::User(parent).Pick(QDCtrlBase::kInner, tab);
  }
}

void Click(QDCtrlBase& control) {
  Reveal(control);
  ui::User(control).Click(QDCtrlBase::kInner);
}

auto Ticking(std::set<QDWString> names) {
  return [names = std::move(names)](ui::User& user) {
    for (QDCtrlCheck* box : ControlsOf<QDCtrlCheck>(user.Window())) {
      if (names.contains(box->Id())) Click(*box);
    }
    user.Click(IDOK);
  };
}

void TickAll(ui::User& user) {
  for (QDCtrlMultiCheck* button : ControlsOf<QDCtrlMultiCheck>(user.Window())) {
    if (button->GetDlgItemText(QDCtrlBase::kInner) == QDLoadString(183)) Click(*button);
  }
  // Demands and energies have no such button.
  const std::vector<QDCtrlCheck*> boxes = ControlsOf<QDCtrlCheck>(user.Window());
  EXPECT_GT(std::ranges::count_if(boxes, &QDCtrlCheck::IsChecked), 200);
  for (QDCtrlCheck* box : boxes) {
    if (!box->IsChecked()) Click(*box);
  }
  user.Click(IDOK);
}

HTREEITEM FindItem(CTreeCtrl& tree, HTREEITEM first, const wchar_t* text) {
  for (HTREEITEM item = first; item; item = tree.GetNextSiblingItem(item)) {
    if (tree.GetItemText(item) == text) return item;
    tree.Expand(item);
    if (const HTREEITEM inner = FindItem(tree, tree.GetChildItem(item), text)) return inner;
  }
  return nullptr;
}

auto Choosing(const wchar_t* device) {
  return [device](ui::User& user) {
    auto& tree = user.Window().Item<CTreeCtrl>(CDlgAddVarMerdan::kTree);
    user.PickNode(CDlgAddVarMerdan::kTree, FindItem(tree, tree.GetRootItem(), device));
    user.Click(IDOK);
  };
}

// It checks its users, and has the analysers "Meter1" (230 V, 12 kWh) and "Señal 2" (240 V).
class AnotherInstallation : public OutsideDevices {
 protected:
  void SetUp() override {
    const char* const security = "root/drive_c/ProgramData/Halvorn/Meridane/Cfg/Security.xcfg";
    other_.Replace(security, ">pw<", ">contraseña<");
    other_.Replace(security, "<Resources>",
                   "<Resources><Resource><Type>Device</Type><Id>3</Id></Resource>"
                   "<Resource><Type>Device</Type><Id>4</Id></Resource>");
    other_.Replace(other_.kConfiguration, "<Authentication>F", "<Authentication>T");
    other_.Replace(other_.kConfiguration, "</ChildDevices>",
                   "<ChildDevice><Driver>Arvel</Driver><Id>4</Id><Name>Señal 2</Name>"
                   "<StNum>3</StNum></ChildDevice></ChildDevices>");
    other_.Replace(
        other_.kConfiguration, "</CommSystem>",
        "</CommSystem><DeviceGroups><Devices><Device><Id>2</Id></Device>"
        "<Device><Id>3</Id></Device><Device><Id>4</Id></Device></Devices></DeviceGroups>");
    other_.Replace("plant.txt", "unit 2 ",
                   "input 1496*2 is 12\n"
                   "unit 3\ninput 0*2 is 24000\ninput 10031 is 1\ninput 10060 clock\n"
                   "input 10072 is 1\ninput 11100*2 is 808727344\ninput 12161 is 1\n"
                   "unit 2 ");
    std::filesystem::create_directory_symlink(MERIDANE_TREE "/pictures", other_.Path("pictures"));
    ASSERT_TRUE(other_.StartPlant());
    other_.Start("RELOAD");
    for (const char* meter : {"Meter1", "Se%C3%B1al%202"}) {
      const std::string path = Format("/services/user/values.xml?var=%s.VI1", meter);
      const auto is_read = [&] {
        return other_.Ask(path, "-g --anyauth -u ana:contraseña").find("0.0") != std::string::npos;
      };
      ASSERT_TRUE(ui::WaitFor(is_read, kLongWait));
    }
    Start("");
  }

  // As "Far", and then `last_button` in the editor of devices.
  void AddIt(int last_button) {
    using Dialog = QDDlgNewModifyMerdan;
    ui::Script script(kLongWait);
    script.On<QDDlgDeviceSystemCfg>(Clicks(kAddParent))
        .On<QDDlgDeviceSystemAddDevice>(Clicks(kRemoteLink))
        .On<Dialog>(Enters({{kName, L"Far"},
                            {kAddress, L"127.0.0.1"},
                            {kPort, QDFormat(L"%d", other_.http_port)},
                            {Dialog::kUser, L"ana"},
                            {Dialog::kPassword, L"contraseña"}}))
        .On<QDDlgDeviceSystemCfg>(Clicks(last_button));
    EditDevices();
    if (last_button == IDOK) {
      ASSERT_TRUE(Shows(L"Far.STATUS", kStatusCommunicating));
    }
  }

  // Runs the editor of its variables, and saves as the program does when it is idle.
  void EditVariables(const std::function<void(ui::Script&)>& steps) {
    ui::Script script(kLongWait);
    script.On<QDDlgOptions>(Clicks(QDDlgOptions::kDevice));
    steps(script);
    script.On<QDDlgOptions>([](ui::User& user) { user.Close(); });
    ShowOptions(*LockedDriver(L"Far"));
    EXPECT_TRUE(!configuration_.Dirty() || configuration_.Save());
  }
  template <typename Ticks>
  static ui::Script& Add(ui::Script& script, const wchar_t* device, Ticks ticks) {
    return script.On<MapEditor>(Clicks(MapEditor::kAdd))
        .template On<CDlgAddVarMerdan>(Choosing(device))
        .template On<CDlgVarSelection>(ticks);
  }

  InstalledProgram other_{std::filesystem::path(MERIDANE_SOURCES) / "samples/smallest",
                          MERIDANE_TREE};
};

TEST_F(AnotherInstallation, ShowsTheVariablesThatAreTickedAndStoresNoPassword) {
  const std::string empty = root_.Read(kFile);
  AddIt(IDCANCEL);
  EXPECT_EQ(root_.Read(kFile), empty);
  ASSERT_NO_FATAL_FAILURE(AddIt(IDOK));
  const std::string added = root_.Read(kFile);
  EXPECT_NE(added.find("<User>ana</User>"), std::string::npos);
  EXPECT_EQ(added.find("contrase"), std::string::npos);

  const auto tick_three = [](int last_button) {
    return [last_button](ui::Script& script) {
      Add(script, L"Meter1", Ticking({L"Meter1.VI1", L"Meter1.AE"}));
      Add(script, L"Señal 2", Clicks(IDOK))
          .OnMessage(3320)
          .On<CDlgVarSelection>(Ticking({L"Señal 2.VI1"}))
          .On<MapEditor>(Clicks(last_button));
    };
  };
  EditVariables(tick_three(IDCANCEL));
  EXPECT_EQ(root_.Read(kFile), added);
  EditVariables(tick_three(IDOK));
  EXPECT_EQ(root_.Read(kFile).find("contrase"), std::string::npos);
  ASSERT_TRUE(!HasFailure() && frame_->ReloadAll(601));
  EXPECT_TRUE(Shows(L"Far.Meter1_VI1", 230));
  EXPECT_TRUE(Shows(L"Far.Señal_2_VI1", 240));
  EXPECT_TRUE(Shows(L"Far.Meter1_AE", 12));
  const std::string screen = Outline(*ScreenOf(*LockedDriver(L"Far")).Root());
  EXPECT_NE(screen.find("kWh"), std::string::npos) << screen;

  EditVariables([this](ui::Script& script) {
    script
        .On<MapEditor>([this](ui::User& user) {
          other_.End(SIGKILL);
          user.Click(MapEditor::kAdd);
        })
        .OnMessage(34774)
        .On<MapEditor>(Clicks(IDCANCEL));
  });
}

TEST_F(AnotherInstallation, GivesAllVariablesOfAnAnalyserWithTheirTitles) {
  ASSERT_NO_FATAL_FAILURE(AddIt(IDOK));
  std::set<QDWString> offered;
  EditVariables([&](ui::Script& script) {
    Add(script, L"Meter1", [&](ui::User& user) {
      for (QDCtrlCheck* box : ControlsOf<QDCtrlCheck>(user.Window())) offered.insert(box->Id());
      TickAll(user);
    }).On<MapEditor>(Clicks(IDOK));
  });
  XmlDocument file;
  ASSERT_TRUE(file.Load(kFile));
  std::set<QDWString> stored;
  for (const XmlNode* variable : ChildrenAt(file.Root(), L"CommSystem/Device/variables")) {
    const QDWString name = variable->Value(L"idMerdan");
    stored.insert(name);
    // Without a title it would go by that name.
    EXPECT_LT(variable->Value(L"name").Find(name), 0) << WideToUtf8(name.View());
  }
  EXPECT_TRUE(stored == offered) << stored.size() << " of " << offered.size();
}

TEST_F(AnotherInstallation, Walk) {
  ASSERT_NO_FATAL_FAILURE(AddIt(IDOK));
  ui::Walk({{"remote selection",
             [] { ShowOptions(*LockedDriver(L"Far")); },
             {QDDlgOptions::kDevice, MapEditor::kAdd, Choosing(L"Plc1")}}});
}

TEST_F(AnotherInstallation, ShowsALargeChoiceWholeOrScrollsToIt) {
  using Dialog = CDlgVarSelection;
  ASSERT_NO_FATAL_FAILURE(AddIt(IDOK));
  const auto look = [](ui::User& user) {
    CWnd& dialog = user.Window();
    const CWnd& choice = *ControlsOf<QDCtrlLayout>(dialog).front();
    dialog.SetClientSize({500, 400});
    static_cast<Dialog&>(dialog).OnMouseWheel({}, -100);
    const RECT whole = choice.GetRectIn(dialog);
    EXPECT_LT(whole.top, 0);
    EXPECT_EQ(whole.bottom, dialog.GetDlgItem(Dialog::kView)->GetRectIn(dialog).bottom);

    dialog.SetClientSize({whole.Width() + 20, whole.Height() + 60});
    ui::Inspect(dialog, "remote analyser");
    EXPECT_FALSE(dialog.GetDlgItem(Dialog::kBarDown)->IsWindowVisible());
    user.Click(IDCANCEL);
  };
  EditVariables([&](ui::Script& script) {
    Add(script, L"Meter1", look)
        .On<CDlgAddVarMerdan>(Clicks(IDCANCEL))
        .On<MapEditor>(Clicks(IDCANCEL));
  });
}

}  // namespace
