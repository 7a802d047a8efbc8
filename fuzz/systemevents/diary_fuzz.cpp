#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "systemevents/system_event_file.h"
#include "testing/temporary_root.h"

TEST(Fuzz, Diary) {
  const TemporaryRoot root;
  const QDWString path = L"C:\\d.eve";
  root.Write(L"C:\\d.ann", std::string("ANNOTATIONv2.70\0\x00\x06Plant\0\xFF\xFFx", 27));
  std::string file("SYSEVTv1.0\x07\xD0\x00\x35", 14);
  const std::string record("\x24\xDE\xA5\x1E\x00\x11\x00\x00\x00\x10\x19", 11);
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(path, bytes);
        QDSystemEventFile diary;
        if (!diary.Open(path, true)) return;
        EXPECT_EQ(diary.BeginTime().Valid(), diary.EndTime().Valid());
        const int first = diary.SearchByTime(diary.BeginTime(), 1);
        // Damage can leave sound records in a wrong order.
        EXPECT_EQ(first >= 0, diary.BeginTime().Valid() && diary.BeginTime() <= diary.EndTime());
        QDValue text;
        for (int i = 0; i < diary.NRecords(); ++i) {
          if (diary.GoRecord(i)) {
            EXPECT_TRUE(diary.EventStringXmlValue(text).IsXmlString());
          }
        }
      },
      {file + record + record, file + record});
}
