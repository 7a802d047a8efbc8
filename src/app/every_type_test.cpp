// One device of every type, all at once, with the real plug-ins behind the real web server.
#include "app/every_type_testing.h"

#include <fnmatch.h>

#include <set>
#include <sstream>

#include "app/configuration.h"
#include "core/driver_services.h"
#include "core/main_cfg.h"
#include "driversupport/device.h"
#include "driversupport/forcing.h"
#include "driversupport/history/virtual_file.h"
#include "driversupport/locked_driver.h"
#include "events/event_server.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/message_box.h"
#include "platform/ui/testing/script.h"
#include "plugins/plugins.h"
#include "scada/scada_server.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "testing/scripted_host.h"
#include "testing/simulated_opc_server.h"
#include "testing/wait_for.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"
#include "web/devices/kind_words.h"
#include "web/routes.h"
#include "web/server_testing.h"

namespace {

using namespace driver_type;
using every_type::Instruments;

constexpr QDDateTimeSpan kSavePeriod(0, 0, 15, 0, 0, 0);
const std::string kViewer = "?cxDpi=96?cyDpi=96?fontHeight=13";

// The types that can be set up over the web.
constexpr struct WebSetup {
  std::wstring_view type;
  const char* parameters;
  bool has_form = true;
} kWebSetups[] = {{kOstrak, "?ch=1"},
                  {kPelmar, "?ch=1"},
                  {kQuenby, "?ch=1"},
                  {kRastel, "?ch=1"},
                  {kCO, "?setup=1"},
                  {kGaldor, "?type=INPUTSOUTPUTS"},
                  {kHadrel, "?type=INPUTSOUTPUTS", false},
                  {kFennick, "?type=INPUTSOUTPUTS", false},
                  {kElmara, "?type=INPUTS", false}};

std::string Utf8(const wchar_t* text) { return WideToUtf8(text); }

// An output of each type that has some, what it is forced to, and what its instrument is then told.
constexpr struct ForcedOutput {
  std::wstring_view type;
  const char *name, *value, *written;
} kForcedOutputs[] = {
    {kEskel, "DO1", "1", "coil 0=on "},      {kEskelTCP, "DO2", "1", "coil 1=on "},
    {kFalko, "DO1", "1", "coil 0=on "},      {kFalkoTCP, "DO2", "1", "coil 1=on "},
    {kGorran, "DO1", "1", "coil 0=on "},     {kIstrel, "DO2", "1", "coil 1=on "},
    {kMorquel, "DO1", "1", "coil 0=on "},    {kTamrik, "DO1", "1", "coil 1=on "},
    {kUlvane, "DO2", "1", "coil 1=on "},     {kSorvan, "DO1", "1", "coil 0=on "},
    {kOstrak, "RFC1", "1", "544=1 "},        {kPelmar, "ST1", "16", "769=65535 "},
    {kQuenby, "RST2", "1", "34=512 "},       {kRastel, "RST", "1", "25=65535 "},
    {kDovrin, "ST", "17", "coil 1=on "},     {kCO, "TESTCO", "1", "coil 9=on "},
    {kAbrel, "C1", "70000", "8=1 9=4464 "},  {kYalden, "C2", "70000", "2=1 3=4464 "},
    {kXarel, "DO12", "1", "4096=2048 "},     {kZephan, "C50", "70000", "226=1 227=4464 "},
    {kFennick, "DO4", "1", "41=8 "},         {kHadrel, "AOI1", "50", "WDW009801000007D0"},
    {kGenericModbus, "V", "12.5", "0=125 "}, {kGaldor, "DO2", "1", "=02"},
};
std::string FullName(const ForcedOutput& output) {
  return WideToUtf8(output.type) + "." + output.name;
}

// The nodes of that tag, however deep.
std::vector<const XmlNode*> All(const XmlDocument& document, const wchar_t* tag) {
  if (!document.IsOK()) return {};
  std::vector<const XmlNode*> nodes = {document.Root()};
  for (size_t i = 0; i < nodes.size(); ++i) {
    for (const XmlNode* child : nodes[i]->Childs()) nodes.push_back(child);
  }
  std::erase_if(nodes, [tag](const XmlNode* node) { return node->Tag() != tag; });
  return nodes;
}

// The millimetres that show all of a control or layout. `low` tells of the frames, and of what
// holds some, that have a height and less than that.
int HeightNeeded(const XmlNode& item, std::string& low) {
  constexpr int kTitle = 4;  // a line of kViewer
  const bool is_column = item.Tag() == L"vertical";
  int needed = 0;
  for (const XmlNode* child : item.Childs()) {
    int height = HeightNeeded(*child, low);
    if (const int size = ReadInt(child->Value(L"size")); is_column && size <= 0) {
      const bool is_flat = size == 0 && child->Tag() == L"box";
      if (is_flat || -size < height) AppendFormat(low, "%d of %d mm, ", -size, height);
      height = -size;
    }
    needed = is_column ? needed + height : std::max(needed, height);
  }
  return item.Tag() == L"box" && item.Node(L"text") ? needed + kTitle : needed;
}

void NameTypesAsShipped(QDMeridaneSetup& setup) {
  XmlDocument file;
  ASSERT_TRUE(file.Load(StoredPath(MERIDANE_SOURCES "/resources/program.xcfg").c_str()));
  setup.ReadDriversSetup(file.Node(L"Drivers"));
}

// Or else it is only a part of another type.
bool HasDriver(const wchar_t* type) {
  QDDriver* driver = QDCommSystem::NewParentDriver(type);
  if (!driver) driver = QDCommSystem::NewChildDriver(type);
  QDDriver::DeleteDriver(driver);
  return driver || std::wstring_view(type).starts_with(L"R$");
}

// "?var=Arvel.VI1?var=Arvel.VI2": the first few of that kind.
std::string Variables(QDDriver& driver, uint32_t kind, int most = 4) {
  std::string variables;
  for (auto it = driver.VariableNamesBegin(); it != driver.VariableNamesEnd() && most > 0; ++it) {
    tagSVariableInfo info;
    if (!driver.VariableInfo(it.VarIndex(), info) || !(info.flags & kind)) continue;
    variables += "?var=" + Utf8(driver.Name()) + "." + Utf8(it.Name());
    --most;
  }
  return variables;
}

// As several viewers do.
void ForEachAtOnce(const std::vector<QDDriver*>& drivers,
                   const std::function<void(QDDriver&)>& use) {
  constexpr int kViewers = 8;
  std::atomic<size_t> next = 0;
  std::vector<std::jthread> viewers;
  for (int i = 0; i < kViewers; ++i) {
    viewers.emplace_back([&] {
      for (size_t at; (at = next++) < drivers.size();) use(*drivers[at]);
    });
  }
}

using Names = std::set<std::string>;

Names FlaggedFor(QDDriver& driver, uint32_t kind) {
  Names names;
  for (auto it = driver.VariableNamesBegin(); it != driver.VariableNamesEnd(); ++it) {
    tagSVariableInfo info;
    unsigned index = 0;
    const bool exists = driver.LockVariable(it.Name(), index) && driver.VariableInfo(index, info);
    if (exists && info.flags & kind) names.insert(Utf8(it.Name()));
  }
  return names;
}

// What it offers to screens, but has not read: a row of its model's tables was forgotten.
std::string Unread(QDDriver& driver) {
  // Demands whose period has not ended, what is only forced, and a table.
  constexpr const char* kWithoutValue[] = {"*MD*", "RST*", "DOP*", "TEVE"};
  std::string unread;
  for (const std::string& name : FlaggedFor(driver, kFlagScreen)) {
    unsigned index = 0;
    QDValue value;
    driver.LockVariable(Utf8ToWide(name).c_str(), index);
    const bool may_lack = std::ranges::any_of(kWithoutValue, [&name](const char* pattern) {
      return fnmatch(pattern, name.c_str(), 0) == 0;
    });
    if (!may_lack && !driver.ReadValue(index, value)) unread += name + " ";
  }
  return unread;
}

class EveryType : public testing::Test {
 protected:
  EveryType() {
    constexpr int kWithCarPark = 0x11;
    SetupLocalize();
    setup_.SetVersion(kWithCarPark);
    setup_.SetCfgPath(L"C:\\Cfg\\");
    setup_.SetDataPath(L"C:\\Data\\");
    NameTypesAsShipped(setup_);
    opc_->Set(L"G.V", {OpcVariant::kDouble, 42});
    WriteConfiguration();
    std::filesystem::create_directory(root_.Path() + "/drive_c/Answers");
    EXPECT_TRUE(LoadConfiguration());
    InitializePlugins();
    system_.Start();
  }
  ~EveryType() override { system_.Reset(); }

