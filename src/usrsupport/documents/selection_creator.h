#pragma once

#include <span>

#include "usrsupport/documents/plugin_documents.h"
#include "xmlsupport/creator_view.h"
#include "xmlsupport/input_controls.h"

// The frame of a selection document: its root, which variables are offered, and their variants by
// tariff. The selection of extremes offers whatever exists, and is empty while the device starts.
class QDSelectionCreator : public QDXmlCreator {
 public:
  // `line` is the height of a grid's lines.
  explicit QDSelectionCreator(const SelectionRequest& request, int line = screen::kEditLine);
  bool CreateXmlCode(QDString& xml);

 protected:
  using Piece = screen::Piece;
  using Pieces = screen::Pieces;
  using Names = std::vector<QDWString>;

  struct Offered {
    QDWString name;
    QDDriverControlCheck check;  // for the name, and its variants
    bool HasVariants() const { return check.variables.size() > 1; }
  };

  // A line of a grid: a label that ticks the line, and for each column a variable's code or "".
  struct GridLine {
    QDText label;
    std::vector<QDWString> codes;
  };

  // Gives the outermost layout.
  virtual Piece CreateSelection() = 0;

  bool Asks(uint32_t kinds) const { return (mask_ & kinds) != 0; }
  // Nothing unless the driver has the variable, and its flags meet the mask.
  std::optional<Offered> Offer(const wchar_t* code, bool with_tariffs = true) const;
  // Ticks the boxes of all these names.
  static QDDriverControlCheck MultiCheck(QDText text, Names names, const STagFont& font = {});
  static QDDriverControlCheck AllCheck(Names names);
  // Puts the two pictures of RowCheck into the document.
  void EmbedCheckPictures();
  QDDriverControlCheck RowCheck(Names names) const;

  // The content with its margins; above the note on tariffs, when there are any.
  Piece WithTariffNote(Piece content) const;
  // A column in its frame; the labels' frame is hidden, and keeps them level with the others.
  static Piece Framed(int title, Piece column);
  static Piece Unframed(Piece column);
  // Below the heads, a line for each piece; a missing one stays empty.
  screen::Vertical GridColumn(const Pieces& heads, const Pieces& lines) const;

  // A grid with one box a cell: the column of labels, then one for each title.
  Pieces CreateColumns(const std::vector<int>& titles, const std::vector<GridLine>& lines) const;

  const bool max_min_;
  const int row_height_;  // of a grid's lines

 private:
  struct CheckPicture {
    QDWString id;
    QDString encoded;
  };

  Piece MaxMinColumn(Piece head, const Pieces& lines) const;

  const Names tariffs_;
  const uint32_t mask_;
  CheckPicture checked_, unchecked_;
};
