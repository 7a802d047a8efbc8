#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// Asks whether the dialog's changes are to be saved. Yes presses its OK; true after No, when it may
// close without them.
bool MayLoseChanges(CDialog& dialog);

// All that an element holds: editors that work on it in place tell by this whether it has changed.
inline QDString ContentOf(const XmlNode& element) {
  QDString content;
  element.CreateXmlCode(content);
  return content;
}

// An editor that gathers the work of many dialogs until its OK. Escape and the close box, which are
// easily hit by mistake, ask before they lose it; the Cancel button does not.
//
//   class CGroupsDialog : public KeepsChanges<CDialog> {
//     bool HasChanges() const override { return modified_; }
template <class Dialog>
class KeepsChanges : public Dialog {
 public:
  using Dialog::Dialog;

  void OnClose() override {
    if (MayClose()) Dialog::OnClose();
  }
  bool OnKeyDown(int key) override {
    return (key == VK_ESCAPE && !MayClose()) || Dialog::OnKeyDown(key);
  }

 protected:
  virtual bool HasChanges() const = 0;

 private:
  bool MayClose() { return !HasChanges() || MayLoseChanges(*this); }
};
