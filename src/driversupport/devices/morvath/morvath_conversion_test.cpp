#include "driversupport/devices/morvath/morvath_conversion.h"

#include <gtest/gtest.h>

#include "driversupport/history/std_file.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

// Two records of a voltage and of the imported energy.
void WriteOldFile(const wchar_t* path, double energy = 1, int period = 900) {
  StdFileTemplate header("DrvMorvath", "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, period);
  header.AddRecordVariable(kStdUnsigned32, 4);
  header.AddRecordVariable(kStdDouble, 890);
  QDStdFile file;
  ASSERT_TRUE(QDStdFile::Create(path, header) && file.Open(path, false));
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(file.NewRecord());
    file.SetValue(0, QDDateTime(2009, 3, 1, 12, 15 * i, 0, 0, 0).OleDateTime());
    file.SetValue(2, energy + i);
    ASSERT_TRUE(file.Update());
  }
}

TEST(QDTransformStdToZabFiles, GivesEachMetersOwnFilesTheirTotals) {
  TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetDataPath(L"C:\\Data\\");
  WriteOldFile(L"C:\\Data\\M1 03-2009.std", 0.003);
  WriteOldFile(L"C:\\Data\\M1 04-2009.std", 1, 0);
  WriteOldFile(L"C:\\Own\\M2 03-2009.std", 5'000'000.5);  // more Wh than 32 bits hold
  for (const wchar_t* other : {L"M10", L"M1 b", L"Serial"}) {
    WriteOldFile(Format(L"C:\\Data\\%s 03-2009.std", other).c_str());
  }
  const std::string before = root.Read(L"C:\\Own\\M2 03-2009.std");
  XmlDocument configuration;
  ASSERT_TRUE(configuration.Parse(
      "<main><CommSystem><Devices><D><Driver>Morvath</Driver><Id>M1</Id></D>"
      "<D><Driver>MorvathTCP</Driver><Id>M2</Id><STDPath>C:\\Own</STDPath></D>"
      "<D><Driver>MorvathRS</Driver><Id>Serial</Id></D><D><Driver>Morvath</Driver></D>"
      "</Devices></CommSystem></main>"));
  EXPECT_TRUE(QDTransformStdToZabFiles().TransformFiles(configuration));

  EXPECT_EQ(FindFiles(L"C:\\Data\\*.zab").size(), 1u);
  EXPECT_EQ(root.Read(L"C:\\Own\\M2 03-2009.std"), before);
  EXPECT_NE(root.Read(L"C:\\log.txt").find("M1 04-2009.std"), std::string::npos);
  const struct {
    const wchar_t* path;
    int word;
    double last;
  } converted[] = {{L"C:\\Data\\M1 03-2009.zab", 0x137A, 1.003},
                   {L"C:\\Own\\M2 03-2009.zab", 0x737A, 5'000'001.5}};
  for (const auto& c : converted) {
    QDStdFile file;
    ASSERT_TRUE(file.Open(c.path, true) && file.GoRecord(1));
    EXPECT_EQ(file.NVars(), 17);
    EXPECT_EQ(file.Period().TotalSeconds(), 900);
    EXPECT_EQ(file.EndTime(), QDDateTime(2009, 3, 1, 12, 15, 0, 0, 0));
    EXPECT_EQ(file.RecordVariable(1).word, c.word);
    EXPECT_NEAR(file.VarValue(1), c.last, 1e-6);
    EXPECT_EQ(file.VarValue(2), 0);
  }
}

}  // namespace
