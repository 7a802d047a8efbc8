#pragma once

#include <memory>
#include <set>

#include "app/status_tree.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "toolsmfc/scroll_edit.h"
#include "toolsmfc/splitter.h"

// The main window's view of the devices: a tree with their states, and beside it what is known of
// the selected one; in edit mode its options too.
//
// The window never waits for a device or a server: it asks the program's own web server on a thread
// of its own, once a second as long as somebody can see the answer.
class QDViewStatus : public CDialog {
 public:
  QDViewStatus();
  ~QDViewStatus() override;
  // As HostedView::open.
  static std::unique_ptr<CWnd> Open(CWnd& frame, const QDWString& name);

  bool OnInitDialog() override;
  void OnDestroy() override;
  void OnTimer(int id) override;
  void OnPaint(CDC& dc) override;

 private:
  struct Question;
  // What the tree control shows of a node of the document.
  struct Row {
    HTREEITEM item;
    QDWString id;
    QDWString state;
  };
  struct Options;

  // What the server tells
  void Ask();
  void OnAnswer(const Question& question);
  void ExplainSilence();
  void ShowTree(StatusTree tree);
  std::set<QDWString> OpenNodes() const;
  void AddNodes(const std::vector<StatusTree::Node>& nodes, HTREEITEM parent,
                const std::set<QDWString>& open);
  void ShowStates(const std::vector<StatusTree::Node>& nodes);
  int IconOf(const QDWString& picture) const;
  bool IsWatched() const;

  // The selected device
  const Row* Selected() const;
  const StatusTree::Device* SelectedDevice(QDWString& id) const;
  bool HasOptions() const;
  void ShowSelected();
  void ShowOptions(const QDWString& id);
  void OnDeviceOptions();

  // The tree's menu
  void OnTreeMenu(const ui::Notice& notice);
  void OnChooseView(int command);
  void OnExpandAll(int command);

  // Layout
  void Layout(const RECT& client);
  void LayoutDevice(RECT panel);
  void OnDragSplitter(int x);

  CTreeCtrl tree_control_;
  CScrollMultilineEditCtrl notice_;  // in place of the tree
  Splitter splitter_;
  CStatic picture_;
  CScrollMultilineEditCtrl text_;
  CBitmap watermark_;
  std::unique_ptr<Options> options_;  // of the selected device
  double tree_share_ = 0.5;           // of the width

  StatusTree tree_;  // as it was read last
  std::vector<Row> rows_;
  std::map<QDWString, int> icons_;  // of the tree control, by picture
  QDWString view_;         // how the devices are to be arranged; empty: as the server likes
  bool wants_all_ = true;  // not only the states
  bool is_asking_ = false;
  bool is_stopped_ = false;
};
