#include "platform/ui/printing/print_preview_dialog.h"

#include <gtest/gtest.h>

#include "platform/ui/application.h"
#include "platform/ui/testing/walk.h"
#include "testing/processes.h"
#include "testing/temporary_root.h"
#include "tools/format.h"

namespace {

constexpr ui::Template kTable{{100, 60}, ui::kFixedFrame, L"Readings"};

class Readings : public QDPrintPreviewDialog {
 public:
  Readings() : QDPrintPreviewDialog(kTable) {
    PrintToFiles();
    Create(nullptr);
  }
  bool OnPreparePrinting(CPrintInfo* info) override {
    info->maxPage = 5;
    info->direct = true;  // no user chooses a printer here
    return QDPrintPreviewDialog::OnPreparePrinting(info);
  }
  void OnBeginPrinting(CDC*, CPrintInfo* info) override { calls += info->preview ? "(" : "["; }
  void OnPrepareDC(CDC*, CPrintInfo* info) override {
    info->continuePrinting = info->currentPage <= 2;
  }
  void OnPrint(CDC* dc, CPrintInfo* info) override {
    calls += std::to_string(info->currentPage);
    dc->FrameRect(info->rectDraw, 0);
    dc->TextOut(40, 40, QDFormat(L"Meter %d: 230 V", info->currentPage));
  }
  void OnEndPrinting(CDC*, CPrintInfo*) override { calls += "."; }

  std::string calls;
};

TEST(PrintPreviewDialog, ShowsItsPagesAndPrintsThemFromThere) {
  const TemporaryRoot root;
  Readings dialog;
  ui::Script script;
  script
      .On<CDialog>([&](ui::User& user) {
        EXPECT_TRUE(dialog.IsInPreview());
        user.Click(58116);
      })
      .OnPath(L"C:\\readings.pdf");
  dialog.SendMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW);
  EXPECT_FALSE(dialog.IsInPreview());
  EXPECT_TRUE(dialog.calls.starts_with("(12.")) << dialog.calls;
  EXPECT_TRUE(ui::WaitFor([&] { return dialog.calls.ends_with("[12."); })) << dialog.calls;
  EXPECT_EQ(RunCommand("pdftotext -raw " + root.Path() + "/drive_c/readings.pdf - | tr -d '\\n'"),
            "Meter 1: 230 V\fMeter 2: 230 V\f");
}

TEST(PrintPreviewDialog, SaysWhenItCannotPrint) {
  const TemporaryRoot root;
  Readings dialog;
  ui::Script script;
  script.OnPath(L"Z:\\proc\\readings.pdf").OnMessage(61056);
  dialog.SendMessage(WM_COMMAND, ID_FILE_PRINT_DIRECT);
  EXPECT_EQ(dialog.calls, "");
}

TEST(PrintPreviewDialog, Walk) {
  ui::Walk({{"print preview", [] { Readings().SendMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW); }}});
}

}  // namespace
