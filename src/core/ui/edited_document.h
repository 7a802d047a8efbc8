#pragma once

#include <functional>

#include "platform/ui/dialog.h"
#include "tools/xml/xml_nodes.h"

// How every editor of the configuration gets its document and stores it. The user is told whatever
// goes wrong; a caller that gets false writes no event and reloads nothing. Window thread only.

// Loads a file for an editor. Only a missing one starts empty, with that root; a damaged one is set
// aside first. False when it is damaged and cannot be moved: it must not be edited then.
bool LoadForEditing(CWnd* parent, XmlDocument& document, const wchar_t* path, const wchar_t* root);

// Says that the file could not be saved; true when the user wants to try again.
bool AskToSaveAgain(CWnd* parent, const wchar_t* path);

// Saves a document, or the main configuration, as often as the user wants to try. After false it
// still holds its changes, and the file is as it was.
template <typename Document>
bool SaveEdited(CWnd* parent, Document& document) {
  document.SetDirty(true);
  while (!document.Save()) {
    if (!AskToSaveAgain(parent, document.FileName())) return false;
  }
  return true;
}

// Runs `edit`, which shows a dialog and gives its result. The dialog ends with IDOK only once
// `store` has answered true: what could not be stored stays in it, until the user gives it up
// there. True once it is stored.
bool EditUntilStored(CWnd* parent, const std::function<int()>& edit,
                     const std::function<bool(CWnd* parent)>& store);

// Runs `edit` on a copy of the node at that path of a document; on IDOK the node becomes that copy,
// and the document is saved. The node is made when it is missing; the empty path is the root. When
// the document cannot be saved, it is as it was. `complete` may add to what was edited.
//
//   EditAndSave(&frame, QDMainCfg::Get(), L"Preferences",
//               [&](XmlNode& copy) { return CDlgPreferences(&frame, &copy).DoModal(); });
template <typename Document>
bool EditAndSave(CWnd* parent, Document& document, const wchar_t* path,
                 const std::function<int(XmlNode& copy)>& edit,
                 const std::function<void(const XmlNode& before, XmlNode& after)>& complete = {}) {
  XmlNode& node = NodeOrNew(*document.Root(), path);
  const XmlDocument before(node);
  XmlDocument copy(node);
  const bool was_dirty = document.Dirty();
  const auto store = [&](CWnd* asker) {
    node = *copy.Root();
    if (complete) complete(*before.Root(), node);
    if (SaveEdited(asker, document)) return true;
    node = *before.Root();
    document.SetDirty(true);  // as other threads read it
    document.SetDirty(was_dirty);
    return false;
  };
  return EditUntilStored(
      parent, [&] { return edit(*copy.Root()); }, store);
}
