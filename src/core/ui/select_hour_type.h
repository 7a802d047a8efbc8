#pragma once

#include <list>
#include <vector>

#include "driversupport/driver.h"
#include "platform/ui/dialog.h"

// Asks for which hour types of a discriminator ("Summer.XDCT") variables are wanted: those of
// `selection` that can be split by tariff, or else all such of the driver. OK makes `selection` the
// filtered names. Driver and selection outlive the dialog.
class QDSelectDiscriminatorVarDlg : public CDialog {
 public:
  enum { kRows = 5571 };

  QDSelectDiscriminatorVarDlg(CWnd* parent, QDDriver& driver, const QDWString& discriminator,
                              std::list<QDWString>& selection, int max_count);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct Choice {
    QDWString name;
    QDWString columns[2];  // the variable's title, the hour type
  };

  void AddChoices(const tagSVariableInfo& variable);
  void ShowChoices();
  void OnHeader(const ui::Notice& notice);
  void UpdateOk();

  QDDriver& driver_;
  const QDWString discriminator_;
  std::list<QDWString>& selection_;
  const int max_count_;
  std::vector<QDWString> hour_types_;
  std::vector<Choice> choices_;  // in the order shown
  int sort_column_ = 0;
  bool sort_descending_ = false;
};

// Tells the user that he may choose no more than so many variables.
void ShowVariableLimit(CWnd* parent, int max_count);
