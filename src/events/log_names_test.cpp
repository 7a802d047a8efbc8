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
  // What the editor stores: the events of the ids 1, 2... have those names.
  static XmlDocument Renamed(const std::vector<std::string>& before,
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
    NoteRenamedEvents(documents[0].Root(), documents[1].Root());
    return documents[1];
  }
  static bool Follow(XmlDocument events) {
    return RenameEventLogs(events.Root(), [] { return true; });
  }

 private:
  static QDWString Path(const std::string& file) {
    return QDWString(Utf8ToWide("C:\\Data\\2009\\07\\" + file));
  }
  EventsPlant plant_;
};

TEST_F(LogNames, FollowEventsThatSwapThemThroughACrashAndLeaveDevicesAlone) {
  Write({"A 07-2009.std"});
  for (const int saves : {2, 1, 0}) {  // before the program is killed
    Write({"A 07-2009.suc", "A 07-2009.dat", "B 07-2009.suc", "c 07-2009.suc"});
    XmlDocument events = Renamed({"A", "B", "c"}, {"B", "A", "C"}), disk = events;
    int saved = 0;
    const auto save = [&] {
      if (saved++ >= saves) return false;
      disk = events;
      return true;
    };
    EXPECT_EQ(RenameEventLogs(events.Root(), save), saves == 2);
    EXPECT_TRUE(RenameEventLogs(disk.Root(), [] { return true; }));
    EXPECT_EQ(Files(),
              "A 07-2009.std=A 07-2009.std,A 07-2009.suc=B 07-2009.suc,B 07-2009.dat=A 07-2009.dat,"
              "B 07-2009.suc=A 07-2009.suc,c 07-2009.suc=c 07-2009.suc,")
        << saves;
    EXPECT_FALSE(disk.Node(L"event/logs"));
    DeleteFileW(L"C:\\Data\\2009\\07\\B 07-2009.dat");
  }
}

TEST_F(LogNames, PutTheLogOfADeletedEventAside) {
  Write({"A 07-2009.suc", "B 07-2009.suc", "B 07-2009.dat"});
  EXPECT_TRUE(Follow(Renamed({"A", "B"}, {"B"})));
  EXPECT_EQ(Files(),
            "B 07-2009.dat.1=B 07-2009.dat,B 07-2009.suc=A 07-2009.suc,"
            "B 07-2009.suc.1=B 07-2009.suc,");
}

TEST_F(LogNames, NeverLeaveTheirFolder) {
  Write({"A 07-2009.suc"});
  Follow(Renamed({"A"}, {"..\\B"}));
  EXPECT_EQ(Files(), "A 07-2009.suc=A 07-2009.suc,");
}

}  // namespace
