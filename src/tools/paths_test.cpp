#include "tools/paths.h"

#include <gtest/gtest.h>

#include "testing/logged_texts.h"
#include "tools/log_file.h"

TEST(Paths, FoldersAreMadeForAFile) {
  const TemporaryRoot root;
  EXPECT_TRUE(CreateDirectoryW(L"C:\\a\\b\\file.txt"));
  EXPECT_EQ(_waccess(L"C:\\a\\b", 0), 0);
  EXPECT_NE(_waccess(L"C:\\a\\b\\file.txt", 0), 0);
  EXPECT_FALSE(CreateDirectoryW(L"C:\\a\\b\\other.txt"));
  EXPECT_TRUE(CreateDirectoryW(L"D:\\c\\"));
  EXPECT_TRUE(CreateDirectoryW(L"..\\Data\\2010\\x"));
  EXPECT_EQ(_waccess(L"C:\\plant\\Data\\2010", 0), 0);
  EXPECT_FALSE(CreateDirectoryW(L"Z:\\sys\\a\\b\\x"));
  EXPECT_NE(errno, ENOENT) << "nobody may make the first folder";
}

TEST(Paths, AreTakenApartAndPutTogether) {
  const TemporaryRoot root;
  QDWString name = L"C:\\data\\meter 1.2.std";
  QDWString folder;
  EXPECT_TRUE(ExtractNameFromPath(name, name, folder));
  EXPECT_STREQ(name, L"meter 1.2");
  EXPECT_STREQ(folder, L"C:\\data\\");
  QDWString full;
  EXPECT_STREQ(RelativePathToFullPath(L"C:\\plant\\cfg\\", L"..\\html\\a.png", full),
               L"C:\\plant\\html\\a.png");
  EXPECT_EQ(GetAppPath(full).Find(L"Z:\\"), 0);
  EXPECT_TRUE(full.EndsWith(L"\\"));
}

TEST(Paths, FilesTakeTheirDevicesNewName) {
  const TemporaryRoot root;
  root.Write(L"C:\\d\\Line1 03-2010.std", "March");
  root.Write(L"C:\\d\\line1 04-2010.std", "April");
  root.Write(L"C:\\d\\Other.std", "");
  EXPECT_TRUE(RenameFilesName(L"C:\\d\\", L"Line1", L"Line2"));
  EXPECT_EQ(root.Read(L"C:\\d\\Line2 03-2010.std"), "March");
  EXPECT_EQ(root.Read(L"C:\\d\\Line2 04-2010.std"), "April");
  root.Write(L"C:\\d\\Line1 03-2010.std", "new March");
  EXPECT_FALSE(RenameFilesName(L"C:\\d\\", L"Line1", L"Line2"));
  EXPECT_EQ(root.Read(L"C:\\d\\Line2 03-2010.std"), "March");
}

TEST(LogFile, GrowsByWhatIsPrinted) {
  const TemporaryRoot root;
  printlog("%s %d\n", "started", 1);
  printlog(L"%s", L"\x20AC");
  EXPECT_EQ(root.Read(L"C:\\log.txt"), "started 1\n\xE2\x82\xAC");
  printlog("%s", std::string(5000, 'x'));
  EXPECT_EQ(root.Read(L"C:\\log.txt").size(), 13u + 4095u);
}

TEST(LogFile, DatesItsLines) {
  const TemporaryRoot root;
  LogLine("%s is damaged\n", "A");
  LogLine(L"%s is damaged\n", L"\x20AC");
  EXPECT_EQ(LoggedTexts(root), "A is damaged\n\xE2\x82\xAC is damaged\n");
  EXPECT_EQ(root.Read(L"C:\\log.txt").size(),
            LoggedTexts(root).size() + 2 * strlen("2031-05-01 00:30 UTC: "));
}
