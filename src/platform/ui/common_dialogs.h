#pragma once

#include <vector>

#include "platform/ui/wnd.h"

// The dialogs that every program has. Paths go in and out as the engine writes them. Each returns
// false when the user cancels, and leaves the output as it was.
namespace ui {

struct FileKind {
  const wchar_t* name;      // "Pictures"
  const wchar_t* patterns;  // "*.png;*.jpg"
  bool chosen = false;      // when the dialog opens; else the first is
};

bool AskColour(CWnd* parent, COLORREF& colour);
bool AskOpenFile(CWnd* parent, const wchar_t* title, const std::vector<FileKind>& kinds,
                 QDWString& path);
bool AskSaveFile(CWnd* parent, const wchar_t* title, const std::vector<FileKind>& kinds,
                 QDWString& path);
bool AskFolder(CWnd* parent, const wchar_t* title, QDWString& folder);

}  // namespace ui
