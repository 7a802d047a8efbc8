#pragma once

#include <memory>

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// Which dialog makes and changes a driver of which type. The usual one follows from how the type
// is connected; the table has the others, and a plug-in adds those of its own when it is
// initialised. Window thread only.

// `parent_driver` is null for a driver at the top.
using MakeDriverDialog = std::unique_ptr<CDialog> (*)(CWnd* owner, XmlNode* node,
                                                      XmlNode* parent_driver, XmlNode* root);
enum DriverLevel { kParentDriver, kChildDriver };

// Adds the row of a type, or replaces it.
void SetDriverDialog(DriverLevel level, const wchar_t* type, MakeDriverDialog make);

// A dialog that is made of (owner, node, root).
template <typename Dialog>
void SetParentDialog(const wchar_t* type) {
  SetDriverDialog(
      kParentDriver, type,
      [](CWnd* owner, XmlNode* node, XmlNode*, XmlNode* root) -> std::unique_ptr<CDialog> {
        return std::make_unique<Dialog>(owner, node, root);
      });
}

// One that is made of (owner, node, parent driver, root).
template <typename Dialog>
void SetChildDialog(const wchar_t* type) {
  SetDriverDialog(
      kChildDriver, type,
      [](CWnd* owner, XmlNode* node, XmlNode* parent, XmlNode* root) -> std::unique_ptr<CDialog> {
        return std::make_unique<Dialog>(owner, node, parent, root);
      });
}

// Run the dialog of the node's "Driver"; true when it has changed the node. `root` is that of the
// configuration, in which the node lies or will lie. A type that never stands at that level opens
// nothing.
bool EditParentDriver(CWnd* owner, XmlNode* node, XmlNode* root);
bool EditChildDriver(CWnd* owner, XmlNode* node, XmlNode* parent_driver, XmlNode* root);
