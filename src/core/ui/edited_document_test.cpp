#include "core/ui/edited_document.h"

#include <gtest/gtest.h>

#include "platform/ui/testing/script.h"
#include "testing/temporary_root.h"

TEST(EditedDocument, StartsEmptyWithoutLosingADamagedFile) {
  const TemporaryRoot root;
  XmlDocument document;
  EXPECT_TRUE(LoadForEditing(nullptr, document, L"C:\\a.xcal", L"groups"));  // missing: no word
  EXPECT_EQ(document.Root()->Tag(), L"groups");

  root.Write(L"C:\\a.xcal", "<groups><half");
  root.Write(L"C:\\a.xcal.1", "an earlier one");
  ui::Script script;
  script.OnMessage(61700);
  EXPECT_TRUE(LoadForEditing(nullptr, document, L"C:\\a.xcal", L"groups"));
  document.Root()->SetValue(L"name", L"New");
  EXPECT_TRUE(SaveEdited(nullptr, document));
  EXPECT_EQ(root.Read(L"C:\\a.xcal.1"), "an earlier one");
  EXPECT_EQ(root.Read(L"C:\\a.xcal.2"), "<groups><half");

  XmlDocument again;
  EXPECT_TRUE(LoadForEditing(nullptr, again, L"C:\\a.xcal", L"groups"));
  EXPECT_EQ(again.Value(L"name"), L"New");
}
