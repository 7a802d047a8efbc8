#pragma once

#include "platform/ui/dialog.h"

enum : int {
  ID_FILE_PRINT = 57607,
  ID_FILE_PRINT_DIRECT = 57608,  // with the printer that was chosen last
  ID_FILE_PRINT_PREVIEW = 57609,
};

// One run of printing. Pages count from 1, and are drawn in pixels of 96 to the inch.
struct CPrintInfo {
  bool preview = false;
  bool direct = false;
  int maxPage = 1;   // how many there are; the dialog says so before the user is asked
  int fromPage = 1;  // those that the user wants
  int toPage = 0;    // 0: up to the last
  int currentPage = 0;
  RECT rectDraw;                 // the page's area that can be printed
  bool continuePrinting = true;  // false from OnPrepareDC ends before this page
};

// A dialog that prints what it shows, and previews it, on the commands above. It is closed by its
// derived class only: Enter and Escape do nothing.
// Nothing in the program uses it.
class QDPrintPreviewDialog : public CDialog {
 public:
  explicit QDPrintPreviewDialog(const ui::Template& table, CWnd* parent = nullptr);

  // False prints nothing. The base lets the user choose printer and pages, except for a preview or
  // direct printing; the printer stays the program's.
  virtual bool OnPreparePrinting(CPrintInfo* info);
  virtual void OnBeginPrinting(CDC*, CPrintInfo*) {}
  virtual void OnPrepareDC(CDC*, CPrintInfo*) {}
  virtual void OnPrint(CDC*, CPrintInfo*) {}
  virtual void OnEndPrinting(CDC*, CPrintInfo*) {}

  bool IsInPreview() const { return in_preview_; }
  void EndPreviewMode() { in_preview_ = false; }

  void OnOK() override {}
  void OnCancel() override {}

  // The program's printer becomes a PDF file, whose name is asked for each document.
  static void PrintToFiles();

 private:
  void OnDialogPrint(int command);
  void OnDialogPrintPreview();

  bool in_preview_ = false;
};
