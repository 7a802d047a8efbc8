#pragma once

#include "platform/ui/application.h"
#include "platform/ui/testing/walk.h"
#include "reports/report_testing.h"
#include "reports/ui/editor_dialog.h"
#include "systemevents/system_events_server.h"
#include "tools/texts/locale_information.h"
#include "toolsmfc/layout.h"

// An editor in a window of its own, on an installation of its own.
class EditorTest : public testing::Test {
 protected:
  EditorTest() {
    QDLayout::SetupMetrics();
    SetupLocalize();
    setup_.SetVersion(0);
    setup_.SetCfgPath(L"C:\\Cfg\\");
    setup_.SetImagesPath(L"C:\\Cfg\\Images\\");
    setup_.SetDataPath(L"C:\\Data\\");
    XmlDocument preferences;
    preferences.Parse("<p><SaveSystemEvents>T</SaveSystemEvents></p>");
    diary_.loadCfg(preferences.Root());
    window_.Create(L"", {0, 0, 1100, 860});
    window_.Activate();
  }

  // In place of the one that is open, which must have nothing to save.
  void Open(const wchar_t* name, const EditorKind& kind = ReportEditorKind()) {
    window_.SetView(nullptr);
    if (editor_) editor_->DestroyWindow();
    editor_ = std::make_unique<CDlgEditor>(&window_, kind);
    editor_->Create(&window_);
    editor_->Setup(name);
    window_.SetView(editor_.get());
    ui::PumpMessages();
  }
  QDEditControlWnd& Frame() const { return editor_->Frame(); }
  QDEditTemplateWnd& Canvas() const { return Frame().Canvas(); }
  // Each of these three first lets the editor handle what was posted.
  ui::User Page() const {
    ui::PumpMessages();
    return ui::User(*Frame().Properties().ShownPage());
  }
  bool IsModified() const {
    ui::PumpMessages();
    return editor_->SendMessage(WM_IS_DIRTY) == 1;
  }
  void Do(int command) const {
    ui::PumpMessages();
    Frame().SendMessage(WM_COMMAND, command);
  }

  // The mouse, at millimetres of the page.
  POINT At(double x, double y) const { return Canvas().View().ToPixels(x, y); }
  void Click(double x, double y, int keys = 0) const {
    ui::User(Canvas()).ClickAt(0, At(x, y), keys);
  }
  void Drag(POINT from, POINT to) const {
    ui::User user(Canvas());
    user.MouseDown(0, from);
    user.MouseMove(0, to);
    user.MouseUp(0, to);
  }
  // The selected element, or that of an id.
  template <typename Kind = QDCardControl>
  Kind& Get(const wchar_t* id = nullptr) const {
    QDCardControl* element =
        Canvas().GetControlById(id ? QDWString(id) : Canvas().GetSelectedControl());
    if (!element) throw std::out_of_range("no such element");
    return dynamic_cast<Kind&>(*element);
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDSystemEventsServer diary_;
  CFrameWnd window_;
  std::unique_ptr<CDlgEditor> editor_;
};
