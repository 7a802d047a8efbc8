#include "platform/ui/printing/print_preview_dialog.h"

#include <QtCore/QCoreApplication>
#include <QtPrintSupport/QPrintDialog>
#include <QtPrintSupport/QPrintPreviewWidget>
#include <QtPrintSupport/QPrinter>

#include "platform/system/storage/files.h"
#include "platform/ui/application.h"
#include "platform/ui/common_dialogs.h"
#include "platform/ui/controls.h"
#include "platform/ui/message_box.h"
#include "platform/ui/native.h"
#include "tools/texts/text_id.h"

namespace {

using namespace ui;

constexpr int kLongestDocumentName = 31;

// The program's printer; it goes before the toolkit does.
QPrinter& Printer() {
  static std::unique_ptr<QPrinter> printer;
  if (!printer) {
    printer = std::make_unique<QPrinter>();
    qAddPostRoutine([] { printer.reset(); });
  }
  return *printer;
}

// False when the document could not be begun, or a page failed.
bool PrintPages(QDPrintPreviewDialog& dialog, CPrintInfo info, QPrinter& printer) {
  printer.setResolution(kDotsPerInch);
  QPainter painter;
  if (!painter.begin(&printer)) return false;
  Painter inner;
  inner.painter = &painter;
  CDC dc(inner);
  info.rectDraw = {0, 0, printer.width(), printer.height()};
  dialog.OnBeginPrinting(&dc, &info);
  const int last = info.toPage ? std::min(info.toPage, info.maxPage) : info.maxPage;
  bool good = true;
  for (info.currentPage = info.fromPage; good && info.currentPage <= last; ++info.currentPage) {
    dialog.OnPrepareDC(&dc, &info);
    if (!info.continuePrinting) break;
    good = info.currentPage == info.fromPage || printer.newPage();
    if (good) dialog.OnPrint(&dc, &info);
  }
  if (!good) printer.abort();
  dialog.OnEndPrinting(&dc, &info);
  return painter.end() && good;
}

class Pages : public CWnd {
 public:
  Pages(QDPrintPreviewDialog& dialog, const CPrintInfo& info) : dialog_(dialog), info_(info) {}
  QPrintPreviewWidget& Widget() const { return *As<QPrintPreviewWidget>(*this); }

 private:
  void MakeNative(Native& native, Native* parent, const Control&) override {
    auto* pages = new QPrintPreviewWidget(&Printer(), parent->widget);
    native.Attach(pages);
    QObject::connect(pages, &QPrintPreviewWidget::paintRequested, &native,
                     [this](QPrinter* printer) { PrintPages(dialog_, info_, *printer); });
  }

  QDPrintPreviewDialog& dialog_;
  const CPrintInfo info_;
};

enum { kPages = 100, kNext = 58114, kPrevious, kPrint, kZoomIn, kZoomOut };
constexpr Control kPreviewControls[] = {
    {kPrint, kPushButton, Text(61050), {.isDefault = true}},
    {kPrevious, kPushButton, Text(61051)},
    {kNext, kPushButton, Text(61052)},
    {kZoomIn, kPushButton, Text(61053)},
    {kZoomOut, kPushButton, Text(61054)},
    {IDCANCEL, kPushButton, Text(61055)},
    {kPages, kPanel},
};
constexpr Template kPreview{{480, 330}, kMaximiseFrame, kPreviewControls};

// IDOK: the user wants it printed.
class CMyPreviewView : public CDialog {
 public:
  CMyPreviewView(QDPrintPreviewDialog& dialog, const CPrintInfo& info)
      : CDialog(kPreview, &dialog), pages_(dialog, info) {
    Bind(kPages, pages_);
    OnClick(FromTo(kNext, kZoomOut), &CMyPreviewView::OnButton);
  }

