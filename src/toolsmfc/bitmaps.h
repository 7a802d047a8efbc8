#pragma once

#include "platform/ui/drawing.h"
#include "tools/string.h"

// Changes to whole pictures, in place. A transparent pixel counts as one of the key colour.

void MaskBitmapColor(CBitmap& bitmap, COLORREF key, COLORREF key_colour, COLORREF other_colour);
void ReplaceBitmapColor(CBitmap& bitmap, COLORREF key, COLORREF colour);
// Greys every pixel that is not of the key colour.
void DisableBitmap(CBitmap& bitmap, COLORREF key);
// Makes them darker by so many percent.
void ShadeBitmap(CBitmap& bitmap, int percent, COLORREF key);
// A new picture of one colour.
bool PaintBox(CBitmap* bitmap, COLORREF colour, int width, int height);

// The way from one file to another, relative to the folder of the first; the second as it stands
// when they have no drive in common.
QDWString& PathRelative2PathTo(const QDWString& from, const QDWString& to, QDWString& out);
