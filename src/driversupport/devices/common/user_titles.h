#pragma once

#include <functional>

#include "tools/string.h"
#include "tools/xml/xml_document.h"

// The title of a channel that users may describe: their description, and without one the text of
// that id, with the channel's number unless that is 0.
QDString ChannelTitle(const QDWString& description, int text_id, int number);

// Calls `use` for each child of the element whose "Num" is from 1 to `count`, with its
// "Description". Null has no children.
void ForEachDescription(const XmlNode* channels, int count,
                        const std::function<void(int number, const QDWString& text)>& use);