  void WriteConfiguration() const {
    root_.Write(L"C:\\Cfg\\default.xcfg",
                "<main><Information><Version>2.7.2a</Version></Information><CommSystem>" +
                    instruments_.Configuration() + OutsideDevices() + "</CommSystem></main>");
    root_.Write(L"C:\\Cfg\\default.xcal",
                "<variablesGroups><variablesGroup><name>Sums</name><id>1</id><variables><variable>"
                "<name>TWICE</name><sampleMode>AVERAGE</sampleMode><value>2*[GMODBUS.V]</value>"
                "</variable></variables></variablesGroup></variablesGroups>");
    std::string forces, named;
    for (const ForcedOutput& output : kForcedOutputs) {
      const std::string name = FullName(output);
      AppendFormat(forces, "<force><variable>[%s]</variable><value>%s</value></force>", name,
                   output.value);
      AppendFormat(named, "<variable><id>%s</id><value>%s</value></variable>", name, output.value);
    }
    root_.Write(L"C:\\Cfg\\default.xeve",
                "<main><events><event><id>6B1E0C52-7A43-4D19-9C20-51F3A8D0E011</id>"
                "<name>High</name><condition>[GMODBUS.V]&gt;0</condition><record>T</record>"
                "<actions><activate>" +
                    forces + "</activate></actions></event></events></main>");
    root_.Write(L"C:\\Cfg\\7.Panel.XSCN", "<scadaLayout><page><forceValues><id>f</id>" + named +
                                              "</forceValues></page><id>7</id></scadaLayout>");
    root_.Write(L"C:\\Cfg\\default.xpark",
                "<oxbel><counters><counter><id>n</id><name>North</name>"
                "<sensors><sensor>Cadwel</sensor></sensors></counter></counters></oxbel>");
  }

