#pragma once

#include <gtest/gtest.h>

#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"
#include "support/meridane_setup.h"
#include "testing/simulated_arvel.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_nodes.h"
#include "tools/xml/xml_testing.h"

// For tests of the dialogs that set a plant up: a product that offers every type of driver, and a
// copy of the main configuration.
class SetupTest : public testing::Test {
 protected:
  SetupTest() {
    ui::SpeakLanguage(L"en");
    setup_.SetProgramName(L"Meridane");
    setup_.SetProgramIDResource(32);
    XmlDocument offered;
    offered.Create(L"Drivers");
    for (int type = 0; type < kDriverTypes; ++type) {
      XmlNode& driver = *offered.Root()->NewChild(L"Driver");
      for (const wchar_t* key : {L"Id", L"Name"}) driver.SetValue(key, setup_.DriverType(type));
    }
    setup_.ReadDriversSetup(offered.Root());
    Configure("");
  }

  // The element of a driver; `more` are further elements.
  static std::string Driver(const char* tag, const char* type, const std::string& name,
                            const std::string& more) {
    return Format("<%s><Id>id %s</Id><Driver>%s</Driver><Name>%s</Name>%s</%s>", tag, name, type,
                  name, more, tag);
  }
  static std::string Parent(const char* type, const std::string& name, const std::string& more,
                            const std::string& children = "") {
    return Driver("Device", type, name, more + "<ChildDevices>" + children + "</ChildDevices>");
  }
  static std::string Child(const char* type, const std::string& name, int station) {
    return Driver("ChildDevice", type, name, Format("<StNum>%d</StNum>", station));
  }

  void Configure(const std::string& drivers, const std::string& more = "") {
    const std::string text = "<main><CommSystem>" + drivers + "</CommSystem>" + more + "</main>";
    ASSERT_TRUE(plant_.Parse(text.c_str()));
  }
  XmlNode* Root() { return plant_.Root(); }
  XmlNode* System() { return plant_.Node(L"CommSystem"); }
  // The node of the driver or device of that name, or null.
  XmlNode* Named(const wchar_t* name) {
    for (XmlNode* parent : System()->Childs()) {
      if (parent->Value(L"Name") == name) return parent;
      if (XmlNode* child = parent->NodeV(L"ChildDevices/ChildDevice?Name=%s?", name)) return child;
    }
    return nullptr;
  }

  // Makes the line the machine's serial port of that name.
  void PlugIn(SimulatedLine& line, const std::string& port) const {
    std::filesystem::create_directories(root_.Path() + "/serial");
    ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/" + port));
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  XmlDocument plant_;
};
