#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "fuzz/fuzz.h"
#include "support/driver_types.h"

namespace {

using namespace driver_type;
using FuzzForms = SetupTest;

constexpr const wchar_t* kParents[] = {kComSerial,  kComTcp,    kComGenericUdp, kArvelTCP,
                                       kJandoralRS, kMorvathRS, kMorvathTCP};
constexpr const wchar_t* kChildren[] = {kArvel, kMorvath, kHarrow};

// Whatever the configuration says of a line and its device: their forms show it, and leave it alone
// unless the user ends them with OK. The first two bytes tell the types.
TEST_F(FuzzForms, ConnectionsAndDevices) {
  const std::string line =
      "<Device><Id>1</Id><Name>L</Name><Type>RS</Type><Port>3</Port><Address>127.0.0.1</Address>"
      "<Socket>502</Socket><SetupSocket>30718</SetupSocket><TimeOut>50</TimeOut><BaudRate>2400"
      "</BaudRate><Parity>1</Parity><StNum>1</StNum><AddressLink>1</AddressLink><ChildDevices>"
      "<ChildDevice><Id>2</Id><Name>D</Name><StNum>2</StNum><SavePeriod>900</SavePeriod>"
      "<Description>x</Description><AddressLink>1</AddressLink><Password>1</Password>"
      "</ChildDevice></ChildDevices></Device>";
  std::vector<std::string> samples;
  for (int i = 0; i < std::ssize(kParents); ++i) {
    const char parent = static_cast<char>(i), child = static_cast<char>(i % std::ssize(kChildren));
    samples.push_back(std::string{parent, child} + "<CommSystem>" + line + "</CommSystem>");
  }
  ThrowAt(
      [&](std::string_view bytes) {
        if (bytes.size() < 2) return;
        if (!plant_.Parse(("<main>" + std::string(bytes.substr(2)) + "</main>").c_str())) return;
        const auto type = [&](int byte, const auto& types) {
          return types[static_cast<uint8_t>(bytes[byte]) % std::size(types)];
        };
        XmlNode& parent = NodeOrNew(*Root(), L"CommSystem/Device");
        XmlNode& child = NodeOrNew(parent, L"ChildDevices/ChildDevice");
        parent.SetValue(L"Driver", type(0, kParents));
        child.SetValue(L"Driver", type(1, kChildren));
        const std::string before = XmlOf(Root());
        ui::Script script;
        for (int form = 0; form < 2; ++form) {
          script.OnWindow([](CWnd&) { return true; }, [](ui::User& user) { user.Close(); });
        }
        EXPECT_FALSE(EditParentDriver(nullptr, &parent, Root()));
        EXPECT_FALSE(EditChildDriver(nullptr, &child, &parent, Root()));
        EXPECT_EQ(XmlOf(Root()), before);
      },
      samples);
}

}  // namespace
