#pragma once

#include <list>

#include "reports/ui/property_page.h"

// One property of an element, known by its path in the element's XML node.
struct PageField {
  enum Kind {
    kText,
    kDigits,
    kLength,     // in millimetres, with two decimals
    kDevice,     // a name, and a button that offers the devices
    kCondition,  // a formula, and the wizard's button
    kChoice,
    kFlag,
    kColor,
    kDay,  // the local midnight at which one begins, or none
    kAlignment,
    kButton,
  };
  struct Option {
    QDWString value, text;
  };
  using Options = std::vector<Option>;

  Kind kind;
  int caption;  // a text
  const wchar_t* path = L"";
  Options (*options)() = nullptr;  // of a choice
  int id = 0;                      // of its control; 0: see FieldPage::ControlOf
  bool (*press)(QDCardControl&, const QDGlobalProperties&) = nullptr;  // true: it has changed
  const wchar_t* device_type = nullptr;  // the only one that is offered; null: any
};

// The choice of a number between these.
PageField::Options NumbersBetween(int first, int last);
template <int kFirst, int kLast>
PageField::Options Numbers() {
  return NumbersBetween(kFirst, kLast);
}

// The children of one tag, as a list.
struct PageList {
  static constexpr int kUsualId = 1990;

  const wchar_t* tag = nullptr;  // null: the element has none
  int caption = 0;
  const wchar_t* key = L"";  // the path of what a row shows
  // The QDDriverFlags of the variables that are offered as new rows; 0: a new row is empty.
  int variables = 0;
  std::span<const PageField> fields = {};  // of the selected row
  int id = kUsualId;                       // the buttons that add and remove rows have the next two
  const ui::ListColumn* header = nullptr;  // in place of a caption above the list
};

struct PageDescription {
  std::span<const PageField> fields;
  PageList list = {};
};

// The property page that a description gives; the description outlives it. A kind of page that has
// more to it derives from it.
class FieldPage : public PropertyPage {
 public:
  enum { kList = PageList::kUsualId, kAdd, kRemove };
  // The control of a field, counted through the element's and then the rows'. Its label has the id
  // before, its button the next.
  static constexpr int ControlOf(int field) { return 2001 + 3 * field; }

  // `above` are the controls that the page has above its fields.
  FieldPage(const PageContext& context, const PageDescription& description,
            const PageControls& above = {});

 protected:
  void InitializeFields() override;
  void ChangeVisibility() override;
  ui::Cell Rows() const override;
  virtual PageField::Options OptionsOf(const PageField& field) const { return field.options(); }
  // Asks for new rows; true when there are some.
  virtual bool AddRows(QDCardControl& element);
  int SelectedRow() const;  // below 0: none
  // Reads the list anew, and chooses that row or the last one; below 0 none.
  void ShowList(int selected);
  void ShowFields();

 private:
  struct Bound {
    const PageField& field;
    int id;
    bool is_of_row;
    PageField::Options options = {};  // as its box lists them
  };

  void BindField(Bound& bound);
  void BindList();
  // What the element stores of a field, by its path, or of the list.
  XmlDocument Stored(const wchar_t* path) const;
  const wchar_t* PathOf(const Bound& bound) const;
  // The node that a field's path begins at; null when it is a row's and none is selected.
  XmlNode* NodeOf(const Bound& bound, XmlDocument& stored) const;
  QDWString ValueOf(const Bound& bound) const;
  void ShowField(Bound& bound, const QDWString& value);
  void ShowChoice(Bound& bound, const QDWString& value);
  QDWString Entered(const Bound& bound) const;
  bool Store(const Bound& bound, QDCardControl& element);
  bool RemoveRow(QDCardControl& element);

  const PageList& list_;
  std::list<Bound> bound_;
};

template <const PageDescription& kDescription>
std::unique_ptr<PropertyPage> MakeFieldPage(const PageContext& context) {
  return std::make_unique<FieldPage>(context, kDescription);
}
