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
// is still dirty and holds its changes, and the file is as it was.
template <typename Document>
bool SaveEdited(CWnd* parent, Document& document) {
  document.SetDirty(true);
  while (!document.Save()) {
    if (!AskToSaveAgain(parent, document.FileName())) return false;
  }
  return true;
}

// Runs `edit` on a copy of the node; when it answers IDOK the node becomes that copy, and the
// answer is true. Nothing is saved.
bool EditCopy(XmlNode& node, const std::function<int(XmlNode& copy)>& edit);

// The same on the node at that path of a document, which is then saved; true once it is. The node
// is made when it is missing; the empty path is the root.
//
//   EditAndSave(&frame, QDMainCfg::Get(), L"Preferences",
//               [&](XmlNode& copy) { return CDlgPreferences(&frame, &copy).DoModal(); });
template <typename Document>
bool EditAndSave(CWnd* parent, Document& document, const wchar_t* path,
                 const std::function<int(XmlNode& copy)>& edit) {
  return EditCopy(NodeOrNew(*document.Root(), path), edit) && SaveEdited(parent, document);
}
