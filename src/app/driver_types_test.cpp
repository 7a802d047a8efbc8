// What each type of the catalogue needs elsewhere. A failure names the type and the table that
// lacks its row.
#include "support/driver_types.h"
#include "administration/add_device_dialog.h"
#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "driversupport/driver.h"
#include "plugins/plugins.h"
#include "support/driver_catalogue.h"
#include "system/comm_system.h"
#include "tools/format.h"

namespace {

using namespace driver_type;

class DriverTypes : public SetupTest {
 protected:
  DriverTypes() { InitializePlugins(); }

  // Those that can be added; the catalogue ends with the others.
  static std::span<const CDriverInfo> Devices() {
    return DriverCatalogue(false).first(QDMeridaneSetup::DriverIndex(kQuarnel));
  }
  static bool StandsAtTheTop(const wchar_t* type) {
    std::vector<QDWString> connections;
    return QDDriver::HasConnection(type, connections);
  }
  // The first type below which this one may stand, or null.
  static const wchar_t* ParentOf(const wchar_t* type) {
    for (const CDriverInfo& parent : Devices()) {
      std::vector<QDWString> children;
      QDDriver::CanHasChilds(parent.type, L"", children);
      if (std::ranges::count(children, QDWString(type))) return parent.type;
    }
    return nullptr;
  }
  // Chooses the type where new drivers are added; false when it is not offered.
  bool Choose(XmlNode& node, const wchar_t* type, XmlNode* parent) {
    ui::Script script;
    script.On<QDDlgDeviceSystemAddDevice>([type](ui::User& user) {
      constexpr int kFirstLink = 5050, kLastLink = 5189;
      int id = kFirstLink;
      const auto leads_there = [&] {
        const CWnd* const link = user.Window().GetDlgItem(id);
        return link && link->IsWindowVisible() && user.Text(id).Find(type) == 0;
      };
      while (id <= kLastLink && !leads_there()) ++id;
      user.Click(id <= kLastLink ? id : IDCANCEL);
    });
    return QDDlgDeviceSystemAddDevice(nullptr, &node, parent).DoModal() == IDOK;
  }
};

TEST_F(DriverTypes, HaveAClassAndAPlace) {
  for (const CDriverInfo& row : Devices()) {
    const std::string type = WideToUtf8(row.type);
    const bool is_connection = type.starts_with("COM_");
    const std::unique_ptr<QDDriver> parent(QDCommSystem::NewParentDriver(row.type));
    const std::unique_ptr<QDDriver> child(QDCommSystem::NewChildDriver(row.type));
    EXPECT_TRUE(parent || child) << type << ": no row in src/system/driver_factories.cpp";
    const char* const catalogue = " in its row of src/support/driver_catalogue.cpp";
    EXPECT_TRUE(is_connection || QDDriver::HasConfig(row.type))
        << type << ": no set-up" << catalogue;
    EXPECT_EQ(parent != nullptr, StandsAtTheTop(row.type))
        << type << ": a class and lines of its own go together" << catalogue;
    EXPECT_EQ(child != nullptr, ParentOf(row.type) != nullptr)
        << type << ": a class and the lines below which it stands go together" << catalogue;
  }
}

TEST_F(DriverTypes, AreAddedByALinkAndADialog) {
  for (const CDriverInfo& row : Devices()) {
    if (std::wstring_view(row.type) == kComTcp) continue;  // only older configurations have it
    const std::string type = WideToUtf8(row.type);
    const wchar_t* const line = StandsAtTheTop(row.type) ? nullptr : ParentOf(row.type);
    Configure(line ? Parent(WideToUtf8(line).c_str(), "Line", "") : "");
    XmlNode* const parent = line ? Named(L"Line") : nullptr;
    XmlDocument node;
    node.Create(line ? L"ChildDevice" : L"Device");
    if (!Choose(*node.Root(), row.type, parent)) {
      ADD_FAILURE() << type << ": no link in src/administration/add_device_dialog.cpp";
      continue;
    }
    SCOPED_TRACE(type + ": without a dialog, it has no row in src/deviceconfig/dialog_table.cpp");
    ui::Script script;
    script.On<CDialog>(PressCancel);
    parent ? EditChildDriver(nullptr, node.Root(), parent, Root())
           : EditParentDriver(nullptr, node.Root(), Root());
  }
}

}  // namespace
