#pragma once

#include <map>
#include <set>
#include <span>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "toolsmfc/arrange.h"

// What a table gives a control to say: 126_text, a literal, or a text with a number put in.
struct Words {
  Words() = default;
  Words(int text_id);               // NOLINT: tables name texts by number
  Words(const wchar_t* literal);    // NOLINT
  Words(const QDWString& literal);  // NOLINT
  Words(int text_id, int number);
  Words(int text_id, const wchar_t* name);

  bool IsEmpty() const { return text.IsEmpty(); }
  int Width() const;  // in pixels

  QDWString text;
};

// A dialog that makes its controls when it opens, from tables and from what the device has. They
// lie on one page, or on several behind tabs; OK and Cancel stand below. It becomes as large as its
// largest page needs. In OnInitDialog:
//
//   BeginPage({3329_text, 139});
//   const int box = Add(kCheckBox, 297_text);
//   EndPage({Column{Put(box)}, 200});
//   Finish();
class FormDialog : public CDialog {
 public:
  enum { kTabs = 5660, kNote = 6160 };

  // Of a dialog's only page both may be missing: it then has no tabs.
  struct Tab {
    Words caption = {};
    int picture = 0;
  };
  // Controls in their layout, and the pixels across that their texts need.
  struct Group {
    ui::Cell layout = 0;
    int width = 0;
  };
  using Groups = std::vector<std::pair<QDWString, Group>>;

  // A column of a table with numbered rows.
  struct FieldColumn {
    Words heading;
    int share;
    int first_id;  // those of the next rows follow it
    ui::Kind kind;
    ui::Traits traits = {};
  };

  // Brings the page of that control to the front; not for those of sub-pages.
  void ShowPageOf(int id) override;
  // RefuseField on that page, for the end of a check: always false.
  bool Refuse(int id, const Words& message);
  // Whether the user has changed what the field showed at first, or has picked from its list, be it
  // what it showed. A field may not be able to show what was read: what the user leaves alone stays
  // so, and is not judged.
  bool IsTouched(int id) const;
  LRESULT OnNotify(const ui::Notice& notice) override;
  // The id of the tabs of a page's sub-pages; 0 when it has none.
  int SubTabsOf(size_t page) const { return pages_.at(page).sub_tabs; }

 protected:
  explicit FormDialog(CWnd* parent);

  void BeginPage(const Tab& tab);
  // A control of the present page; gives its id.
  int Add(ui::Kind kind, const Words& text = {}, const ui::Traits& traits = {});
  // Those of a table, with its ids, which lie below 10000.
  void Add(std::span<const ui::Control> controls);
  // Headings, and below them so many rows of fields, each behind its number.
  ui::Cell AddRows(int count, const std::vector<FieldColumn>& columns);
  void EndPage(const Group& content);
  // For a page that places its controls itself.
  void EndPage(const ui::Arrangement& content, int width);
  // The pages between these two lie behind tabs of their own, on one page of the dialog.
  void BeginSubPages(const Tab& tab);
  void EndSubPages();
  // The last step. The note stands between pages and buttons.
  void Finish(const Words& note = {});

  // Named groups in lines: "V=67 A=33|HZ". A share that is not given is an equal one; what is
  // missing leaves its line, and the rest stands in the middle.
  static Group InLines(const Groups& groups, std::wstring_view lines);
  // The control of an id that Add gave.
  CWnd& Added(int id) const { return *added_[id - kFirstId]; }

 private:
  static constexpr int kFirstId = 10000;

  struct Page {
    Tab tab;
    std::vector<CWnd*> controls = {};  // those that are shown with it
    ui::Arrangement content = {};
    int sub_tabs = 0;
    std::vector<Page> sub_pages = {};
  };

  QDWString ShownBy(int id) const;
  void KeepShown(const std::vector<Page>& pages);
  static int HeightOf(const std::vector<Page>& pages);
  static void Place(const std::vector<Page>& pages, const RECT& room);
  void FillTabs(int id, const std::vector<Page>& pages);
  // Of several pages that one, or none.
  void Show(const std::vector<Page>& pages, int index);
  void ShowPage(int index) { Show(pages_, index); }
  void OnTab(const ui::Notice& notice) { ShowPage(notice.item); }
  void OnSubTab(const ui::Notice& notice);

  std::vector<CWnd*> added_;
  std::vector<Page> pages_;
  std::map<int, QDWString> first_shown_;  // by id
  std::set<int> picked_;
  int width_ = 0;
};
