// From the registers of earth-leakage relays and the CO controller to what browsers get.
#include <sstream>

#include "core/main_cfg.h"
#include "driversupport/devices/common/relay_testing.h"
#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "system/comm_system.h"
#include "user/security_manager.h"
#include "web/server_testing.h"

namespace {

std::string Short(double number) { return (std::ostringstream() << number).str(); }

template <typename Device>
class ServedRelay : public RelayTest<Device> {
 protected:
  ServedRelay() {
    configuration_.Create(L"main");
    configuration_.Publish();
  }

  // "TI7=-5 TI200=20 ": those of these variables that the device's values name.
  std::string Values(std::initializer_list<const wchar_t*> codes) const {
    const XmlDocument values = Get("user/values.xml?id=Line 1");
    std::string text;
    for (const wchar_t* code : codes) {
      const XmlNode* variable = values.Root()->NodeV(L"variable?id=Line 1.%s?", code);
      if (variable) text += Field(*variable);
    }
    return text;
  }
  // The same for each record of the day, ended by ";".
  std::string Records(const std::vector<std::string>& codes, const char* period = "FILE") const {
    std::string path = Format("user/records.xml?begin=10052024?end=10052024?period=%s", period);
    for (const std::string& code : codes) path += "?var=Line 1." + code;
    const XmlDocument records = Get(path);
    std::string text;
    for (const XmlNode* record : records.Root()->Childs()) {
      if (record->Tag() != L"record") continue;
      for (const XmlNode* field : record->Childs()) {
        if (field->Tag() == L"field") text += Field(*field);
      }
      text += ";";
    }
    return text;
  }

 private:
  static std::string Field(const XmlNode& node) {
    const std::string name = WideToUtf8(node.Value(L"id").View());
    return name.substr(name.find('.') + 1) + "=" + Short(ReadDouble(node.Value(L"value"))) + " ";
  }
  XmlDocument Get(const std::string& path) const {
    XmlDocument document;
    if (!document.Parse(web_.Ask(path).body.c_str())) document.Create(L"damaged");
    return document;
  }

  QDMainCfg configuration_;
  QDCommSystem system_;
  QDSecurityManager security_;
  const ServedWeb web_;
};

template <typename Device>
class ServedLoggingRelay : public ServedRelay<Device> {
 protected:
  // Only the first two channels are there.
  explicit ServedLoggingRelay(uint32_t model) {
    this->Put32(10000, model);
    this->Put(2, {25, 1500, 7});
    this->Put(10, {0, 3});
    this->Put(30, {510});
    this->Put(259, {1, 2});
  }
};
struct ServedOstrak : ServedLoggingRelay<QDDriverDeviceOstrak> {
  ServedOstrak() : ServedLoggingRelay(395'000'000) {}
};
struct ServedPelmar : ServedLoggingRelay<QDDriverDevicePelmar> {
  ServedPelmar() : ServedLoggingRelay(338'000'000) {}
};
using ServedQuenby = ServedRelay<QDDriverDeviceQuenby>;
using ServedRastel = ServedRelay<QDDriverDeviceRastel>;
using ServedCO = ServedRelay<QDDriverDeviceCO>;

TEST_F(ServedOstrak, GivesEachOfThirtyTripsOnce) {
  std::string expected = "HST1=0.03 HST2=0.5 ;";
  LogTrip(0, 1, 30);
  LogTrip(0, 2, 500);
  for (int i = 2; i < 30; ++i) {
    LogTrip(i, 1, 100 + i);
    expected += "HST1=" + Short((100 + i) / 1000.0) + " ;";
  }
  Poll(3);
  EXPECT_EQ(Values({L"AELI1", L"AELI2", L"AELI3", L"ST2", L"ST3"}), "AELI1=0.025 AELI2=1.5 ST2=3 ");
  EXPECT_EQ(Records({"HST1", "HST2"}), expected);
}

TEST_F(ServedPelmar, GivesItsChannelsAndTheirHistory) {
  LogTrip(1, 2, 500);
  Poll();
  StoreAt(15);
  EXPECT_EQ(Values({L"AELI1", L"AELI2", L"AELI3", L"ST2", L"ST3"}), "AELI1=0.025 AELI2=1.5 ST2=3 ");
  EXPECT_EQ(Records({"AELI2", "HST2"}, "3600"), "AELI2=1.5 HST2=0.5 ;");
}

TEST_F(ServedQuenby, GivesItsChannels) {
  Put32(19, 1'760'000'000);
  Put(25, {0x02, 10, 20, 30, 40});
  StoreAt(15);
  EXPECT_EQ(Values({L"AELI1", L"AELI4", L"ST1", L"ST2"}), "AELI1=0.01 AELI4=0.04 ST1=0 ST2=1 ");
  EXPECT_EQ(Records({"AELI3"}), "AELI3=0.03 ;");
}

TEST_F(ServedRastel, GivesWhatItsVariantHas) {
  Put(7, {3});
  Put(18, {18, 19, 0x01, 250});
  for (const auto& [model, values] : {std::pair(1'500'000'000, "AELI=0.25 DO1=1 DO0=0 "),
                                      {1'510'000'000, "AELI=0.25 ST=3 RCPM=19 "}}) {
    Put32(11, model);
    device_.Start();
    Poll();
    EXPECT_EQ(Values({L"AELI", L"DO1", L"DO0", L"ST", L"RCPM"}), values);
  }
}

TEST_F(ServedCO, GivesItsSensorsInTheUsersUnit) {
  Put(2, {2, 0x0101});
  Put(4117, {200 << 8, 60, 9, 7 << 8 | 1, 35, 250});
  StoreAt(15);
  EXPECT_EQ(Values({L"TI1", L"TI7", L"TI200"}), "TI7=-5 TI200=20 ");
  EXPECT_EQ(Records({"TI7", "COI7"}), "TI7=-5 COI7=250 ;");

  XmlDocument units;
  units.Parse("<UnitSetup><Unit><Name>TI</Name><Factor>1</Factor></Unit></UnitSetup>");
  device_.UpdateUserUnits(*units.Root());
  relay_.silent = true;
  Poll();
  EXPECT_EQ(Values({L"TI7", L"COI7", L"STATUS"}), "TI7=23 COI7=250 STATUS=34 ");
  EXPECT_EQ(Records({"TI7", "COI7"}), "TI7=23 COI7=250 ;");
}

}  // namespace