  // The other installation is this very one.
  std::string OutsideDevices() const {
    return Format(
        "<Device>%s<Address>127.0.0.1</Address><Socket>%d</Socket><Uri>/</Uri></Device>"
        "<Device>%s<Address>%s</Address><variables><variable><id>V</id><name>V</name>"
        "<type>NUMERIC</type><group>G</group><item>V</item><wr>READ</wr><format>ORIGINAL</format>"
        "<sampleMode>last</sampleMode><save>T</save><varCode>1</varCode></variable></variables>"
        "</Device>"
        "<Device>%s<Address>127.0.0.1</Address><Socket>%d</Socket><Anonymous>T</Anonymous>"
        "<variables><variable><id>V</id><idMerdan>Kestrom.VI1</idMerdan><wr>READ</wr><save>T</save>"
        "<varCode>1</varCode><hasScada>T</hasScada><hasReport>T</hasReport><hasGSTD>T</hasGSTD>"
        "</variable></variables></Device>",
        Instruments::Named(kIpCamera), camera_.Port(), Instruments::Named(kOpcClient),
        Utf8(LocalOpcServer::kUrl), Instruments::Named(kMerdan), web_.server.server.Port());
  }

  // The virtual ones too.
  std::vector<QDDriver*> Drivers() const {
    std::vector<QDDriver*> all;
    for (QDDriver* driver : system_.Drivers()) all.push_back(driver);
    for (QDDriver* driver : system_.VirtualDrivers()) all.push_back(driver);
    return all;
  }

  // Until `holds` has been true of each of them; gives the names of those that are left.
  static std::string Await(
      std::vector<QDDriver*> drivers, const std::function<bool(QDDriver&)>& holds,
      const std::function<void()>& each_round = [] {}) {
    WaitFor([&] {
      each_round();
      std::erase_if(drivers, [&](QDDriver* driver) { return holds(*driver); });
      return drivers.empty();
    });
    std::string left;
    for (QDDriver* driver : drivers)
      AppendFormat(left, "%s:%d ", Utf8(driver->Name()), driver->Status());
    return left;
  }

  // A camera rests until somebody looks.
  bool IsWell(QDDriver& driver) const {
    if (std::wstring_view(driver.Class()) != kIpCamera)
      return driver.Status() == kStatusCommunicating;
    return web_.Ask("devices/deviceState.xml?id=IPCAM").body.find("<image64>") != std::string::npos;
  }

  std::string Time() const { return "?begin=" + DateText(begin_) + "?end=" + DateText(clock_); }

  bool HasRecord(QDDriver& driver) const {
    const std::string variables = Variables(driver, kFlagStandard);
    return web_.Ask("user/records.xml" + variables + Time() + "?period=ALL").body.find("<value>") !=
           std::string::npos;
  }

  void LetAPeriodPass() {
    clock_ += kSavePeriod;
    for (QDDriver* driver : system_.ParentDrivers()) driver->OneHzCall(clock_);
  }

