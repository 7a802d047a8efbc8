#include <gtest/gtest.h>

#include "support/meridane_setup.h"
#include "systemevents/system_event_file.h"
#include "systemevents/system_events_server.h"
#include "testing/temporary_root.h"

namespace {

const QDDateTime kMorning(2009, 3, 15, 10, 20, 30, 0, 0);

struct Diary {
  Diary() {
    setup.SetDataPath(L"C:\\Data\\");
    XmlDocument preferences;
    preferences.Create(L"Preferences");
    preferences.Root()->SetValue(L"SaveSystemEvents", L"T");
    server.loadCfg(preferences.Root());
    QDSystemEventsServer::systemEventFileName(path, QDDateTime::UTC());
  }
  // Every text that can be read, one a line.
  std::string Texts() {
    QDSystemEventFile file;
    EXPECT_TRUE(file.Open(path, true));
    std::string texts;
    QDValue text;
    for (int i = 0; i < file.NRecords(); ++i) {
      if (!file.GoRecord(i)) continue;
      texts.append(file.EventStringXmlValue(text).XmlString().View()).append("\n");
    }
    return texts;
  }

  const TemporaryRoot root;
  QDMeridaneSetup setup;
  QDSystemEventsServer server;
  QDWString path;
};

}  // namespace

TEST(QDSystemEventFile, HasTheBytesOfItsFormat) {
  const TemporaryRoot root;
  const QDWString path = L"C:\\Data\\new\\diary.eve";
  ASSERT_TRUE(QDSystemEventFile::Create(path));
  {
    QDSystemEventFile file;
    ASSERT_TRUE(file.Open(path, false) && file.NewRecord());
    file.SetDateValue(kMorning);
    file.SetEvent(kScreenCreated, "Plant");
    EXPECT_TRUE(file.Update());
  }
  const std::string_view bytes(
      "SYSEVTv1.0\x07\xD0\x00\x35"
      "\x24\xDE\xA5\x1E\x00\x11\x00\x00\x00\x10\x19",
      25);
  EXPECT_EQ(root.Read(path), bytes);
  EXPECT_EQ(root.Read(L"C:\\Data\\new\\diary.ann"),
            std::string("ANNOTATIONv2.70\0\x00\x06Plant\0", 24));
}

TEST(QDSystemEventsServer, WritesWhatHappensOnceItIsSwitchedOn) {
  Diary diary;
  auto& server = *QDSystemEventsServer::instance;
  EXPECT_TRUE(server.saveSystemEvent(kProgramStarted));
  EXPECT_TRUE(server.saveSystemEvent(kScreenRenamed, L"Caf\xE9", L"<Bar>"));
  EXPECT_TRUE(server.saveSystemEvent(kWebInformation, "Meter", ""));
  EXPECT_TRUE(server.saveSystemEvent(kWebDiaryRefused, nullptr, "ana"));
  // Names in requests can be anything, and the diary must stay a document.
  EXPECT_TRUE(server.saveSystemEvent(kWebDeviceScreen, "a\x01\xC3(", "\xEF\xBF\xBF"));
  EXPECT_TRUE(server.saveSystemEvent(99));
  EXPECT_EQ(diary.Texts(),
            "<textId>IDS_34251</textId>\n"
            "<textId>IDS_34271</textId><textStr>: Caf\xC3\xA9;&lt;Bar&gt;</textStr>\n"
            "<textId>IDS_34800</textId><textStr>: Meter</textStr>\n"
            "<textId>IDS_34817</textId><textStr>: ana</textStr>\n"
            "<textId>IDS_34808</textId><textStr>: a (; </textStr>\n"
            "<textId>IDS_33800</textId>\n");
  server.loadCfg(nullptr);
  EXPECT_FALSE(server.saveSystemEvent(kProgramClosed));
}

TEST(QDSystemEventsServer, GoesOnAfterACrash) {
  Diary diary;
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(diary.server.saveSystemEvent(kScreenSaved, "a", "b"));
  const std::string whole = diary.root.Read(diary.path);

  diary.root.Write(diary.path, whole.substr(0, whole.size() - 4));
  EXPECT_TRUE(diary.server.saveSystemEvent(kProgramStarted));
  EXPECT_EQ(diary.root.Read(diary.path).size(), whole.size());
  EXPECT_NE(diary.Texts().find("34251"), std::string::npos);

  diary.root.Write(diary.path, "damaged" + whole);
  EXPECT_TRUE(diary.server.saveSystemEvent(kProgramStarted));
  EXPECT_EQ(diary.Texts(), "<textId>IDS_34251</textId>\n");
  QDWString aside = diary.path.Left(diary.path.GetLength() - 1);
  aside += L"1";
  EXPECT_EQ(diary.root.Read(aside), "damaged" + whole);
}

TEST(QDSystemEventsServer, LosesNothingWhenTheClockIsSetBack) {
  Diary diary;
  ASSERT_TRUE(QDSystemEventFile::Create(diary.path));
  const QDDateTime later = QDDateTime::UTC() + QDDateTimeSpan(0, 5, 0, 0, 0, 0);
  {
    QDSystemEventFile file;
    ASSERT_TRUE(file.Open(diary.path, false) && file.NewRecord());
    file.SetDateValue(later);
    file.SetEvent(kProgramClosed, "");
    ASSERT_TRUE(file.Update());
  }
  EXPECT_TRUE(diary.server.saveSystemEvent(kProgramStarted));
  QDSystemEventFile file;
  ASSERT_TRUE(file.Open(diary.path, true));
  EXPECT_EQ(file.NRecords(), 2);
  EXPECT_EQ(file.BeginTime(), later);
  EXPECT_EQ(file.EndTime(), later);
}

TEST(QDSystemEventsServer, TakesEventsOfManyThreads) {
  Diary diary;
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      for (int k = 0; k < 20; ++k) diary.server.saveSystemEvent(kReportSaved, "r", nullptr);
    });
  }
  for (auto& thread : threads) thread.join();
  const std::string texts = diary.Texts();
  EXPECT_EQ(std::count(texts.begin(), texts.end(), '\n'), 160);
}
