#pragma once

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "reports/ui/editor_kind.h"
#include "reports/ui/editor_messages.h"
#include "toolsmfc/arrange.h"

// Finds the element that a page shows, each time anew; null once it has gone.
using ElementLocator = std::function<QDCardControl*()>;

// A table of controls that is put together when its page is made.
struct PageControls {
  PageControls(std::initializer_list<ui::Control> rows) : rows_(rows) {}
  PageControls operator+(const PageControls& more) const;
  ui::Template AsTemplate() const;

  std::vector<ui::Control> rows_;
};

// The properties of one kind of element. What the user changes goes into the element at once and is
// told to the parent; showing an element never writes to it. A kind of page has a table of
// controls, InitializeFields, Rows, and handlers that it binds with OnEdit.
class PropertyPage : protected PageControls, public CDialog {
 public:
  void SetControl(ElementLocator element);
  void Refresh();                                          // reads its element anew
  void SetBorder(bool bordered) { bordered_ = bordered; }  // it lies in another page
  SIZE GetOptimalSize() const { return {GetClientRect().Width(), height_}; }

  void OnSize(int width, int height) override;
  void OnPaint(CDC& dc) override;

 protected:
  // The keyboard stays with the canvas: Delete and the arrows are for what was just selected.
  bool OnInitDialog() override { return false; }

  // The list that binds the element to a database field; hidden when there is none of the type.
  struct FieldList {
    int label, list;
    int own_text;  // the first entry: no field
    const wchar_t* type;
  };

  PropertyPage(const PageContext& context, PageControls controls,
               UINT edited_message = WM_ELEMENT_EDITED);

  // These three are called only while there is an element.
  virtual void InitializeFields() = 0;  // from the element into the controls
  virtual void ChangeVisibility() {}    // shows and enables them, also after each change
  virtual ui::Cell Rows() const = 0;    // none may grow; those that are hidden take no room
  // Places what is no control below them, and returns where that ends.
  virtual int LayOutBelow(int bottom) { return bottom; }

  template <typename Element = QDCardControl>
  Element* Shown() const {
    return locator_ ? dynamic_cast<Element*>(locator_()) : nullptr;
  }
  // Binds what the user does to a function that changes the element, and may answer false when it
  // has not. What the page itself sets calls none.
  template <typename Element, typename Edit>
  void OnEdit(ui::Event event, ui::Ids ids, Edit edit) {
    On(event, ids, [this, edit](const ui::Notice&) {
      Element* element = is_showing_ ? nullptr : Shown<Element>();
      if (!element) return 0;
      if constexpr (std::is_void_v<decltype(edit(*element))>) {
        edit(*element);
      } else if (!edit(*element)) {
        return 0;
      }
      Changed();
      return 0;
    });
  }
  // Binds a check box, or an edit field, that stands for a member.
  template <typename Element>
  void BindFlag(int id, bool Element::*flag) {
    OnEdit<Element>(ui::Event::kClick, id,
                    [this, id, flag](Element& element) { element.*flag = IsDlgButtonChecked(id); });
  }
  void BindAlignment();  // WM_ALIGN_CHANGED
  void ShowAlignment(int picker);
  void BindField(const FieldList& list);
  // After the element has got its field; the name is empty for none.
  virtual void OnFieldChosen(const QDWString& /*name*/) {}

  // Runs something that sets controls, without the handlers.
  void Showing(const std::function<void()>& show);
  bool IsShowing() const { return is_showing_; }
  // Lays the page out and tells the parent.
  void Changed(EditorChange change = kDocumentChanged);
  void Layout();
  void ShowItems(std::initializer_list<int> ids, bool show);
  CComboBox& Combo(int id) const { return Item<CComboBox>(id); }

  const PageContext& context_;

 private:
  void ShowField();
  void MeasureHeight();

  const UINT edited_message_;
  ElementLocator locator_;
  std::optional<FieldList> fields_;
  bool is_showing_ = false;
  bool bordered_ = false;
  int width_ = 0;  // for which it is laid out
  int height_ = 0;
};