  // A remote installation continues the history that it finds at its start.
  void ResumeHistory(QDDriver& remote) {
    const QDDateTime last =
        begin_ + QDDateTimeSpan(0, 23, 0, 0, 0, 0);  // before the analyser's first
    QDWString path;
    dynamic_cast<QDDriverDevice&>(remote).FileName(path, last, QDDriverDevice::kFileStd);
    QDVirtualFile::CNewFileTemplate header(L"1.0");
    header.AddHeaderVariable(kSavePeriod.TotalSeconds());
    header.AddHeaderVariable(remote.Name());
    {
      QDVirtualFile file;
      ASSERT_TRUE(OpenToAdd(file, path, [&] { return QDVirtualFile::Create(path, header); }));
      ASSERT_TRUE(file.NewRecord());
      file.SetDateRecord(last.OleDateTime());
      file.SetValue(1, QDVirtualFile::kNoValue);
      ASSERT_TRUE(file.Update());
    }
    EXPECT_TRUE(remote.LoadCfg(*configuration_.DeviceNode(remote.Name())));
  }

  void NoteAsked(const std::string& path) {
    const std::lock_guard lock(asked_mutex_);
    asked_.insert(path.substr(0, path.find('?')));
  }
  // Expects a document, and keeps it for ExpectAllWellFormed.
  XmlDocument Get(const std::string& path, const std::string& root = "/services/") {
    NoteAsked(path);
    const ServedWeb::Answer answer = web_.AskPath(root + path);
    EXPECT_EQ(answer.status, 200) << path;
    XmlDocument document;
    if (answer.status != 200) return document;
    EXPECT_TRUE(document.Parse(answer.body.c_str())) << path;
    std::string low;
    if (document.IsOK()) HeightNeeded(*document.Root(), low);
    EXPECT_EQ(low, "") << path << ": lower than what they hold";
    std::string file = path.substr(0, 100);
    std::ranges::replace_if(
        file, [](char c) { return !std::isalnum(c); }, '_');
    root_.Write(QDFormat(L"C:\\Answers\\%d %s", ++answers_, Utf8ToWide(file).c_str()), answer.body);
    return document;
  }
  void Put(const std::string& path, const std::string& body) {
    NoteAsked(path);
    EXPECT_EQ(web_.Ask(path, body).status, 204) << path << body;
  }

  void AskForValues(QDDriver& driver, const std::string& id) {
    for (const char* route : {"user/deviceInfo.xml", "user/varInfo.xml", "user/values.xml",
                              "devices/devicesSelectionInfo.xml", "devices/deviceState.xml"}) {
      EXPECT_TRUE(Mentions(Get(route + id + "?type=ALL"), driver.Name())) << route << id;
    }
    Get("devices/statusTable.xml?device=" + Utf8(driver.Name()));
  }

  void AskForScreens(const std::string& id) {
    const XmlDocument information = Get("devices/deviceInfo.xml" + id);
    const XmlNode* views = information.Node(L"device/views");
    ASSERT_TRUE(views) << id;
    for (const XmlNode* view : views->Childs()) {
      Get("devices/varsViewer.xml" + id + kViewer + "?type=" + Utf8(view->Value(L"id")));
    }
  }

  // For each use that it is offered for. Outputs, and what a car park's displays show, are chosen
  // in windows only.
  void AskForSelections(QDDriver& driver, const std::string& id) {
    const std::wstring_view type = driver.Class();
    if (type == kHarrow || type == kTalvery) return;
    for (const char* use : {"SCADA", "REPORT", "GSTD", "GARM", "GFO", "GXFO", "GDEVQ", "GVEVQ"}) {
      if (driver.Flags() & KindOfWord(use)) {
        Get("devices/varsSelection.xml" + id + kViewer + "?type=" + use);
      }
    }
  }

  void AskForHistory(QDDriver& driver) {
    for (uint32_t kind = kFlagStandard; kind <= kFlagExtendedEvents; kind <<= 1) {
      const std::string variable = Variables(driver, driver.Flags() & kind, 1);
      if (variable.empty()) continue;
      const bool is_events = kind & (kFlagDeviceEvents | kFlagMovements);
      Get((is_events ? "devices/eventsTable.xml" : "logger/table.xml") + variable + Time());
      if (kind & KindOfWord("GRAPH")) Get("logger/graph.xml" + variable + Time());
      if (kind == kFlagStandard) Get("user/records.xml" + variable + Time());
    }
  }

