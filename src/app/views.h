#pragma once

#include <memory>
#include <vector>

#include "core/ui/hosted_view.h"
#include "tools/string.h"

// The views that the main window shows between its bars, one at a time. A new kind of view is a
// ViewKind, a row of HostedViews, and in kCommands (main_frame_commands.cpp) the row that leads to
// it: a command, or the menu of its documents.

enum ViewKind { kScreenView = 0, kReportView = 1, kStatusView = 2 };

class XmlDocument;

// The menu of a kind of documents, from which they are opened, made, renamed and deleted.
struct DocumentCommands {
  int caption;             // a text
  ui::Ids items;           // the commands that open one
  int create;              // the command for a new one; the next two rename and delete
  int drop_down, picture;  // the tool bar's button
  struct {
    int new_item, new_title, rename_title, rename_failed, delete_item, delete_question;
  } texts;
  int created_event, deleted_event, renamed_event;  // of the diary
  UINT modified_message;  // tells the view that one has another name, or is gone
  // Where the user's settings keep the one that was chosen last, which the menu lists first; null
  // for none.
  const wchar_t* active_setting;
  bool reopens;  // choosing the one that is shown opens it anew
  // Fills the file of a new one, and gives it its path. `view` is the room that a view has.
  void (*write_new)(const QDWString& name, const RECT& view, XmlDocument& file);
  // Keeps what names one in step; the new name is empty when it is deleted.
  void (*follow)(const QDWString& old_name, const QDWString& name) = nullptr;
};

// What kinds of views that edit documents differ in.
struct ViewDocuments {
  const wchar_t* extension;  // of their files, "<id>.<name><extension>" in the configuration folder
  int right;                 // of QDSecurityManager, asked for in run mode
  int warnings;              // of QDDebugInfo: whose source they show
  int save_as_title;         // texts: of the question for a new name,
  int name_taken;            // and the refusal of one
  void (*changed)();         // tells readers elsewhere that there is another document
  const DocumentCommands* commands = nullptr;
};

struct HostedView {
  const DocumentCommands* Commands() const { return documents ? documents->commands : nullptr; }

  ViewKind kind;
  // Makes the view with its window, a page of the frame, hidden; null when it cannot be had. The
  // name is that of its document.
  std::unique_ptr<CWnd> (*open)(CWnd& frame, const QDWString& name);
  const ViewDocuments* documents = nullptr;  // null: it edits none
};

const std::vector<HostedView>& HostedViews();
