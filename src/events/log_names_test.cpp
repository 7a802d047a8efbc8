#include "events/log_names.h"

#include "events/events_testing.h"

namespace {

class LogNames : public testing::Test {
 protected:
  // Each file holds its first name.
  void Write(std::initializer_list<const char*> files) {
    for (const char* file : files) plant_.root.Write(Path(file), file);
  }
  // "name=content ..."
  std::string Files() const {
    std::string text;
    for (const FoundFile& file : FindFiles(Path("*.*"))) {
      const std::string name = WideToUtf8(file.name);
      text += name + '=' + plant_.root.Read(Path(name)) + ',';
    }
    return text;
  }
  static bool Rename(const std::vector<std::string>& before,
                     const std::vector<std::string>& after) {
    XmlDocument documents[2];
    for (XmlDocument& document : documents) {
      std::string events;
      int id = 0;
      for (const auto& name : &document == documents ? before : after) {
        events += EventXml(++id, name, "");
      }
      document.Parse(("<events>" + events + "</events>").c_str());
    }
    return RenameEventsFilesDataName(documents[0].Root(), documents[1].Root());
  }

 private:
  static QDWString Path(const std::string& file) {
    return QDWString(Utf8ToWide("C:\\Data\\2009\\07\\" + file));
  }
  EventsPlant plant_;
};

TEST_F(LogNames, FollowEventsThatSwapThemAndLeaveDevicesAlone) {
  Write({"A 07-2009.suc", "A 07-2009.dat", "A 07-2009.std", "B 07-2009.suc", "c 07-2009.suc"});
  EXPECT_TRUE(Rename({"A", "B", "c"}, {"B", "A", "C"}));
  EXPECT_EQ(Files(),
            "A 07-2009.std=A 07-2009.std,A 07-2009.suc=B 07-2009.suc,B 07-2009.dat=A 07-2009.dat,"
            "B 07-2009.suc=A 07-2009.suc,C 07-2009.suc=c 07-2009.suc,");
}

TEST_F(LogNames, PutTheLogOfADeletedEventAside) {
  Write({"A 07-2009.suc", "B 07-2009.suc", "B 07-2009.dat"});
  EXPECT_TRUE(Rename({"A", "B"}, {"B"}));
  EXPECT_EQ(Files(),
            "B 07-2009.dat.1=B 07-2009.dat,B 07-2009.suc=A 07-2009.suc,"
            "B 07-2009.suc.1=B 07-2009.suc,");
}

TEST_F(LogNames, NeverLeaveTheirFolder) {
  Write({"A 07-2009.suc"});
  EXPECT_FALSE(Rename({"A"}, {"..\\B"}));
  EXPECT_EQ(Files(), "A 07-2009.suc=A 07-2009.suc,");
}

}  // namespace