  void Force(QDDriver& driver, const std::string& id) {
    constexpr size_t kName = std::string_view("?var=").size();
    if (const std::string output = Variables(driver, kFlagForcible, 1); !output.empty()) {
      Get("devices/forceVariablesSetup.xml" + id + output + kViewer);
      for (const char* route : {"devices/forceVariables.xml", "user/forceVariables.xml"}) {
        Put(route + id, "<forceVariables><forceVar><forceName>" + output.substr(kName) +
                            "</forceName><forceValue>0</forceValue></forceVar></forceVariables>");
      }
    }
  }

  // All that its selection offers.
  void ResetExtremes(QDDriver& driver, const std::string& id) {
    if (!(driver.Flags() & kFlagMaxMin)) return;
    const XmlDocument offer = Get("devices/varsSelection.xml" + id + kViewer + "?type=MAXMIN");
    std::string extremes;
    for (const XmlNode* check : All(offer, L"check")) {
      if (check->Node(L"id")) AppendElement(extremes, "id", check->Value(L"id"));
    }
    EXPECT_NE(extremes, "") << id;
    Put("values/resetValues.xml", "<resetValues>" + extremes + "</resetValues>");
  }

  // Posts its form with the choices that it came with.
  void ReadAndWriteSetup(QDDriver& driver, const std::string& id) {
    const auto* const setup = std::ranges::find(kWebSetups, driver.Class(), &WebSetup::type);
    if (setup == std::end(kWebSetups)) return;
    const std::string wanted = id + setup->parameters;
    const XmlDocument form =
        setup->has_form ? Get("devices/readSetup.xml" + wanted + kViewer) : XmlDocument();
    std::string posted;
    for (const XmlNode* list : All(form, L"comboBox")) {
      const XmlNode* const chosen = list->Node(L"option?selected=T?");
      if (!chosen) continue;
      AppendFormat(posted, "<variable><id>%s</id><value>%s</value></variable>",
                   Utf8(list->Value(L"id")), Utf8(chosen->Value(L"value")));
    }
    Put("devices/writeSetup.xml" + wanted, "<form>" + posted + "</form>");
  }

  static bool Mentions(const XmlDocument& document, const wchar_t* name) {
    QDString text;
    if (document.IsOK()) document.CreateXmlCode(text, true);
    return text.Find((">" + Utf8(name)).c_str()) >= 0;
  }

  void AskForAllDevices() {
    for (const char* path : {"devices/devices.xml", "devices/statusTree.xml", "user/devices.xml",
                             "devices/statusTree.xml?type=BYDRIVER"}) {
      Get(path);
    }
    const XmlDocument types = Get("system/information.xml");
    for (const QDDriver* driver : system_.Drivers()) {
      EXPECT_TRUE(Mentions(types, driver->Class())) << Utf8(driver->Class());
    }
    for (const char* path : {"engine/getCommSystem.xml", "commsystem/get.xml"}) {
      Get(path, "/3.0/services/");
    }
  }

  void ExpectAllWellFormed() const {
    int status = -1;
    const std::string errors =
        RunCommand("xmllint --noout '" + root_.Path() + "/drive_c/Answers/'* 2>&1", &status);
    EXPECT_EQ(status, 0) << errors;
  }

