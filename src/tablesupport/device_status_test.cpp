#include "core/main_cfg.h"
#include "documentsupport/document.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tablesupport/device_status_table.h"
#include "tablesupport/device_status_tree.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_testing.h"

namespace {

constexpr char kConfiguration[] =
    "<main><CommSystem>"
    "<Device><Driver>COM_MBTCP</Driver><Id>1</Id><Name>beta</Name><Address>10.0.0.1</Address>"
    "<Socket>502</Socket><ChildDevices>"
    "<ChildDevice><Driver>Tamrik</Driver><Id>2</Id><Name>Two</Name><StNum>0012</StNum>"
    "</ChildDevice>"
    "<ChildDevice><Driver>Arvel</Driver><Id>3</Id><Name>A&amp;B &lt;1&gt;</Name><StNum>7</StNum>"
    "<Description>Cellar</Description></ChildDevice></ChildDevices></Device>"
    "<Device><Driver>COM_RS</Driver><Id>4</Id><Name>Alpha</Name><Port>3</Port></Device>"
    "</CommSystem></main>";

class DeviceStatus : public testing::Test {
 protected:
  DeviceStatus() {
    EXPECT_TRUE(configuration_.Parse(kConfiguration));
    configuration_.Publish();
    system_.LoadCfg(*configuration_.Node(L"CommSystem"));
    XmlDocument names;
    EXPECT_TRUE(
        names.Parse("<Drivers><Driver><Id>Arvel</Id><Name>Arvel 3</Name></Driver></Drivers>"));
    setup_.ReadDriversSetup(names.Root());
  }
  ~DeviceStatus() override { system_.Reset(); }

  void SetStatus(const wchar_t* name, int status) {
    QDDriver* driver = QDDriver::LockDriver(name);
    ASSERT_NE(driver, nullptr);
    EXPECT_TRUE(driver->SetStatus(status));
    QDDriver::UnlockDriver(driver);
  }

