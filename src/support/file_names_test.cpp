#include "support/file_names.h"

#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"

namespace {

class FileNames : public testing::Test {
 protected:
  FileNames() {
    setup_.SetCfgPath(L"C:\\Cfg\\");
    setup_.SetDataPath(L"C:\\Data\\");
  }

  const TemporaryRoot root_;
  QDMeridaneSetup setup_;
};

}  // namespace

TEST_F(FileNames, FindsIdsAndNamesOfFiles) {
  for (const wchar_t* file : {L"C:\\Cfg\\1.a.b.XRPT", L"C:\\Cfg\\2.b.XRPT", L"C:\\Cfg\\3.b.XSCN"}) {
    root_.Write(file, "");
  }
  QDWString found(L"as it was");
  EXPECT_FALSE(ReportId2Name(L"9", found));
  EXPECT_FALSE(ReportName2Id(L"*", found));
  EXPECT_FALSE(StyleName2Id(L"b", found));
  EXPECT_STREQ(found, L"as it was");
  EXPECT_TRUE(ReportId2Name(L"1", found));
  EXPECT_STREQ(found, L"a.b");
  EXPECT_TRUE(ReportName2Id(L"B", found));
  EXPECT_STREQ(found, L"2") << "1.a.b is another one";
  EXPECT_TRUE(ScreenName2Id(L"b", found));
  EXPECT_STREQ(found, L"3");
}

TEST(RequestDate, CompletesWhatIsMissing) {
  struct {
    const char* text;
    bool end;
    const char* expected;
  } cases[] = {
      {"05032010", true, "05032010235959000"},
      {"05032010", false, "05032010000000000"},
      {"0503201014", true, "05032010145959000"},
      {"050320101430", true, "05032010143059000"},
      {"05032010143000123", false, "05032010143000123"},
      {"", false, ""},
      {"xx032010", false, ""},
  };
  for (const auto& c : cases) {
    QDDateTime time;
    QDString text;
    ParseDateTime(c.text, time, c.end);
    DateTime2String(text, time, true, false);
    EXPECT_STREQ(text, c.expected) << c.text;
  }
}

TEST_F(FileNames, RenamesADevicesHistory) {
  const QDDateTime now = QDDateTime::UTC();
  const auto path = [&](const wchar_t* name, int year, int month) {
    return QDFormat(L"C:\\Data\\%04d\\%02d\\%s %02d-%04d.std", year, month, name, month, year);
  };
  root_.Write(path(L"Line1", now.Year(), now.Month()), "now");
  root_.Write(path(L"Line1", 2003, 12), "then");
  root_.Write(path(L"Line10", 2003, 12), "other");
  const wchar_t* const logs[] = {L"C:\\Data\\2003\\12\\Line1 12-2003.suc",
                                 L"C:\\Data\\2003\\12\\Line1 12-2003.dat"};
  for (const wchar_t* log : logs) root_.Write(log, "an event's");
  XmlDocument document;
  document.Create(L"Device");
  document.Root()->SetValue(L"Name", L"Line1");
  document.Root()->SetValue(L"STDPath", L"C:\\Data");  // also without its last backslash
  EXPECT_TRUE(RenameDeviceFilesDataName(document.Root(), L"Main"));
  EXPECT_EQ(root_.Read(path(L"Main", now.Year(), now.Month())), "now");
  EXPECT_EQ(root_.Read(path(L"Main", 2003, 12)), "then");
  EXPECT_EQ(root_.Read(path(L"Line10", 2003, 12)), "other");
  for (const wchar_t* log : logs) EXPECT_EQ(root_.Read(log), "an event's");

  root_.Write(path(L"Line10", 2003, 12), "other");
  root_.Write(path(L"Line1", 2003, 12), "new");
  EXPECT_FALSE(RenameDeviceFilesDataName(document.Root(), L"Main")) << "the name is taken";
}