  void ExpectNoRouteForgotten() const {
    const std::set<std::string_view> of_devices = {"devices/", "values/", "logger/", "user/"};
    for (const WebRoute& route : WebRoutes()) {
      const std::string path = std::string(route.group) + std::string(route.name);
      EXPECT_TRUE(!of_devices.contains(route.group) || asked_.contains(path))
          << path << ": this test asks it of no device";
    }
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  Instruments instruments_;
  LocalOpcServer opc_;
  ScriptedHost camera_{
      [](const auto& request) { return request.Reply(200, "JFIF", "image/jpeg"); }};
  QDCommSystem system_;
  QDEventServer events_;
  const ServedWeb web_;
  QDDateTime clock_ = QDDateTime::UTC();
  const QDDateTime begin_ = clock_ - QDDateTimeSpan(2, 0, 0, 0, 0, 0);
  std::mutex asked_mutex_;
  std::set<std::string> asked_;
  std::atomic<int> answers_ = 0;
};

TEST(ShippedSetup, NamesEveryTypeThatIsNotVirtual) {
  QDMeridaneSetup setup;
  NameTypesAsShipped(setup);
  for (const CDriverInfo& row : DriverCatalogue(false)) {
    EXPECT_TRUE(setup.IsDriverEnabled(row.type))
        << Utf8(row.type) << ": no name in resources/program.xcfg";
  }
}

// The alarm and the screen were loaded before any instrument had answered.
TEST_F(EveryType, IsForcedByTheWebAScreenAndAnAlarm) {
  const std::vector<QDDriver*> drivers = Drivers();
  ASSERT_EQ(Await(drivers, [this](QDDriver& one) { return IsWell(one); }), "");
  std::string forgotten;
  for (QDDriver* driver : drivers) {
    if (std::ranges::count(kForcedOutputs, driver->Class(), &ForcedOutput::type) > 0) continue;
    const std::wstring_view type = driver->Class();
    if (type.starts_with(L"R$")) continue;
    if (type == kCadwel || type == kHarrow || type == kTalvery) continue;  // lights, no outputs
    for (auto it = driver->VariableNamesBegin(); it != driver->VariableNamesEnd(); ++it) {
      QDDriverVariable variable(Format(L"%s.%s", driver->Name(), it.Name()).c_str());
      tagSVariableValueInfo info;
      if (CanBeForced(variable, info)) forgotten += Utf8(variable.Name()) + " ";
    }
  }
  EXPECT_EQ(forgotten, "") << "no row in kForcedOutputs";

  const auto document = [](std::span<const ForcedOutput> outputs) {
    std::string body;
    for (const ForcedOutput& output : outputs) {
      AppendFormat(body,
                   "<forceVar><forceName>%s</forceName><forceValue>%s</forceValue></forceVar>",
                   FullName(output), output.value);
    }
    return "<forceVariables>" + body + "</forceVariables>";
  };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"web",
       [&] {
         for (const ForcedOutput& output : kForcedOutputs) {
           Put("devices/forceVariables.xml?id=" + WideToUtf8(output.type), document({&output, 1}));
         }
       }},
      {"screen", [&] { Put("scadas/forceVariables.xml?id=Panel", document(kForcedOutputs)); }},
      {"alarm", [&] { events_.CheckEvents(QDDateTime::LTC()); }},
  };
  setup_.SetRuntime(true);
  QDScadaServer::instance->Start();
  for (const auto& [way, force] : ways) {
    std::map<std::wstring_view, std::string> written;
    for (const ForcedOutput& output : kForcedOutputs) instruments_.TakeWritten(output.type);
    force();
    for (const ForcedOutput& output : kForcedOutputs) {
      std::string& told = written[output.type];
      const bool is_told = WaitFor([&] {
        told += instruments_.TakeWritten(output.type);
        return told.find(output.written) != told.npos;
      });
      EXPECT_TRUE(is_told) << way << " " << FullName(output) << ": " << told;
    }
  }
  QDScadaServer::instance->Stop();
}

TEST_F(EveryType, GivesUpWhatItsInstrumentRefuses) {
  ASSERT_EQ(Await(Drivers(), [this](QDDriver& one) { return IsWell(one); }), "");
  std::vector<ForcedOutput> waiting(std::begin(kForcedOutputs), std::end(kForcedOutputs));
  std::erase_if(waiting, [](const ForcedOutput& one) { return one.type == kGaldor; });  // takes all
  root_.Write(L"C:\\log.txt", "");
  instruments_.RefuseWrites(true);
  for (const ForcedOutput& output : waiting) {
    QDDriverVariable variable(Utf8ToWide(FullName(output)).c_str());
    QDValue value;
    value.SetNumeric(std::stod(output.value));
    ASSERT_TRUE(variable.Lock()) << FullName(output);
    variable.SetValue(value);
  }
  WaitFor([&] {
    const std::string log = root_.Read(L"C:\\log.txt");
    std::erase_if(waiting, [&](const ForcedOutput& output) {
      return log.find(Format("\"%s\" refuses the value forced on %s\n", WideToUtf8(output.type),
                             output.name)) != log.npos;
    });
    return waiting.empty();
  });
  for (const ForcedOutput& output : waiting) ADD_FAILURE() << FullName(output) << " is still sent";
}

