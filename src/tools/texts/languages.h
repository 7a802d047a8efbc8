#pragma once

// Languages by their Windows number, of which only the low 10 bits (the primary language) count,
// and by their two-letter code.

// "es" and "Español" (UTF-8) of 0x0C0A; "??" for a language that the program does not know.
const char* Win32LanguageIdToLanguageCode(int id);
const char* Win32LanguageIdToLanguageName(int id);
// The number of the language whose code begins the text, in either case; -1 when there is none.
int Win32LanguageCodeToLanguageId(const char* code);
