#pragma once

#include "platform/ui/wnd.h"

// The plain controls. A change made by the program notifies for edit texts, not for check boxes,
// radio buttons and selections of combo boxes.

enum class ButtonLook { kPush, kCheck, kRadio, kGroup };

class CButton : public CWnd {
 public:
  // What a button that draws itself is told.
  struct State {
    bool pressed, disabled, focused, hot, isDefault;
  };

  void SetCheck(bool check);
  bool GetCheck() const;
  bool IsBox() const;  // a check box or radio button
  // A press of the button, as if by the user; a disabled one does nothing.
  void Click();
  // A picture left of the text, its key colour transparent.
  void SetPicture(const CBitmap& picture, COLORREF key = kMagenta);

  // Draws the button's face instead of the layer; the frame is drawn already. False leaves it to
  // the layer.
  virtual bool DrawItem(CDC& dc, const RECT& content, const State& state);
  // Whether the layer draws a frame around DrawItem.
  virtual bool HasFrame() const { return true; }

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

class CStatic : public CWnd {
 public:
  enum Look { kOneLine, kPicture, kWrapped };

  void SetBitmap(const CBitmap& bitmap);  // in place of the text, centred
  int HeightFor(int width) const;         // of a wrapped text there; 0 for any other

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

class CEdit : public CWnd {
 public:
  enum Look { kOneLine, kWrapped, kLongLines };  // long lines scroll sideways

  void SetSel(int from, int to);  // 0, -1 selects everything
  void GetSel(int& from, int& to) const;
  void ReplaceSel(const wchar_t* text);  // as if the user typed it
  // Most characters that the user may enter; the program's own texts are never cut.
  void SetLimitText(int characters);
  void SetReadOnly(bool read_only = true);
  void SetMargins(int left, int right);
  void SetTextColor(COLORREF colour);
  void DisableContextMenu();
  bool HasLines() const;  // more than one

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

class CComboBox : public CWnd {
 public:
  // Adds an item, in order when the box is sorted; returns its index. The selection stays none.
  int AddString(const wchar_t* text, LPARAM data = 0);
  int InsertString(int index, const wchar_t* text, LPARAM data = 0);
  void DeleteString(int index);
  void ResetContent();
  int GetCount() const;
  int GetCurSel() const;  // -1: none
  void SetCurSel(int index);
  QDWString GetLBText(int index) const;
  LPARAM GetItemData(int index) const;
  // Without regard to case, -1 when absent.
  int FindStringExact(const wchar_t* text) const;
  int FindItemData(LPARAM data) const;
  // The field of an editable box.
  void SetEditSel(int from, int to);
  void GetEditSel(int& from, int& to) const;
  void SetItemImage(int index, const CBitmap& image);

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

class CListBox : public CWnd {
 public:
  int AddString(const wchar_t* text, LPARAM data = 0);
  int GetCurSel() const;
  void SetCurSel(int index);
  QDWString GetText(int index) const;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

class CProgressCtrl : public CWnd {
 public:
  void SetRange32(int lower, int upper);
  void SetPos(int position);
  int GetPos() const;
  void SetStep(int step);
  void StepIt();

 protected:
  int lower_ = 0;
  int upper_ = 100;
  int position_ = 0;
  int step_ = 10;

  void OnPaint(CDC& dc) override;
};

// The kinds of a dialog's table.
namespace ui {
constexpr Kind kPushButton{&Make<CButton>, static_cast<int>(ButtonLook::kPush)};
constexpr Kind kCheckBox{&Make<CButton>, static_cast<int>(ButtonLook::kCheck)};
constexpr Kind kRadioButton{&Make<CButton>, static_cast<int>(ButtonLook::kRadio)};
constexpr Kind kGroupBox{&Make<CButton>, static_cast<int>(ButtonLook::kGroup)};
constexpr Kind kLabel{&Make<CStatic>, 0};
constexpr Kind kPicture{&Make<CStatic>, CStatic::kPicture};
constexpr Kind kParagraph{&Make<CStatic>, CStatic::kWrapped};  // text in as many lines as it needs
constexpr Kind kEdit{&Make<CEdit>, 0};
constexpr Kind kMultiline{&Make<CEdit>, CEdit::kWrapped};
constexpr Kind kComboBox{&Make<CComboBox>, 0};      // the user chooses
constexpr Kind kEditComboBox{&Make<CComboBox>, 1};  // or types
constexpr Kind kListBox{&Make<CListBox>, 0};
constexpr Kind kProgress{&Make<CProgressCtrl>, 0};
constexpr Kind kPanel{&Make<CWnd>, 0};  // an empty window of its own
}  // namespace ui
