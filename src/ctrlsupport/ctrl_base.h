#pragma once

#include <map>
#include <vector>

#include "platform/ui/wnd.h"
#include "tools/xml/xml_document.h"

// Dialogs that a document describes, in the words that src/xmlsupport writes. Each element becomes
// a window of its own, which holds the plain control that the user sees: so their ids meet neither
// each other nor those of the dialog around them. The document may come from anywhere.

class QDCtrlCheck;
class QDCtrlMultiCheck;

// What the controls of one dialog share. It outlives them.
class QDCtrlGenericSupport {
 public:
  // Of an element with "imageId" and "image64"; false unless it has both, and they are a picture.
  // Of two with one id the first counts.
  bool AddImage(const XmlNode& image);
  // The picture of an element "image": the one that its "imageId" names, or without that its own.
  // Empty when there is none, or the document has shown more than any sound one does.
  CBitmap GetImage(const XmlNode* image);

  // Ties check boxes and the buttons that name them, whichever comes first.
  void AddControl(QDCtrlCheck& check);
  void AddControl(QDCtrlMultiCheck& button);

  // Counts a control; false once there are more than any sound document has.
  bool HasRoom() { return ++controls_ <= kMostControls; }

 private:
  // A small document could ask for any amount of memory: each button may name each box, and each
  // tab gets a copy of its picture.
  static constexpr int kMostControls = 50000;
  static constexpr int kMostTies = 500000;
  static constexpr int kMostPictures = 2000;

  std::map<QDWString, CBitmap> images_;
  std::multimap<QDWString, QDCtrlCheck*> checks_;        // by their ids
  std::multimap<QDWString, QDCtrlMultiCheck*> buttons_;  // by each id that they name
  int controls_ = 0, ties_ = 0, pictures_ = 0;
};

class QDCtrlBase : public CWnd {
 public:
  // The id of the plain control inside; further ones count up from it.
  static constexpr int kInner = 100;

  // Makes the window, once, and reads the control from its element. Controls that show or take a
  // value become children of the owner, if there is one.
  void Create(CWnd& parent, QDCtrlGenericSupport& support, const XmlNode& element,
              QDCtrlBase* owner);

  // Its size code in the layout around it (toolsmfc/layout.h); 0 gives it no place.
  int Size() const { return size_; }
  const QDWString& Id() const { return id_; }

  // The pixels in which all that it holds is whole. By default those of the plain control's text.
  virtual SIZE NeededSize() const;

  virtual void Enable(bool enable) { EnableWindow(enable); }
  // False after it has told the user what is wrong.
  virtual bool IsValid() { return true; }
  // Adds what the user has chosen or changed.
  virtual void CreateXml(XmlNode&) {}
  // Whether it holds something else than the document has said.
  virtual bool IsChanged() const { return false; }
  // Of a control that holds a number.
  virtual double NumericValue() const { return 0; }

  // Called after the user has clicked or chosen in it.
  std::function<void()> on_choice;

 protected:
  // "size", "id" and "enabled" have been read.
  virtual void ParseXml(const XmlNode& element, QDCtrlBase* owner) = 0;
  // By default the plain control fills the window.
  virtual void Layout(const RECT& client);

  // Makes the plain control, with the element's font and, if wanted, its text.
  void CreateInner(CWnd& inner, const ui::Kind& kind, const XmlNode& element, bool with_text,
                   const ui::Traits& traits = {}, int id = kInner);
  QDCtrlGenericSupport& Support() const { return *support_; }
  void Join(QDCtrlBase* owner);
  // Those that have joined it, in the document's order.
  const std::vector<QDCtrlBase*>& Childs() const { return children_; }
  void TellChoice() const;

 private:
  QDCtrlGenericSupport* support_ = nullptr;
  int size_ = 0;
  QDWString id_;
  std::vector<QDCtrlBase*> children_;
};

// What the element's first child "text" says; empty without one.
QDWString XmlText(const XmlNode* element);
// Of an element "font".
CFont CreateXmlFont(const XmlNode& font);
// Empty when the text is no picture in Base64, or one too large for a button or a tab.
CBitmap DecodeImage64(const QDWString& text);
// The last child "horizontal" or "vertical", or null.
const XmlNode* LayoutElement(const XmlNode& element);
// Appends <tag><id>...</id><value>...</value></tag>, and returns it.
XmlNode& AppendValue(XmlNode& result, const wchar_t* tag, const wchar_t* id, const wchar_t* value);
// A number as results have it: "12.500".
QDWString ResultNumber(double number);
