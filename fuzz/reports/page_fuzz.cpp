#include "fuzz/fuzz.h"
#include "reports/page_editor.h"
#include "reports/report_testing.h"

// The same reader takes the pages of files and what is pasted.
TEST(Fuzz, ReportPage) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  const std::string sample =
      "<page><width>90</width><height>50</height><xGrid>2</xGrid>" +
      FormulaXml("f", "1+2", "<font><size>9</size></font><decimals>2</decimals>") +
      ElementXml("conditioned", "c", CaseXml("1", ElementXml("date", "d", "<style>5</style>"))) +
      ElementXml("staticImage", "i", "<image><imageId>logo</imageId></image>") +
      ElementXml("reportGraph", "g", "<variable><id>M.E</id><type>POINT</type></variable>") +
      "</page>";
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument document;
        if (!document.Parse(std::string(bytes).c_str())) return;
        PageEditor editor(ReportKind());
        editor.SetTemplate(*document.Root());
        const size_t count = editor.Page().elements.size();
        editor.PasteElements(*document.Root());
        EXPECT_EQ(editor.Page().elements.size(), 2 * count);
        editor.DistributeSelectedControls(PageEditor::kDown);
        while (editor.IsActionUndoEnabled()) editor.ControlUndo();
        EXPECT_EQ(editor.Page().elements.size(), count);
      },
      {sample});
}