TEST_F(EveryType, GetsWellStoresAndAnswersEveryService) {
  const std::vector<QDDriver*> drivers = Drivers();
  std::set<std::wstring_view> running;
  for (QDDriver* driver : drivers) running.insert(driver->Class());
  for (const CDriverInfo& row : DriverCatalogue(false)) {
    EXPECT_EQ(running.contains(row.type), HasDriver(row.type))
        << Utf8(row.type) << ": every_type_testing.h has no instrument for it";
  }

  ASSERT_EQ(Await(drivers, [this](QDDriver& one) { return IsWell(one); }), "");
  Await(drivers, [](QDDriver& one) { return Unread(one).empty(); });
  for (QDDriver* driver : drivers) EXPECT_EQ(Unread(*driver), "") << Utf8(driver->Name());

  const LockedDriver remote(kMerdan);
  std::vector<QDDriver*> storing = drivers;
  std::erase_if(storing,
                [&](QDDriver* one) { return !(one->Flags() & kFlagStandard) || one == &*remote; });
  const auto has_record = [this](QDDriver& one) { return HasRecord(one); };
  EXPECT_EQ(Await(storing, has_record, [this] { LetAPeriodPass(); }), "");
  ResumeHistory(*remote);
  EXPECT_EQ(Await({&*remote}, has_record), "");

  ForEachAtOnce(drivers, [this](QDDriver& driver) {
    const std::string id = "?id=" + Utf8(driver.Name());
    AskForValues(driver, id);
    AskForScreens(id);
    AskForSelections(driver, id);
    AskForHistory(driver);
    Force(driver, id);
    ResetExtremes(driver, id);
    ReadAndWriteSetup(driver, id);
  });
  AskForAllDevices();
  ExpectAllWellFormed();
  ExpectNoRouteForgotten();
}

// Variables that are offered in one place only, or nowhere though they have values. The names are
// patterns of a shell.
enum Where { kNowhere, kOnlyInWindows, kOnlyToBrowsers };
constexpr struct Difference {
  const wchar_t* type;  // or what it begins with
  Where where;
  const char* names;
  const char* reason;
} kDifferences[] = {
    {L"", kNowhere, "VDTTM STATUS", "they tell of the driver, not of the plant"},
    {kMorvath, kNowhere, "*", "its closures and qualities, of which its own tables make use"},
    {kLomant, kNowhere, "ACP* C? C?? ALARM_*_DT ALARM_RELAY", "its screen shows them"},
    {kCO, kNowhere, "*_FLT BAT_RES STATUS*", "its screen shows them"},
    {kOstrak, kNowhere, "RFC? WM", "its set-up has them"},
    {kPelmar, kNowhere, "RFC? WM", "its set-up has them"},
    {kQuenby, kNowhere, "RST?", "they are forced, not shown"},
    {kRastel, kNowhere, "RST", "it is forced, not shown"},
    {kCadwel, kNowhere, "ALARMTIME BUSYDATE TEVE TMOV", "its screen and its tables have them"},
    {kIpCamera, kNowhere, "PTIME", "its picture tells it"},
    {L"R$PKC", kNowhere, "CROSSINGZONE", "it says how the counter is set up"},
    {kGorran, kNowhere, "DO2", "its dialog and its document have one output"},
    {kJandoral, kNowhere, "NER", "it marks records"},
    {kJandorin, kNowhere, "NER", "it marks records"},
    {kKestrom, kNowhere, "NER", "it marks records"},
    {kJandoral, kOnlyInWindows, "*", "browsers have no pages for days, weeks and inputs"},
    {kJandorin, kOnlyInWindows, "*", "browsers have no pages for days, weeks and inputs"},
    {kKestrom, kOnlyInWindows, "HXEVQ", "it is chosen without a page"},
    {kCO, kOnlyInWindows, "*", "browsers choose among the measured values"},
    {kGaldor, kOnlyInWindows, "CDP?", "browsers choose among the contacts"},
    {kHarrow, kOnlyInWindows, "VALUE", "what a display shows is chosen in windows"},
    {kTalvery, kOnlyInWindows, "VALUE?", "what a display shows is chosen in windows"},
    {L"R$PKC", kOnlyInWindows, "*", "browsers choose among the usual counts"},
    {L"R$SYS", kOnlyInWindows, "TEVE", "it is chosen without a page"},
    {kBosk, kNowhere, "AE CE IE NAE NCE NIE MDMX", "a tariff of the user has them"},
    {kDunmar, kNowhere, "AE CE IE NAE NCE NIE MDMX", "a tariff of the user has them"},
    {kMorvath, kOnlyInWindows, "CPWC* MD", "browsers choose no contracted powers"},
    {kBrannoc, kNowhere, "*NPER", "it counts what the concentrator cannot show"},
    {kBrannoc, kOnlyToBrowsers, "*NPER", "the concentrator's station has no page in windows"},
    {kYalden, kOnlyToBrowsers, "DOP*", "windows offer them among the outputs"},
    {kXarel, kOnlyToBrowsers, "DOP*", "windows offer them among the outputs"},
};

