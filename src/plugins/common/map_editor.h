#pragma once

#include <map>

#include "plugins/common/map_file_dialog.h"
#include "plugins/common/variable_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/keeps_changes.h"
#include "usrsupport/plugin.h"

class CListCtrl;

// The editor of the variables that a user defines for a device. It works on a copy of what the
// driver runs; OK writes that into the device's node and has the driver load it. Without a change
// it ends as Cancel.
//
// History is kept by "varCode", so the editor gives the codes, also to the variables of a map. What
// is described anew gets the one that it had.
class MapEditor : public KeepsChanges<CDialog> {
 public:
  // Of the first list; those of the second lie kNextList further.
  enum { kVariables = 5006, kAdd = 5007, kModify = 5008, kDelete = 5009, kDetails = 6608 };
  static constexpr int kNextList = 5;
  enum { kLoadMap = 5019, kSaveMap = 5020 };

  struct ListColumn {
    int title;
    const wchar_t* element;
    int tenths;  // of the width; 0: the rest
  };
  struct Element {
    const wchar_t *name, *text;
  };
  struct List {
    int title;
    const wchar_t* type;  // of the variables that it shows; null: all
    int height;           // in millimetres
    std::span<const ListColumn> columns;
    std::span<const VariableDetail> details;
    std::span<const Element> new_variable = {};
  };
  struct Model {
    MapLibrary library;
    std::span<const List> lists;  // one or two
    // What is stored of a variable, in order; those of an analog input follow by themselves.
    std::span<const wchar_t* const> elements;
  };

  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;
  void OnSize(int, int) override;
  bool OnKeyDown(int key) override;

 protected:
  // The model outlives the dialog.
  MapEditor(const OptionsCall& call, const Model& model);

  // Appends a "variable" for each that the driver runs. False keeps the editor shut.
  virtual bool ReadDriver(XmlNode& variables) = 0;
  // Runs the variable's dialog; true when that has changed it.
  virtual bool EditVariable(XmlNode& variable) = 0;
  // Appends to Variables(), each with a NewCode; false when the user cancelled. The base has him
  // edit the list's new variable.
  virtual bool AddVariables(const List& list);
  // Makes the driver take its node, and run. The base stops it first, behind a wait dialog.
  virtual void Reload();

  // For settings of the whole map. The model adds its controls, and gives the layout of all that
  // lies between the lists and OK.
  virtual ui::Cell AddSettings(const ui::Cell& load, const ui::Cell& save);
  // From the root of a map to the controls, and from them to a map or the device's node.
  virtual void ShowSettings(const XmlNode&) {}
  virtual void WriteSettings(XmlNode&) const {}
  virtual bool SettingsChanged() const { return false; }
  // The highest that a variable has or had.
  int LastCode() const { return last_code_; }

  XmlNode& Variables() { return *working_.Node(L"variables"); }
  // One that no variable of this device has had.
  int NewCode();
  // After controls were shown or hidden.
  void Layout() { ui::Arrange(*this, layout_); }

  QDDriverDevice& device_;
  XmlNode& node_;

 private:
  struct Rows {
    std::vector<XmlNode*> variables;  // as they are shown
    int sort_column = 0;
    bool descending = false;
  };

  bool HasChanges() const override { return modified_ || SettingsChanged(); }
  static int IdOf(int first_list_id, size_t list);
  static size_t ListOf(int id);
  CListCtrl& ListControl(size_t list) const;
  ui::Cell AddList(size_t list);
  void FillList(size_t list);
  void SelectRow(size_t list, size_t row);
  void ShowChanged(size_t list, const XmlNode* selected);
  void UpdateDetails(size_t list);
  void TakeCodes(XmlNode& map);
  void StoreVariables();

  void OnSelection(int id) { UpdateDetails(ListOf(id)); }
  void OnHeader(const ui::Notice& notice);
  bool OnListKey(const ui::Notice& notice);
  void OnAddVariable(int id);
  void OnModifyVariable(int id);
  void OnDeleteVariables(int id);
  void OnSaveMap();
  void OnLoadMap();

  const Model& model_;
  XmlDocument working_;
  std::map<QDWString, int> past_codes_;  // what the device had by then, by the ids
  int last_code_ = 0;
  bool modified_ = false;
  std::vector<Rows> rows_;  // by list
  ui::Cell layout_ = 0;
};
