#pragma once

#include "administration/security/rights.h"
#include "toolsmfc/keeps_changes.h"
#include "toolsmfc/tab_pages.h"

// A page of the profile's dialog. For each of its kinds of right it has a list of what is granted
// and a list of what is not, and buttons that move things across.
class QDDlgAuthentifiedProfileSetupTab : public CDialog {
 public:
  struct Description;

  // `resources` is the profile's node "Resources", or null; it is read at once.
  QDDlgAuthentifiedProfileSetupTab(const Description& description, const GuardedThings& things,
                                   const XmlNode* resources);

  bool IsModified() const { return modified_; }
  // Appends a "Resource" for each right that is granted.
  void SaveResources(XmlNode* resources) const;

  bool OnInitDialog() override;
  void OnSize(int width, int height) override;

 private:
  // One of the lists; its entries in the order in which they came.
  struct Side {
    int list;
    std::vector<Guarded> entries = {};
    int sort_column = 0;
    bool descending = false;
  };
  struct RightSet {
    const RightKind* kind;
    Side granted, available;
  };

  int Id(int role, int set) const;
  void LoadResources(RightSet& set, const XmlNode* resources);
  void Bind(int set);
  void Fill(const Side& side);
  void Move(Side& from, Side& to);
  void ShowSet();

  const Description& description_;
  std::vector<RightSet> sets_;
  bool modified_ = false;
};

// A profile's name and rights. IDOK has written both into `profile`, and dropped the rights on
// things that are gone. `profiles` holds the others, or is null.
class QDDlgAuthentifiedProfileSetup : public KeepsChanges<CDialog> {
 public:
  QDDlgAuthentifiedProfileSetup(CWnd* parent, XmlNode* profile, const XmlNode* profiles,
                                const GuardedThings& things);

  bool OnInitDialog() override;
  void OnOK() override;
  void OnSize(int, int) override { pages_.Place(); }

 private:
  bool HasChanges() const override;
  void OnTabChange() { pages_.ShowSelected(); }
  bool IsNameTaken(const wchar_t* name) const;

  XmlNode* const profile_;
  const XmlNode* const profiles_;
  const GuardedThings things_;
  TabPages<QDDlgAuthentifiedProfileSetupTab> pages_;
};
