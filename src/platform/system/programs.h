#pragma once

#include <string>
#include <string_view>
#include <vector>

// Other programs, started and left alone: nobody waits for them, and they outlive this one. No
// shell reads what is handed to them.

// A program and its parameters in one line, as users write it: blanks separate, double quotes hold
// together. The program is a stored path, with blanks or without, or a name for which the system
// looks. 0 once it runs, else the error number.
int StartProgram(const wchar_t* command_line);

// The parameters of such a line, and the way back: a text as it must be written to arrive as one.
std::vector<std::wstring> SplitParameters(std::wstring_view line);
std::wstring QuoteParameter(std::wstring_view parameter);

// Shows a document or an address (http://...) with the desktop's program for it. False when there
// is no such document, or no desktop.
bool OpenDocument(const wchar_t* document);
