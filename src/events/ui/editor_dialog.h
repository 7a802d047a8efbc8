#pragma once

#include <map>

#include "events/ui/element_list.h"
#include "events/ui/event_elements.h"
#include "platform/ui/dialog.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

// What the dialogs of events and time tables share. They change the elements that they are given as
// the user works, and end with IDOK only when something has changed: who opens one gives it a copy,
// and keeps that on IDOK.
class QDEventEditor : public CDialog {
 public:
  bool IsModified() const { return modified_; }
  void OnOK() override { EndDialog(modified_ ? IDOK : IDCANCEL); }

 protected:
  using CDialog::CDialog;

  struct Command {
    Command() = default;
    template <class T>
    Command(int its_button, void (T::*its_method)())
        : button(its_button), method(static_cast<void (QDEventEditor::*)()>(its_method)) {}

    int button = 0;
    void (QDEventEditor::*method)() = nullptr;
  };
  // Binds a list and its buttons. Insert adds; a double click modifies, which takes exactly one
  // selected row; Delete removes, which takes at least one.
  void BindList(int id, ElementList& list, Command add, Command modify, Command remove);
  // Whenever a list has other rows or another selection; the base enables the buttons.
  virtual void UpdateButtons();
  // Binds a list from which the user chooses: OK takes a selected row, a double click presses it.
  void BindChoice(int id, ElementList& list);
  struct ClipboardCommands {
    int copy, paste;
  };
  // Lets the user copy the list's elements below a root of that tag, and paste such a root. A
  // second list of the dialog needs commands of its own.
  void BindClipboard(int id, const ElementList& list, const wchar_t* root_tag,
                     std::function<void(const XmlNode& root)> paste,
                     ClipboardCommands commands = {57634, 57637});

  // Asks, then takes the selected elements out of their parent.
  bool RemoveSelected(const ElementList& list, XmlNode& parent, int question);
  // Refuses the field with that text when it is empty.
  bool IsFilled(int field, int text);
  // True without a fault, or when the user keeps the field in spite of it; the question takes it.
  bool IsAccepted(int field, int question, const QDWString& fault);
  // Refuses a name that is empty, that no file could have, or that is taken.
  bool IsValidName(int field, int empty_text, bool is_taken, int taken_text);

  // A field of several lines breaks them in its own way.
  static bool IsSameText(const QDWString& a, const QDWString& b);
  // Sets a value of the element; the dialog is modified unless it had that one.
  void Store(XmlNode& element, const wchar_t* tag, const QDWString& text);
  // The title for an element that has that value yet, or not.
  void SetTitle(const XmlNode& element, const wchar_t* tag, int new_text, int modify_text);
  // Arranges the window, which cannot become smaller than it is now, unless the screen is small.
  void ArrangeAtLeast(const ui::Cell& root);

  bool modified_ = false;

 private:
  struct BoundList {
    const ElementList* list;
    int modify, remove;
  };
  std::vector<BoundList> lists_;
  std::map<int, ClipboardCommands> clipboard_commands_;  // by list
};

namespace ui {

// Rows of their tables.
constexpr Control kOkButton{IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}};
constexpr Control kCancelButton{IDCANCEL, kImageButton, Text(312), {.image = 72}};
constexpr Control AddButton(int id, int image) {
  return {id, kImageButton, Text(378), {.image = image}};
}
constexpr Control ModifyButton(int id, int image) {
  return {id, kImageButton, Text(379), {.image = image}};
}
constexpr Control DeleteButton(int id, int image) {
  return {id, kImageButton, Text(380), {.image = image}};
}
constexpr Control WizardButton(int id) { return {id, kImageButton, {}, {.image = 1209}}; }
template <int kCount>
constexpr Control ListOf(int id, const ListColumn (&columns)[kCount], bool multiple = true) {
  return {id, kList, {}, {.multiple = multiple, .columns = columns, .columnCount = kCount}};
}

constexpr ListColumn kNameColumn[] = {{Text(355)}};
constexpr ListColumn kNumberColumn{{}, 34};
constexpr ListColumn kNumberedNames[] = {kNumberColumn, {Text(355)}};

}  // namespace ui

// The pictures of rows.
constexpr int kEventPicture = 1366;
constexpr int kEventGroupPicture = 1358;

constexpr int kLongestFormula = 512;
