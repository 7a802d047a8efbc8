#pragma once

#include <deque>

#include "reports/template_document.h"

// A page while it is edited: what is selected, what can be done with that, and the way back. It
// knows no window. Elements are named by their ids, for undo makes them all anew: a pointer to one
// is good only until the next change.
class PageEditor {
 public:
  enum Orientation { kWide = 0, kTall = 1 };
  enum Direction { kAcross = 0, kDown = 1 };
  enum Change { kEdited, kOnlySelected, kAdded };
  static constexpr wchar_t kClipboardRoot[] = L"controlsClipboard";
  static constexpr size_t kMostUndoSteps = 100;

  explicit PageEditor(const TemplateKind& kind);  // an empty page
  virtual ~PageEditor() = default;

  // Reads a "page" node; the undo list begins anew.
  void SetTemplate(const XmlNode& page);
  void SaveTemplate(XmlNode& parent) const { page_.Write(parent); }
  void StylesModified() { page_.ApplyStyles(); }

  // Who changes these from outside calls AddUndoInfo afterwards.
  QDGlobalProperties& Properties() { return page_.properties; }
  const TemplatePage& Page() const { return page_; }
  QDCardControl* GetControlById(const QDWString& id) const { return page_.Find(id); }
  // Remembers the page as it is now, unless that is how it was last. Successive changes of one
  // value, such as the letters of a text, are one step. For a new page, as the state that nothing
  // leads back from. Whether it had changed.
  bool AddUndoInfo(bool new_page);

  Orientation GetOrientation() const;
  bool SetOrientation(Orientation orientation);  // true when the sides were swapped

  // In the order of their selection. The last one is what others are aligned to.
  const std::vector<QDWString>& Selection() const { return selection_; }
  QDWString GetSelectedControl() const;  // empty: none
  bool IsSelected(const QDWString& id) const;
  void Select(std::vector<QDWString> ids);
  void ControlSelectAll();

  // Each of these is one step of undo, if it changes anything. Elements stay on the page.
  // It gets an id, is selected, and lies above all others, or below them.
  void AddControl(std::unique_ptr<QDCardControl> element, bool below = false);
  void DeleteSelectedControls();
  void ControlDelete() { DeleteSelectedControls(); }
  void MoveSelectedControls(double dx, double dy);
  void AlignSelectedControls(Alignment edge);
  void ResizeSelectedControls(bool width, bool height);
  void DistributeSelectedControls(Direction direction);
  void JustifySelectedControls(Direction direction, bool as_block);
  void ControlUndo();

  void CopySelection(XmlDocument& clipboard) const;
  // Adds copies of the children that are elements of this kind of document.
  void PasteElements(const XmlNode& clipboard);

  bool IsActionCopyEnabled() const { return !selection_.empty(); }
  bool IsActionCutEnabled() const { return IsActionCopyEnabled(); }
  bool IsActionDeleteEnabled() const { return IsActionCopyEnabled(); }
  bool IsActionSelectAllEnabled() const { return !page_.elements.empty(); }
  bool IsActionUndoEnabled() const { return undo_.size() > 1; }

 protected:
  virtual void OnPageChanged(Change) {}

  const TemplateKind& Kind() const { return kind_; }
  std::vector<QDCardControl*> SelectedControls() const;
  // Moves the selection as far as the page allows, without a step of undo.
  void Shift(double dx, double dy);
  // Makes what has changed a step of undo, and tells of it.
  void Commit(Change change = kEdited);

 private:
  struct Snapshot {
    QDString page;
    std::vector<QDWString> selection;
  };

  void Read(const XmlNode& page);
  bool Remember(bool is_typed = false);
  PageBox SelectionBounds() const;
  void KeepOnPage(PageBox& box) const;
  void UncoverOthers(const PageBox& place);

  const TemplateKind& kind_;
  TemplatePage page_;
  Orientation square_orientation_ = kTall;
  std::vector<QDWString> selection_;
  std::deque<Snapshot> undo_;  // the last is the present state
  size_t typed_at_ = 0;        // where its page has the value that was changed last; 0: none alone
};
