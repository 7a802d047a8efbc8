#pragma once

#include <map>

#include "discriminator/day_clock.h"
#include "platform/ui/item_controls.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/keeps_changes.h"

// The hour types and day types of a tariff. These dialogs change their elements as the user works:
// who opens one gives it copies, and keeps them on IDOK.

// A dialog with a list of coloured rows, and buttons and keys to add, modify and remove one.
class QDRowEditor : public KeepsChanges<CDialog> {
 protected:
  QDRowEditor(const ui::Template& table, CWnd* parent);

  // Each is called for the selected row, and Fill afterwards. False when nothing was changed.
  virtual bool AddRow() = 0;
  virtual bool ModifyRow(int row) = 0;
  virtual void RemoveRow(int row) = 0;
  virtual void InsertRows() = 0;  // by InsertRow

  void Fill(int selected = -1);
  int InsertRow(const QDWString& name, COLORREF colour);
  CListCtrl& List() const;

 private:
  void OnAdd();
  void OnModify();
  void OnRemove();
  bool OnListKey(const ui::Notice& notice);
  void EnableButtons();

  CImageList swatches_;
};

class QDTypeListDialog : public QDRowEditor {
 public:
  bool OnInitDialog() override;

 protected:
  QDTypeListDialog(const ui::Template& table, CWnd* parent, XmlNode* types, const wchar_t* tag);
  virtual bool Edit(XmlNode* types, XmlNode* type) = 0;

 private:
  bool HasChanges() const override { return ContentOf(types_) != first_content_; }
  bool AddRow() override;
  bool ModifyRow(int row) override;
  void RemoveRow(int row) override;
  void InsertRows() override;

  XmlNode& types_;
  const wchar_t* const tag_;
  const QDString first_content_;
  std::map<QDWString, QDWString> removed_;  // ids by name
};

class CDlgHourTypes : public QDTypeListDialog {
 public:
  CDlgHourTypes(CWnd* parent, XmlNode* hour_types);

 private:
  bool Edit(XmlNode* types, XmlNode* type) override;
};

// Hour types can be added on the way.
class CDlgDayTypes : public QDTypeListDialog {
 public:
  CDlgDayTypes(CWnd* parent, XmlNode* day_types, XmlNode* hour_types);

 private:
  bool Edit(XmlNode* types, XmlNode* type) override;

  XmlNode& hour_types_;
};

// Name and colour of an hour type or a day type, in the dialog that edits it.
struct TypeFields {
  int name_id;
  const XmlNode& types;  // the others, for comparison
  XmlNode& type;         // as it was when the dialog opened, until Store
  QDColorSwatch swatch = {};

  bool HasChanges(const CDialog& dialog) const;
  bool IsNew() const { return type.Value(L"name").IsEmpty(); }
  void Show(CDialog& dialog);
  // Tells the user what is wrong, with the given texts for an empty name and for its characters.
  bool Check(CDialog& dialog, int empty_text, int characters_text) const;
  void Store(const CDialog& dialog);
};

class CDlgAddModifyHourType : public CDialog {
 public:
  CDlgAddModifyHourType(CWnd* parent, const XmlNode* hour_types, XmlNode* hour);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void OnColor() { fields_.swatch.Choose(); }

  TypeFields fields_;
};

class CDlgAddModifyDayType : public QDRowEditor {
 public:
  CDlgAddModifyDayType(CWnd* parent, XmlNode* day, const XmlNode* day_types, XmlNode* hour_types);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasChanges() const override;
  bool AddRow() override;
  bool ModifyRow(int row) override;
  void RemoveRow(int row) override;
  void InsertRows() override;

  bool EditSlot(XmlNode* slot);
  void OnColor();
  void ShowColor();
  bool CheckSlots(bool ask_when_incomplete);

  TypeFields fields_;
  XmlNode& day_;
  XmlNode& hour_types_;
  QDString first_content_;  // of the day
  QDDayCtrl clock_;
};