// Those of `names` that `others` lack, but for the known differences.
std::string Missing(const QDDriver& driver, const Names& names, const Names& others, Where where) {
  const std::wstring_view type = driver.Class();
  const auto is_known = [&](const std::string& name) {
    return std::ranges::any_of(kDifferences, [&](const Difference& one) {
      if (one.where != where || !type.starts_with(one.type)) return false;
      std::istringstream patterns(one.names);
      for (std::string pattern; patterns >> pattern;) {
        if (fnmatch(pattern.c_str(), name.c_str(), 0) == 0) return true;
      }
      return false;
    });
  };
  std::string missing;
  for (const std::string& name : names) {
    if (!others.contains(name) && !is_known(name)) missing += name + " ";
  }
  return missing;
}

// What a counter read at the ends of a period is for formulas and services: "AEB", "AEE".
Names WithoutEndsOfPeriods(const Names& names) {
  Names others = names;
  std::erase_if(others, [&](const std::string& name) {
    const std::string counter = name.substr(0, name.size() - 1);
    return names.contains(counter + 'B') && names.contains(counter + 'E');
  });
  return others;
}

std::string WithoutDevice(const wchar_t* name) {
  const std::string whole = Utf8(name);
  return whole.substr(whole.find('.') + 1);
}

// Ticks every box that is free.
Names OfferedInWindow(QDDriver& driver, uint32_t kinds) {
  constexpr int kFirstBox = 10000;
  bool opened = false;
  QDDriverServices::Selection chosen;
  ui::Script script;
  script.OnWindow([](CWnd&) { return true; },
                  [&](ui::User& user) {
                    opened = true;
                    for (int id = kFirstBox; CWnd* item = user.Window().GetDlgItem(id); ++id) {
                      auto* box = dynamic_cast<CButton*>(item);
                      if (box && box->IsWindowEnabled()) box->SetCheck(true);
                    }
                    user.Click(IDOK);
                  });
  QDDriverServices::SelectVarDlg(nullptr, &driver, chosen, static_cast<int>(kinds), 0);
  if (!opened) AfxMessageBox(L"It chose without a window.");
  Names names;
  for (const QDWString& name : chosen) names.insert(WithoutDevice(name));
  return names;
}

// The windows of a user's own variables are lists, which have no boxes.
bool HasBoxes(const QDDriver& driver) {
  const std::wstring_view type = driver.Class();
  return type != kGenericModbus && type != kOpcClient && type != kMerdan;
}

TEST_F(EveryType, OffersTheSameInWindowsAndToBrowsers) {
  const std::vector<QDDriver*> drivers = Drivers();
  ASSERT_EQ(Await(drivers, [this](QDDriver& one) { return IsWell(one); }), "");
  constexpr const char* kUses[] = {"EVENT", "SCADA", "REPORT", "GSTD",  "GARM",  "GFO",
                                   "GXFO",  "GDEVQ", "GVEVQ",  "GHEVQ", "THXEVQ"};
  for (QDDriver* driver : drivers) {
    for (const char* use : kUses) {
      const uint32_t kind = KindOfWord(use);
      if (!(driver->Flags() & kind) || !HasBoxes(*driver)) continue;
      SCOPED_TRACE(Utf8(driver->Name()) + " " + use);
      const Names flagged = FlaggedFor(*driver, kind), in_window = OfferedInWindow(*driver, kind);
      const std::string path =
          "devices/varsSelection.xml?id=" + Utf8(driver->Name()) + kViewer + "?type=" + use;
      XmlDocument selection;
      selection.Parse(web_.Ask(path).body.c_str());
      Names to_browsers;
      for (const XmlNode* check : All(selection, L"check")) {
        if (check->Value(L"enabled") != L"T") continue;
        for (const XmlNode* id : check->Childs()) {
          if (id->Tag() == L"id") to_browsers.insert(WithoutDevice(id->Value()));
        }
      }
      EXPECT_EQ(Missing(*driver, in_window, to_browsers, kOnlyInWindows), "");
      EXPECT_EQ(Missing(*driver, to_browsers, in_window, kOnlyToBrowsers), "");
      Names offered = in_window;
      offered.insert(to_browsers.begin(), to_browsers.end());
      EXPECT_EQ(Missing(*driver, WithoutEndsOfPeriods(flagged), offered, kNowhere), "");
      // A camera's picture is no variable.
      offered.erase("IMG");
      EXPECT_TRUE(std::ranges::includes(flagged, offered)) << "some have no such use";

      // A tariff takes no variable away; but with it Dunmar and Bosk offer the sums of their own.
      const std::wstring_view type = driver->Class();
      if (type == kDunmar || type == kBosk) continue;
      EXPECT_EQ(OfferedInWindow(*driver, kind | kFlagDiscriminable), in_window);
    }
  }
}

}  // namespace
