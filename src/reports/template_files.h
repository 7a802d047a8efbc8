#pragma once

#include <vector>

#include "tools/string.h"

// Reports, screens and text styles are files of the configuration folder, "<id>.<name><extension>".
// Names count without regard to case.

constexpr wchar_t kDocumentVersion[] = L"2.7.2a";

QDWString DocumentPath(const QDWString& id, const QDWString& name, const wchar_t* extension);
// The path of the file of exactly that name; empty when there is none. Any text may be asked for.
QDWString FindDocumentFile(const QDWString& name, const wchar_t* extension);
// "<id>.<name>" of every file, as the folder lists them.
std::vector<QDWString> DocumentTitles(const wchar_t* extension);
// Their names, sorted.
std::vector<QDWString> DocumentNames(const wchar_t* extension);