  template <typename Creator>
  XmlDocument Document(Creator& creator) {
    QDHttpResponseText response;
    EXPECT_TRUE(creator.CreateXmlCode(QDHttpRequest(), response));
    XmlDocument document;
    EXPECT_TRUE(document.Parse(response.text)) << response.text.Text();
    return document;
  }
  XmlDocument Tree(uint32_t parts, uint32_t type) {
    QDXmlCreatorDeviceStatusTree tree;
    tree.Setup(parts, type);
    return Document(tree);
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDCommSystem system_;
};

// "1:STATUS_OK(2:STATUS_OK )": ids and pictures of a tree.
std::string Outline(const XmlNode& node) {
  std::string out;
  for (const XmlNode* child : node.Childs()) {
    if (child->Tag() != L"device") continue;
    out +=
        WideToUtf8(child->Value(L"id").Text()) + ":" + WideToUtf8(child->Value(L"imageId").Text());
    const std::string inner = Outline(*child);
    out += inner.empty() ? " " : "(" + inner + ") ";
  }
  return out;
}

}  // namespace

TEST_F(DeviceStatus, ShowsWhatIsTheMatterWithAConnection) {
  struct {
    int connection, device;
    const char* tree;
  } cases[] = {
      {1, 1, "4:STATUS_BADCONNECTION 1:STATUS_OK(3:STATUS_OK 2:STATUS_OK ) "},
      {1, 4, "4:STATUS_BADCONNECTION 1:STATUS_OK(3:STATUS_OK 2:STATUS_NOINIT ) "},
      {1, 34, "4:STATUS_BADCONNECTION 1:STATUS_OK_ERROR(3:STATUS_OK 2:STATUS_TIMEOUT ) "},
      {1, 514, "4:STATUS_BADCONNECTION 1:STATUS_OK_ERROR(3:STATUS_OK 2:STATUS_SDERROR ) "},
      {18, 34, "4:STATUS_BADCONNECTION 1:STATUS_BADCONNECTION(3:STATUS_OK 2:STATUS_TIMEOUT ) "},
  };
  SetStatus(L"3", 1);
  SetStatus(L"Alpha", 18);
  for (const auto& c : cases) {
    SetStatus(L"beta", c.connection);
    SetStatus(L"Two", c.device);
    const XmlDocument tree = Tree(kPartValues, 0);
    EXPECT_EQ(Outline(*tree.Node(L"root")), c.tree);
    EXPECT_EQ(tree.Value(L"type"), L"BYCONNECTION");
    EXPECT_EQ(tree.Node(L"devices"), nullptr);
  }
}

TEST_F(DeviceStatus, ArrangesDriversByType) {
  for (const wchar_t* id : {L"1", L"2", L"3", L"4"}) SetStatus(id, 1);
  const XmlDocument tree = Tree(kPartsAll, QDXmlCreatorDeviceStatusTree::kByDriver);
  EXPECT_EQ(Outline(*tree.Node(L"root")),
            "NODE_BYDRIVER_COM_MBTCP:SMALL_IMAGE_COM_MBTCP(1:STATUS_OK ) "
            "NODE_BYDRIVER_COM_RS:SMALL_IMAGE_COM_RS(4:STATUS_OK ) "
            "NODE_BYDRIVER_Arvel:SMALL_IMAGE_Arvel(3:STATUS_OK ) "
            "NODE_BYDRIVER_Tamrik:SMALL_IMAGE_Tamrik(2:STATUS_OK ) ");
  EXPECT_NE(tree.Root()->Node(L"devices/device?id=NODE_BYDRIVER_Arvel?"), nullptr);
}

TEST_F(DeviceStatus, DescribesEachDriver) {
  const XmlDocument tree = Tree(kPartsAll, 7);
  EXPECT_EQ(tree.Value(L"type"), L"BYCONNECTION");
  struct {
    const wchar_t* device;
    const char* description;
  } cases[] = {
      {L"devices/device?id=1?/info",
       "textId=IDS_00356 textStr=:  textId=IDS_00355 textStr=:  textStr=beta "
       "textId=IDS_00284 textStr=:  textId=IDS_00371 textStr=:  textStr=10.0.0.1 "
       "textId=IDS_00372 textStr=:  textStr=502 imageId=LARGE_IMAGE_COM_MBTCP "},
      {L"devices/device?id=2?/info",
       "textId=IDS_00356 textStr=:  textId=IDS_00355 textStr=:  textStr=Two "
       "textId=IDS_00284 textStr=:  textId=IDS_00283 textStr=:  textStr=0012 "
       "imageId=LARGE_IMAGE_Tamrik "},
      {L"devices/device?id=3?/info",
       "textId=IDS_00356 textStr=:  textStr=Arvel 3 textId=IDS_00355 textStr=:  "
       "textStr=A&B <1> textId=IDS_00284 textStr=:  textStr=Cellar textId=IDS_00283 textStr=:  "
       "textStr=7 imageId=LARGE_IMAGE_Arvel "},
      {L"devices/device?id=4?/info",
       "textId=IDS_00356 textStr=:  textId=IDS_00355 textStr=:  textStr=Alpha "
       "textId=IDS_00284 textStr=:  textId=IDS_00370 textStr=:  textStr=COM3 "
       "imageId=LARGE_IMAGE_COM_RS "},
  };
  for (const auto& c : cases) {
    const XmlNode* info = tree.Node(c.device);
    ASSERT_NE(info, nullptr) << WideToUtf8(c.device);
    EXPECT_EQ(Texts(*info), c.description);
  }
}

TEST_F(DeviceStatus, ListsTheDevicesAskedFor) {
  SetStatus(L"Two", 34);
  SetStatus(L"beta", 1);
  struct {
    std::vector<const wchar_t*> devices;
    const char* rows;
  } cases[] = {
      {{}, "beta Two A&B <1> Alpha "},
      {{L"Missing"}, "beta Two A&B <1> Alpha "},
      {{L"A&B <1>", L"beta", L"beta"}, "beta A&B <1> "},
      {{L"2"}, "Two "},  // by id
      {{L"R$SYS"}, ""},
  };
  for (const auto& c : cases) {
    QDXmlCreatorTableDeviceStatus table;
    for (const wchar_t* device : c.devices) table.AddDevice(device);
    table.Setup(kPartValues);
    const XmlDocument document = Document(table);
    std::string rows;
    for (const XmlNode* row : document.Root()->Childs()) {
      if (row->Tag() == L"row") rows += WideToUtf8(row->Value(L"id").Text()) + " ";
    }
    EXPECT_EQ(rows, c.rows);
    EXPECT_EQ(document.Node(L"tableInfo"), nullptr);
  }
  QDXmlCreatorTableDeviceStatus table;
  const XmlDocument document = Document(table);
  EXPECT_EQ(Texts(*document.Node(L"row?id=Two?")),
            "id=Two size=-5 id=NAME textStr=Two imageId=STATUS_TIMEOUT id=TYPE id=STNUM value=12 "
            "id=CONNECTION textStr=beta ");
  EXPECT_EQ(Texts(*document.Node(L"row?id=beta?")),
            "id=beta size=-5 id=NAME textStr=beta imageId=STATUS_OK id=TYPE id=STNUM value=0 ");
  EXPECT_EQ(document.Value(L"info"), L"ALL");
}
