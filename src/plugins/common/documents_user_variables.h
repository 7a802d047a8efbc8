#pragma once

#include <span>

#include "usrsupport/documents/plugin_documents.h"
#include "xmlsupport/creator_view.h"

// Screens and selections of devices whose variables their user defines. They list what the running
// driver has, by title: numbers on one tab, the others on a second.

// What such models differ in. The driver is a QDUserVariablesDevice.
struct UserVariablesModel {
  struct Tab {
    int text = 0, picture = 0;
    int dialog_text = text;  // in the selection dialog
  };
  using Filter = bool (*)(const QDDriver& driver, unsigned index);

  Tab numeric, binary = {};
  Filter is_numeric = nullptr;    // null: all are
  Filter is_on_screen = nullptr;  // of those that are read; null: all are
  int empty_text = 0;             // on a screen without variables; 0: it stays blank
};

struct ListedVariable : FoundVariable {
  QDWString title;  // in the program's language
};
using VariableList = std::vector<ListedVariable>;
struct VariableLists {
  VariableList numeric, binary;
};

// Does nothing when the driver has no variable of that code.
void AppendListed(VariableList& list, QDDriver& driver, const wchar_t* code);
void SortByTitle(VariableList& list);
// The user's variables that pass, each list by title.
VariableLists ListVariables(
    QDDriver& driver, const UserVariablesModel& model,
    const std::function<bool(unsigned index, const tagSVariableInfo& info)>& passes);
bool IsReadVariable(const QDDriver& driver, unsigned index);

// The rows a page for lists of these lengths: 15 at most, and about even for the longer list.
size_t RowsPerPage(size_t rows, size_t other_rows = 0);
// The rows of that page.
std::span<const ListedVariable> PageOf(std::span<const ListedVariable> list, size_t page,
                                       size_t rows_per_page);
// "First title - last title"
QDWString PageCaption(std::span<const ListedVariable> page);

// Lines of one height, in the middle of their room.
screen::Piece CentredLines(std::span<const screen::Piece> lines, int height);
// What stands in place of variables when there are none.
constexpr STagFont kNoticeFont{.size = 150, .style = screen::kBold, .colour = 200};
screen::Piece BlinkingNotice(const QDText& text);

bool WriteUserScreen(const UserVariablesModel& model, QDDriver& driver,
                     const QDDriverLayoutMetrics& metrics, QDString& xml, const QDWString& type);
bool WriteUserSelection(const UserVariablesModel& model, const SelectionRequest& request,
                        QDString& xml);

// For the model's PluginDocuments.
template <const UserVariablesModel& kModel>
constexpr Documents kUserDocuments{
    .screen =
        [](QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
           const QDWString& type) { return WriteUserScreen(kModel, driver, metrics, xml, type); },
    .selection = [](const SelectionRequest& request,
                    QDString& xml) { return WriteUserSelection(kModel, request, xml); },
};
