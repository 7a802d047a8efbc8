#pragma once

#include "platform/ui/dialog.h"
#include "reports/ui/editor_frame.h"

// An editor as a view of the main window: it answers the messages and commands of hosted_view.h.
class CDlgEditor : public CDialog {
 public:
  explicit CDlgEditor(CWnd* parent = nullptr, const EditorKind& kind = ReportEditorKind());

  // A report's editor, as HostedView::open.
  static std::unique_ptr<CWnd> Open(CWnd& parent, const QDWString& name);

  bool Create(CWnd* parent) override;
  virtual void Setup(const QDWString& name) { frame_.LoadReport(name); }
  QDEditControlWnd& Frame() { return frame_; }

  void OnDestroy() override { frame_.DestroyWindow(); }

 protected:
  // The editor with its window and that document; null when it gets no window.
  static std::unique_ptr<CWnd> Opened(std::unique_ptr<CDlgEditor> editor, CWnd& parent,
                                      const QDWString& name);

 private:
  void BindMessages();
  void CreateDatabaseFields(const EditorKind& kind);
  // Asks first. False when the user wants the changes saved and they could not be written.
  bool Save();
  void OnPageSetup();

  XmlDocument fields_;
  QDEditControlWnd frame_;
};
