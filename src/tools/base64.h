#pragma once

#include "tools/string.h"

// Base64 of RFC 4648 with '=' at the end and no line breaks. Reading stops at the first '='; what
// follows it is ignored.

// `out` becomes the text of the n bytes.
void EncodeBase64(QDString& out, const void* data, int n);
void EncodeBase64(QDWString& out, const void* data, int n);

// How many bytes DecodeBase64 writes at most. A length of -1 is the whole text's.
int DecodedBase64Size(const char* text, int length = -1);
int DecodedBase64Size(const wchar_t* text, int length = -1);

// Decodes into room for DecodedBase64Size bytes. False at a character outside the alphabet: the
// bytes before it are in `out`.
bool DecodeBase64(void* out, const char* text);
bool DecodeBase64(void* out, const wchar_t* text);

// Decodes into a text of at most `room` bytes, its terminating zero among them. False when the room
// ran out or a character was outside the alphabet; the text then ends before that place.
bool DecodeBase64String(char* out, const char* text, int room);
bool DecodeBase64String(char* out, const wchar_t* text, int room);
