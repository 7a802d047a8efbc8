#pragma once

#include "imagesupport/image.h"

// Pictures as Base64 text, the form in which documents and the images folder hold them.

// The program's icon of that number.
CBitmap Icon2Bitmap(unsigned icon);

// False for an empty text, with the bitmap as it was, and for one that holds no picture, with the
// bitmap emptied. The corner colour is that of the first pixel: the transparent one of pictures
// without transparency.
bool DecodeBase64Image(const QDWString& text, CBitmap& bitmap);
bool DecodeBase64Image(const QDWString& text, CBitmap& bitmap, COLORREF& corner_colour);

// False, and the text as it was, when the picture cannot be encoded.
bool EncodedImage(QDString& text, CxImage& image, COLORREF transparent_colour);
bool EncodedImage(QDWString& text, CxImage& image, COLORREF transparent_colour);

// Stores the picture in the images folder, then its reduced copy. True once both are on the disk.
// False when the name is none for a file, the picture cannot be encoded, or the disk is full.
bool Image2XMLFile(const wchar_t* name, CxImage* image);
// The reduced copy alone: its shorter side has 64 pixels.
bool StoreReducedImage(const wchar_t* name, CxImage& image);
