#pragma once

#include <functional>

#include "reports/ui/font_controls.h"

// Edits a text style. After IDOK its file is written.
class CDlgNewModifyStyle : private PageControls, public CDialog {
 public:
  enum { kNameLabel = 1340, kName, kFamily = 1353 };

  CDlgNewModifyStyle(CWnd* parent, TextStyle style);
  const TextStyle& Style() const { return style_; }

  bool OnInitDialog() override;
  void OnOK() override;

  // Set before it runs.
  bool is_new = false;       // the name can be edited
  bool may_replace = false;  // a name in use is asked about, not refused

 private:
  bool MayUseName();

  TextStyle style_;
  const std::vector<ui::FontFamily> fonts_ = ui::InstalledFontFamilies();
  FontControls font_{*this, kFamily, fonts_};
};

// The list of text styles. Each change is stored at once; IDOK when there was one, however the
// dialog is left.
class CDlgAddRemoveStyle : public CDialog {
 public:
  enum { kBox = 7006, kList, kAdd, kDelete, kModify };

  // `on_change` follows each change: an open document takes a style's last font before it goes.
  explicit CDlgAddRemoveStyle(
      CWnd* parent, std::function<void()> on_change = [] {});
  bool OnInitDialog() override;
  void OnOK() override { EndDialog(has_changed_ ? IDOK : IDCANCEL); }
  void OnCancel() override { OnOK(); }

 private:
  void ShowStyles(const QDWString& selected);
  QDWString SelectedName() const;  // empty: none
  void UpdateButtons();
  void Edit(const TextStyle& style, bool is_new);
  void OnAdd() { Edit({}, true); }
  void OnModify();
  void OnDelete();
  void OnChanged(const QDWString& selected);

  const std::function<void()> on_change_;
  bool has_changed_ = false;
};