  bool OnInitDialog() override {
    SetWindowText(ProgramName());
    Inner()->widget->setWindowState(Qt::WindowMaximized);
    pages_.Widget().updatePreview();
    if (pages_.Widget().pageCount() == 0) EndDialog(IDABORT);
    return true;
  }

  void OnSize(int width, int height) override {
    constexpr int kGap = 6;
    RECT place{kGap, kGap, kGap + 110, kGap + 26};
    for (const Control& control : kPreviewControls) {
      if (control.ids.first != kPages) GetDlgItem(control.ids.first)->MoveWindow(place);
      place.Offset(place.Width() + kGap, 0);
    }
    pages_.MoveWindow({0, place.bottom + kGap, width, height});
  }

 private:
  void OnButton(int id) {
    QPrintPreviewWidget& pages = pages_.Widget();
    if (id == kPrint) return EndDialog(IDOK);
    if (id == kZoomIn) return pages.zoomIn(1.25);
    if (id == kZoomOut) return pages.zoomOut(1.25);
    pages.setCurrentPage(pages.currentPage() + (id == kNext ? 1 : -1));
  }

  Pages pages_;
};

}  // namespace

QDPrintPreviewDialog::QDPrintPreviewDialog(const Template& table, CWnd* parent)
    : CDialog(table, parent) {
  OnClick(FromTo(ID_FILE_PRINT, ID_FILE_PRINT_DIRECT), &QDPrintPreviewDialog::OnDialogPrint);
  OnClick(ID_FILE_PRINT_PREVIEW, &QDPrintPreviewDialog::OnDialogPrintPreview);
}

void QDPrintPreviewDialog::PrintToFiles() { Printer().setOutputFormat(QPrinter::PdfFormat); }

bool QDPrintPreviewDialog::OnPreparePrinting(CPrintInfo* info) {
  if (info->preview || info->direct) return true;
  QPrintDialog dialog(&Printer(), OwnerFor(this));
  dialog.setMinMax(1, info->maxPage);
  const ModalScope scope({&dialog, nullptr, [&dialog](int) { dialog.reject(); }});
  if (dialog.exec() != QDialog::Accepted) return false;
  info->fromPage = std::max(Printer().fromPage(), 1);
  info->toPage = Printer().toPage();
  return true;
}

void QDPrintPreviewDialog::OnDialogPrint(int command) {
  CPrintInfo info;
  info.direct = command == ID_FILE_PRINT_DIRECT;
  if (!OnPreparePrinting(&info)) return;
  QPrinter& printer = Printer();
  const QDWString title = GetWindowText().Left(kLongestDocumentName);
  // Direct printing does not write over the last document.
  if (printer.outputFormat() == QPrinter::PdfFormat &&
      (info.direct || printer.outputFileName().isEmpty())) {
    QDWString path;
    if (!AskSaveFile(this, title, {{L"PDF", L"*.pdf"}}, path)) return;
    printer.setOutputFileName(QString::fromStdString(NativePath(path)));
  }
  printer.setDocName(ToQt(title));
  // No messages are handled meanwhile, so no window takes input.
  if (!(CWaitCursor(), PrintPages(*this, info, printer))) {
    AfxMessageBox(61056_text, MB_OK | MB_ICONWARNING, this);
  }
}

void QDPrintPreviewDialog::OnDialogPrintPreview() {
  CPrintInfo info;
  info.preview = true;
  if (!OnPreparePrinting(&info)) return;
  const HWND main = MainWindow() && MainWindow()->IsWindowVisible() ? MainWindowHandle() : HWND();
  if (main) FromHandle(main)->ShowWindow(false);
  in_preview_ = true;
  const int result = CMyPreviewView(*this, info).DoModal();
  if (CWnd* window = FromHandle(main)) window->ShowWindow();
  EndPreviewMode();
  SetFocus();
  if (result == IDOK) PostMessage(WM_COMMAND, ID_FILE_PRINT);
  if (result == IDABORT) AfxMessageBox(61057_text, MB_OK | MB_ICONWARNING, this);
}
