#pragma once

#include "xmlsupport/creator_view.h"

// The frame of a device's screen: its root, the choice between the two forms, and the lone status
// while the device starts. A model says what the forms hold.
class QDDeviceScreen : public QDXmlCreatorView {
 public:
  // What the document's "type" says.
  enum Forms { kTextOrAnalog, kAlwaysText, kNoType };

  QDDeviceScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics,
                 Forms forms = kTextOrAnalog)
      : QDXmlCreatorView(driver, metrics), forms_(forms) {}
  bool CreateXmlCode(QDString& xml, const QDWString& type) override;

 protected:
  // Each gives the outermost layout.
  virtual Piece CreateTextView() = 0;
  virtual Piece CreateAnalogView() { return CreateTextView(); }
  Piece CreateStartingView();

  // For a line of kLabelLine.
  static Piece StatusRow();
  // The button that resets the extremes, and a line of kEditLine with it in its left half.
  Piece ResetButton() const;
  Piece ResetButton(int text) const;
  Piece ResetRow() const;
  // One number in the middle of a box.
  Piece BigValueBox(QDText title, const FoundVariable& variable) const;
  // Puts a picture into the document once, for controls that show it many times; gives its id.
  QDWString EmbedPicture(int number);

 private:
  bool IsAnalog(const QDWString& type) const;

  const Forms forms_;
  std::vector<std::pair<QDWString, QDString>> pictures_;  // ids and Base64
};
