#pragma once

#include "platform/ui/item_controls.h"
#include "reports/conditioned_element.h"
#include "reports/ui/property_page.h"

// A list in which nothing need be selected: a click on the selected row, or below the rows, takes
// the selection away.
class OptionalChoiceList : public CListCtrl {
 public:
  bool OnLButtonDown(POINT point, int keys) override;
};

// The conditions of an element, and below them the page of the selected one's child. While none is
// selected that page shows a model, of which the next child is made.
class QDCardConditionedProperties : public PropertyPage {
 public:
  enum { kFieldLabel = 1350, kField, kList = 1357, kAdd, kRemove };
  enum { kConditionLabel = 1360, kCondition, kWizard, kKindLabel, kKind };

  explicit QDCardConditionedProperties(const PageContext& context);
  PropertyPage& ChildPage() const { return *kinds_[chosen_].page; }  // the one that is shown

  bool OnInitDialog() override;

 private:
  struct ChildKind {
    int text;
    std::unique_ptr<QDCardControl> model;  // takes over from the last child of its kind shown
    std::unique_ptr<PropertyPage> page;
  };

  void InitializeFields() override;
  void ChangeVisibility() override;
  ui::Cell Rows() const override;
  int LayOutBelow(int bottom) override;

  int SelectedRow() const { return list_.GetNextSelected(); }
  int KindOf(const QDCardControl* child) const;  // -1: none that is offered
  void SelectRow(QDCardConditioned& element, int row);
  void ShowChild();
  std::unique_ptr<QDCardControl> GetActiveControl(const QDCardConditioned& element) const;
  void OnItemchangedList();
  void OnEditchangeCondition();
  void OnSelchangeControlType();
  bool OnAddCondition(QDCardConditioned& element);
  bool OnRemoveCondition(QDCardConditioned& element);
  LRESULT OnChangeProperties(WPARAM, LPARAM change);
  void OnWizzard();

  OptionalChoiceList list_;
  std::vector<ChildKind> kinds_;  // as in the list of kinds
  int chosen_ = 0;
};
