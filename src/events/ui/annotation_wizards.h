#pragma once

#include "events/ui/editor_dialog.h"

// A text into which a code of the annotations is to be put, in place of the selected characters.
struct AnnotationText {
  QDWString With(const QDWString& code) const;

  QDWString text;
  int start = 0;
  int end = 0;
};

// Asks the event's dialog to run its wizard. wParam: AnnotationText*, whose text gets the code.
// Answers the length of that code, or -1 when the user chose none.
enum : UINT { WM_WORK_ANNOTATION_WIZZARD = WM_USER + 310 };

// Sends that for a field of the dialog. The caret then stands behind the code.
void InsertAnnotationCode(CDialog& dialog, int field, CWnd& receiver);

// Asks which code, and shows what the text would become.
class QDEDlgAnnotationWizzard : public CDialog {
 public:
  // The choices that need a second thought.
  enum Choice { kStopCondition = 2, kGroup = 7, kArgument = 8 };

  QDEDlgAnnotationWizzard(CWnd* parent, bool has_stop_condition, const AnnotationText& text);
  bool OnInitDialog() override;

  int Chosen() const { return chosen_; }
  // Only a group or an argument takes the number.
  QDWString Code(int number) const;

 private:
  void Preview();

  const bool has_stop_condition_;
  const AnnotationText text_;
  int chosen_ = 0;
};

// Asks which of an event's groups or arguments a code stands for.
class QDEDlgAnnotationSelectWizzard : public QDEventEditor {
 public:
  enum Kind { kGroups, kArguments };
  QDEDlgAnnotationSelectWizzard(CWnd* parent, ElementList::Rows rows, Kind kind);
  bool OnInitDialog() override;
  void OnOK() override;

  // The number of the chosen row; -1 until OK.
  int Result() const { return result_; }

 private:
  const ElementList::Rows rows_;
  const Kind kind_;
  ElementList list_{ElementList::kNumbered};
  int result_ = -1;
};
