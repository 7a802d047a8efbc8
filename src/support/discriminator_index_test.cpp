#include "support/discriminator_index.h"

#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

TEST(DiscriminatorIndex, NamesTheHourTypes) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetCfgPath(L"C:\\Cfg\\");
  root.Write(L"C:\\Cfg\\Day.XDCT",
             "<main><name>Day</name><hourTypes>"
             "<hour><id>1</id><name>Peak</name><color>0000FF</color></hour>"
             "<hour><id>2</id><name>Valley</name><color>00FF00</color></hour></hourTypes></main>");
  root.Write(L"C:\\Cfg\\None.XDCT", "<main><name>None</name></main>");
  std::vector<QDWString> names{L"before"};
  EXPECT_TRUE(GetDiscriminatorHourTypes(L"Day", names));
  EXPECT_EQ(names, (std::vector<QDWString>{L"Peak", L"Valley"}));
  EXPECT_TRUE(root.Read(L"C:\\Cfg\\Day.XDCTI")
                  .ends_with("<hourTypes><hour><name>Peak</name></hour>"
                             "<hour><name>Valley</name></hour></hourTypes>"));
  EXPECT_FALSE(GetDiscriminatorHourTypes(L"None", names));
  EXPECT_FALSE(GetDiscriminatorHourTypes(L"Missing", names));
  EXPECT_TRUE(names.empty());
}
