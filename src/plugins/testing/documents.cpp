#include "plugins/testing/documents.h"

#include <set>

#include "driversupport/device.h"
#include "driversupport/locked_driver.h"
#include "support/driver_types.h"
#include "testing/wait_for.h"
#include "tools/texts/locale_information.h"
#include "tools/xml/xml_testing.h"
#include "usrsupport/documents/plugin_documents.h"

namespace {

// Where there are no windows, nobody else registers the documents.
void Register(const QDDriver& driver) {
  static std::mutex mutex;
  const std::lock_guard lock(mutex);
  const CRuntimeClass* driver_class = driver.GetRuntimeClass();
  static std::set<const CRuntimeClass*> known;
  if (!known.insert(driver_class).second) return;
  if (!QDDriverServices::AddDeviceVarsViewer(driver_class, nullptr)) {
    QDDriverServices::Add(driver_class, nullptr, nullptr, nullptr);
  }
  PluginDocuments::Register(driver_class);
}

XmlDocument Asked(QDDriver& driver, const std::function<bool(QDString&, void*)>& ask) {
  Register(driver);
  QDDriverLayoutMetrics metrics;
  metrics.SetupMetrics(96, 96, 13);
  QDString xml;
  XmlDocument document;
  if (ask(xml, &metrics)) {
    EXPECT_TRUE(document.Parse(xml)) << xml.Text();
  }
  return document;
}

std::string Utf8(const QDWString& text) { return WideToUtf8(text.View()); }

// "Day.XDCT@Peak:Meter.AE" without "Meter.".
std::string Code(const QDWString& full_name) {
  const std::string name = Utf8(full_name);
  const size_t device = name.rfind(':') + 1;
  return name.substr(0, device) + name.substr(name.find('.', device) + 1);
}

void AppendWord(std::string& line, const std::string& word) {
  if (!word.empty()) (line += line.empty() ? "" : " ") += word;
}

std::string TextOutline(const XmlNode& piece) {
  if (piece.Tag() == L"textId") return "#" + std::to_string(ReadInt(piece.Value().Mid(4)));
  std::string line = Utf8(piece.Value());
  line.erase(0, line.find_first_not_of(' '));
  for (const XmlNode* child : piece.Childs()) AppendWord(line, TextOutline(*child));
  return line;
}

QDDriver* NewDriver(const wchar_t* type) {
  QDDriver* driver = QDCommSystem::NewChildDriver(type);
  if (!driver) driver = QDCommSystem::NewParentDriver(type);
  return driver ? driver : QDCommSystem::NewVirtualDriver(type);
}

}  // namespace

XmlDocument ScreenOf(QDDriver& driver, const wchar_t* type) {
  return Asked(driver, [&](QDString& xml, void* metrics) {
    QDWString asked = type;
    return QDDriverServices::ProcessHttpDeviceVarsViewer(&driver, xml, asked, metrics);
  });
}

XmlDocument SelectionOf(QDDriver& driver, uint32_t mask, const wchar_t* discriminator) {
  return Asked(driver, [&](QDString& xml, void* metrics) {
    QDWString asked = discriminator;
    return QDDriverServices::ProcessHttpDeviceVarsSelection(&driver, xml, mask, asked, metrics);
  });
}

std::vector<const XmlNode*> All(const XmlNode& node, const wchar_t* tag) {
  std::vector<const XmlNode*> found;
  for (const XmlNode* child : node.Childs()) {
    if (child->Tag() == tag) found.push_back(child);
    std::ranges::copy(All(*child, tag), std::back_inserter(found));
  }
  return found;
}

const XmlNode* ControlOf(const XmlDocument& screen, const wchar_t* code) {
  const QDWString name = (screen.Value(L"device") += L".") += code;
  for (const wchar_t* tag : {L"value", L"digitalValue", L"bar"}) {
    for (const XmlNode* control : All(*screen.Root(), tag)) {
      if (control->Value(L"variable/id") == name) return control;
    }
  }
  return nullptr;
}

std::string Zones(const XmlNode* control) {
  if (!control) return "no such control";
  std::string line;
  for (const XmlNode* zone : All(*control, L"zone")) {
    std::string bounds[2];
    for (const int i : {0, 1}) {
      const XmlNode* bound = zone->Node(i ? L"end" : L"begin");
      if (bound) bounds[i] = (std::ostringstream() << ReadDouble(bound->Value())).str();
    }
    AppendWord(line, bounds[0] + "-" + bounds[1]);
  }
  return line;
}

std::string Offered(const XmlDocument& selection) {
  if (!selection.IsOK()) return "refused";
  std::string line;
  for (const XmlNode* check : All(*selection.Root(), L"check")) {
    for (const XmlNode* id : All(*check, L"id")) line += Code(id->Value()) + " ";
  }
  return line;
}

