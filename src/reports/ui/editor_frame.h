#pragma once

#include "reports/ui/canvas.h"
#include "reports/ui/properties_bar.h"
#include "reports/ui/tool_bar_with_combo.h"

// The frame of an editor: the pages of one document, of which it shows one, six tool bars, and the
// properties of what is selected.
class QDEditControlWnd : public CFrameWnd, public CanvasFrame {
 public:
  enum Bar { kTools, kAlignment, kPages, kZoom, kVarious, kEdit, kProperties };
  enum { kPageBox = 400, kZoomBox = 401 };

  // `fields` are the database fields; they outlive the frame.
  QDEditControlWnd(const EditorKind& kind, const XmlDocument& fields);
  ~QDEditControlWnd() override;

  // Replaces all pages. Without a file of that name, or after a message about a damaged one, the
  // document is an empty one without a name. False when the frame has no window.
  bool LoadReport(const QDWString& name);
  // True once it is on the disk; a document without a name gets one first. After false the user
  // knows why, and it is as modified as before.
  bool SaveReport();
  // Saves where nobody can say whether he wants it: what was stored is kept too, set aside.
  bool SaveBesideStored();
  // Saves a copy with an id of its own, which is edited from then on.
  bool SaveCopy(const QDWString& name);
  // Its file has been given that name.
  void Rename(const QDWString& name);
  const QDWString& Name() const { return document_.name; }
  bool IsModified() const { return modified_; }
  void SetModified(bool modified) { modified_ = modified; }

  QDEditTemplateWnd& Canvas() const { return *pages_[current_]; }  // the page that is shown
  int PageCount() const { return static_cast<int>(pages_.size()); }
  int CurrentPage() const { return current_; }
  // -1 is the page that is shown; null when there is no such page.
  QDGlobalProperties* GetPageProperties(int index) const;
  CProperties& Properties() { return properties_; }
  // Shows the page that has it, if one does.
  void SelectElementById(const QDWString& id);
  void StylesModified();

  HWND FrameWindow() const override { return Handle(); }
  void EditorBarCaption(int bar, QDWString& text) const override;
  bool IsEditorBarVisible(int bar) const override;
  void ToggleEditorBar(int bar) override;

  QDWString GetMessageString(int command) const override;
  QDWString GetTipString(int command) const override;
  bool OnKeyDown(int key) override;

 protected:
  bool OnCreateFrame() override;
  void OnDestroy() override;

 private:
  struct Command;
  static const Command kCommands[];

  // Document and pages (editor_frame.cpp)
  void BindMessages();
  bool IsCopy() const;  // another file has its id
  bool WriteReport();
  QDEditTemplateWnd& AppendPage();
  void ShowPage(int index);
  void ShowProperties(bool refresh);
  void AddPage();
  void DeletePage();
  void EditFormulas();
  void OnPropertyChange(LPARAM change);

  // Bars and commands (editor_frame_commands.cpp)
  void BindCommands();
  void BindTool(int command, int tool);
  void CreateBars();
  void FillToolBar(Bar bar);
  void SaveBars() const;
  void FillPageBox();
  void StepZoom(int direction);
  void UpdateZoomCombo();
  void OnComboBox(int id, int selection);

  const EditorKind& kind_;
  TemplateDocument document_;
  QDWString file_;  // the path that it was opened from or last saved to; empty: none
  bool modified_ = false;
  PageContext context_;
  CToolBarWithCombo tool_bars_[kProperties];
  CSmartComboBox page_box_, zoom_box_;
  CWnd desk_;                                              // between the bars; the pages lie in it
  std::vector<std::unique_ptr<QDEditTemplateWnd>> pages_;  // never empty once there is a window
  int current_ = 0;
  CProperties properties_;
};
