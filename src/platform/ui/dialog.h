#pragma once

#include <set>
#include <vector>

#include "platform/ui/wnd.h"

enum : int {
  IDOK = 1,
  IDCANCEL = 2,
  IDABORT = 3,
  IDRETRY = 4,
  IDIGNORE = 5,
  IDYES = 6,
  IDNO = 7,
};

// A dialog of a table of controls. Derived classes bind members and handlers in their constructor,
// fill the controls in OnInitDialog and read them in OnOK.
class CDialog : public CWnd {
 public:
  // The parent may be null: the main window then owns a modal dialog.
  explicit CDialog(const ui::Template& table, CWnd* parent = nullptr);
  ~CDialog() override;

  // Runs the dialog until EndDialog and returns its result, IDOK or IDCANCEL as a rule; -1 when no
  // window could be made. The object can be read afterwards.
  virtual int DoModal();
  // Makes the window and returns at once. A child page lies hidden in its parent; other frames open
  // visibly. The caller destroys it.
  virtual bool Create(CWnd* parent);
  // Called before the dialog is shown, it never is.
  void EndDialog(int result);

  // Called when the controls exist and the bound members are written to them. TRUE puts the focus
  // on the first control that is no button, or else on the default button; FALSE leaves it where
  // the dialog has put it.
  virtual bool OnInitDialog();
  // Enter, and a click on IDOK: reads the bound members and ends with IDOK.
  virtual void OnOK();
  // Escape, the close box, and a click on IDCANCEL.
  virtual void OnCancel();
  // A look at a key before the control with the focus gets it; true keeps it.
  virtual bool PreTranslateKey(int key);

  // False writes the bound members to the controls, true reads them back.
  void UpdateData(bool read = true);

  void CheckDlgButton(int id, bool check);
  bool IsDlgButtonChecked(int id) const;
  // Of a group of radio buttons: the index of the checked one, -1 for none.
  int GetCheckedRadio(int first) const;
  void CheckRadio(int first, int index);

  // After a refusal: shows the text with an OK button, then puts the focus on the field with its
  // text selected. The dialog stays open.
  void RefuseField(int id, const wchar_t* text);
  void RefuseField(int id, int text_id);
  void GotoDlgCtrl(int id);  // the focus, with the text selected
  // Brings the page of that control to the front; for dialogs whose pages lie behind tabs.
  virtual void ShowPageOf(int /*id*/) {}

  // What the user has typed into a field for numbers, and may mean with decimals: OK asks first.
  // Kept by text and field, as some dialogs have a few fields for many values.
  std::multiset<std::pair<QDWString, const void*>> doubtful_numbers;

  // Another frame than the table's, such as kChildPage for a dialog that also serves as a page.
  // Before the window is made.
  void SetFrame(ui::Frame frame) { table_.frame = frame; }
  // A dialog that a worker ends: tests wait for it instead of answering.
  virtual bool EndsByItself() const { return false; }

  void OnClose() override;
  bool OnCommand(int id) override;
  bool OnKeyDown(int key) override;
  void OnPaint(CDC& dc) override;
  CWnd* Owner() const { return owner_; }
  const ui::Template& Table() const { return table_; }

 protected:
  // The object takes the place of the template's control of that id: it decides what the control
  // is, and can be used before the window exists and after it has gone.
  void Bind(int id, CWnd& control);
  void BindText(int id, QDWString& text);
  void BindRadio(int first, int& index);

  // More controls, behind those of the table: for dialogs that learn what they show when they open.
  // In OnInitDialog. Gives the last one made.
  CWnd& AddControl(const ui::Control& control);

  // False leaves it to the dialog when, and whether, it shows itself while it runs.
  virtual bool IsShownAtOnce() const { return true; }

  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  bool CreateHidden(CWnd* parent);
  bool AreNumbersMeant();
  CWnd& CreateControl(const ui::Control& control);

  struct Binding {
    int id;
    CWnd* control;
    QDWString* text;
    int* index;
  };
  ui::Template table_;
  CWnd* owner_;
  std::vector<Binding> bindings_;
  std::vector<std::unique_ptr<CWnd>> controls_;
  CWnd* last_radio_ = nullptr;  // the next one joins its group
  int result_ = 0;
  bool ended_ = false;
  std::function<void()> leave_loop_;  // while it runs modally
};
