#pragma once

#include "reports/ui/editor_dialog.h"

const EditorKind& ScreenEditorKind();

// The editor of a screen.
class CDlgScadaEditor : public CDlgEditor {
 public:
  explicit CDlgScadaEditor(CWnd* parent = nullptr) : CDlgEditor(parent, ScreenEditorKind()) {}

  // As HostedView::open.
  static std::unique_ptr<CWnd> Open(CWnd& parent, const QDWString& name) {
    return Opened(std::make_unique<CDlgScadaEditor>(&parent), parent, name);
  }
};