std::string Outline(const XmlNode& node) {
  const QDWString& tag = node.Tag();
  if (tag == L"gap") return Utf8(node.Value(L"size"));
  if (tag == L"text") return TextOutline(node);
  if (tag == L"variable") return Code(node.Value(L"id"));
  if (node.Size() == 0) {
    const bool is_name = (tag == L"id" || tag == L"check") && node.Value().Find(L'.') > 0;
    return is_name ? Code(node.Value()) : "";
  }
  for (const wchar_t* detail : {L"font", L"zone", L"state", L"image", L"checked", L"unchecked"}) {
    if (tag == detail) return "";
  }
  std::string inside;
  for (const XmlNode* child : node.Childs()) AppendWord(inside, Outline(*child));
  if (&node == node.Document().Root()) return inside;
  const std::string size = node.Node(L"size") ? Utf8(node.Value(L"size")) + ":" : "";
  if (tag == L"horizontal") return size + "H[" + inside + "]";
  if (tag == L"vertical") return size + "V[" + inside + "]";
  return size + Utf8(tag) + (inside.empty() ? "" : "(" + inside + ")");
}

PluginPlant::PluginPlant(const wchar_t* type, const std::string& more) {
  SetupLocalize();
  setup.SetCfgPath(L"C:\\Cfg\\");
  setup.SetDataPath(L"C:\\Data\\");
  const std::string word = WideToUtf8(type);
  XmlDocument names;
  names.Parse(
      Format("<Drivers><Driver><Id>%s</Id><Name>%s</Name></Driver></Drivers>", word, word).c_str());
  setup.ReadDriversSetup(names.Root());
  line_.Add(unit);
  EXPECT_TRUE(line_.OpenTcp());

  const std::string place = Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", line_.Port());
  const std::string device =
      Format("<Driver>%s</Driver><Id>2</Id><Name>Meter</Name><StNum>1</StNum>%s", word, more);
  QDDriver* parent = QDCommSystem::NewParentDriver(type);
  const std::string top = parent ? device + "<Type>ModbusTCP</Type>" + place
                                 : "<Driver>COM_MBTCP</Driver><Id>1</Id><Name>Line</Name>" + place +
                                       "<ChildDevices><ChildDevice>" + device +
                                       "</ChildDevice></ChildDevices>";
  QDDriver::DeleteDriver(parent);
  root.Write(L"C:\\Cfg\\default.xcfg",
             "<main><CommSystem><Device>" + top + "</Device></CommSystem></main>");
  Load();
}

PluginPlant::~PluginPlant() { system_.Reset(); }

void PluginPlant::Load() {
  system_.Reset();
  EXPECT_TRUE(configuration.Load(L"C:\\Cfg\\default.xcfg"));
  configuration.Publish();
  system_.LoadCfg(*configuration.Node(L"CommSystem"));
  if (const XmlNode* units = configuration.Node(L"UnitSetups/UnitSetup")) {
    Driver().UpdateUserUnits(*units);
  }
}

void PluginPlant::Start(int status) {
  system_.Start();
  EXPECT_TRUE(WaitFor([&] { return Driver().Status() == status; })) << Driver().Status();
}

void PluginPlant::Restart() {
  if (configuration.Dirty()) {
    EXPECT_TRUE(configuration.Save());
  }
  Load();
  Start();
}

QDDriver& PluginPlant::Driver() const { return *LockedDriver(L"2"); }
QDDriverDevice& PluginPlant::Device() const { return dynamic_cast<QDDriverDevice&>(Driver()); }

std::string PluginPlant::Stored(const wchar_t* path) const {
  const XmlNode* node = configuration.Node(path);
  return node ? Texts(*node) : "";
}

void PluginPlant::WriteTariff(const wchar_t* path) const {
  root.Write(path,
             "<main><hourTypes><hour><name>Peak</name></hour><hour><name></name></hour>"
             "<hour><name>Valley</name></hour></hourTypes></main>");
}

void WithDriverOf(const wchar_t* type, const std::function<void(QDDriver& driver)>& use) {
  SCOPED_TRACE(WideToUtf8(type));
  QDDriver* driver = NewDriver(type);
  if (driver && PluginDocuments::Exist(*driver)) {
    driver->SetId(L"2");
    driver->SetName(L"A&B <1>");
    driver->SetFlags(kEveryKind | kFlagMaxMin | kFlagDiscriminable | kFlagForcible);
    driver->SetStatus(kStatusCommunicating);
    use(*driver);
  }
  QDDriver::DeleteDriver(driver);
}

void ForEachTypeWithDocuments(const std::function<void(QDDriver& driver)>& use) {
  for (const CDriverInfo& row : DriverCatalogue(false)) WithDriverOf(row.type, use);
}

std::vector<XmlDocument> AllDocuments(QDDriver& driver) {
  std::vector<XmlDocument> documents{ScreenOf(driver, L"TEXT"), ScreenOf(driver, L"ANALOG"),
                                     SelectionOf(driver, kEveryKind | kFlagDiscriminable, L"Day")};
  for (uint32_t kind = kFlagMaxMin; kind <= kFlagExtendedEvents; kind <<= 1) {
    documents.push_back(SelectionOf(driver, kind));
  }
  std::erase_if(documents, [](const XmlDocument& document) { return !document.IsOK(); });
  return documents;
}
