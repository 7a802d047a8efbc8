#include "driversupport/variable_titles.h"

#include <gtest/gtest.h>

namespace {

TEST(VariableTitles, AreMadeOfPieces) {
  QDString title("old");
  JoinVarTitle(title, "IDS_00436", " <1>", "<textId>IDS_1</textId>");
  EXPECT_EQ(title, "<textId>IDS_00436</textId><textStr> &lt;1&gt;</textStr><textId>IDS_1</textId>");
  JoinVarParamTitle(title, "IDS_00573", 3);
  EXPECT_EQ(title,
            "<textParams><textId>IDS_00573</textId><paramInteger>3</paramInteger></textParams>");
}

}  // namespace
