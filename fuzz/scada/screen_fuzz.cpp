#include "fuzz/fuzz.h"
#include "reports/report_testing.h"
#include "scada/screen_kind.h"

// Whatever a page holds, what is written of it is read back whole.
TEST(Fuzz, ScreenPage) {
  const std::string sample =
      "<page>" +
      ElementXml("floodFill", "f",
                 CaseXml("1", "<color>0000FF</color>") +
                     "<hotX>3</hotX><image><image64>AAECAw==</image64></image>") +
      ElementXml("forceValues", "v", "<variable><id>M.Out</id><value>1</value></variable>") +
      ElementXml("parkingDisplay", "d", "<digits>3</digits><arrowType>UP</arrowType>") + "</page>";
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument document, written;
        if (!document.Parse(std::string(bytes).c_str())) return;
        const TemplatePage page = TemplatePage::Read(ScreenKind(), *document.Root());
        written.Create(L"scadaLayout");
        page.Write(*written.Root());
        EXPECT_EQ(ReadPages(ScreenKind(), written).at(0).elements.size(), page.elements.size());
      },
      {sample});
}
