#include "fuzz/fuzz.h"
#include "reports/report_testing.h"
#include "reports/text_style.h"

// What is read of a style can be drawn with, and stored again.
TEST(Fuzz, TextStyle) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  const QDWString path = setup.CfgFile(L"5.Title.XSTY");
  WriteTitleStyle(root);
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(path, bytes);
        const std::optional<TextStyle> style = TextStyle::Load(L"Title");
        if (!style) return;
        EXPECT_TRUE(style->font.size >= 0 && style->font.size <= TextFont::kLargest);
        XmlDocument written;
        style->Write(written);
        EXPECT_TRUE(written.Node(L"font"));
      },
      {root.Read(path)});
}
