#pragma once

#include <vector>

#include "toolsmfc/keeps_changes.h"

// What a tariff and its types of hour are called now. Formulas name them.
struct TariffRename {
  QDWString from, to;
  std::vector<std::pair<QDWString, QDWString>> hour_types;

  bool IsNone() const { return from == to && hour_types.empty(); }
};

// One tariff: a new one, or that of a file. Nothing is written before OK; IDOK means that it was.
class CDlgAddModifyDiscriminator : public KeepsChanges<CDialog> {
 public:
  explicit CDlgAddModifyDiscriminator(CWnd* parent, const wchar_t* path = L"");

  bool OnInitDialog() override;
  void OnOK() override;
  // After IDOK, of a tariff that had a name before.
  const TariffRename& Rename() const { return rename_; }

 private:
  bool HasChanges() const override;
  void OnLink(int id);
  void NoteRename(const QDWString& name);
  int NameFault(const QDWString& name) const;  // the text that says it; 0 for none

  const QDWString path_;
  XmlDocument tariff_;
  TariffRename rename_;
  QDString first_content_;
  bool unreadable_ = false;  // the file is there, and must not be lost
};
