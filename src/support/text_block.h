#pragma once

#include "tools/string.h"
#include "tools/xml/xml_document.h"

// A text block describes a text for the user in XML: ids of the language tables, literals, numbers,
// dates and templates with parameters. It is rendered only where it is shown, in the language and
// the regional settings of the viewer.

// `out` becomes the block of a UTF-8 text, which may be an id ("IDS_00436"), a literal or already
// a block. `envelope` puts the whole into a <text> element.
QDString& JoinXMLText(QDString& out, const QDString& text, bool envelope);

// Writes the same into the body of a response. Always true; the response keeps its own failures.
template <typename Response>
bool SendXMLText(Response& response, const QDString& text, bool envelope) {
  QDString block;
  response.Send(JoinXMLText(block, text, envelope));
  return true;
}

// `out` becomes the text to show. Never fails: a missing part is empty, a bad date shows as it is
// written, and so does a specifier of a template that has no parameter of its kind.
// A node that is no <text> gives an empty text.
QDWString& ParseXMLText(const XmlNode& node, QDWString& out);
// The text of UTF-8 XML, with or without its <text> element. What is no XML is shown as it stands.
QDWString& ParseXMLText(const QDString& xml, QDWString& out);
