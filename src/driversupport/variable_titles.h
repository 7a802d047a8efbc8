#pragma once

#include <concepts>
#include <span>

#include "tools/string.h"

// Titles of variables: pieces of a text block, each a language id ("IDS_00436"), a UTF-8 literal or
// a ready piece ("<text...").

// `out` becomes the pieces one behind the other; a null ends them.
void JoinVarTitle(QDString& out, std::span<const char* const> texts);
// JoinVarTitle(out, "IDS_00436", " 1")
template <std::convertible_to<const char*>... Texts>
void JoinVarTitle(QDString& out, const Texts&... texts) {
  const char* const list[] = {texts..., nullptr};
  JoinVarTitle(out, std::span(list));
}
// `out` becomes a text whose template takes a number: "Input %d".
void JoinVarParamTitle(QDString& out, const char* text, int parameter);
// A piece that shows what a user has written, whatever it looks like.
QDString LiteralTitle(const wchar_t* text);

// Each byte becomes a unit by its sign, without a code page: 0xE9 becomes 0xFFE9.
void WidenText(QDWString& out, const char* text);
