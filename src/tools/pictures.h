#pragma once

#include "tools/string.h"

// The program's pictures: files beside its libraries, found by number.

// UTF-8, as the system writes paths; empty when there is no picture of that number. Scale 2 is for
// screens with twice the dots.
QDString PicturePath(int number, int scale = 1);

// In pixels; 0 when there is no picture of that number.
int PictureHeight(int number);

// The Base64 text of a picture, as documents carry it; transparent around its shape. False when
// there is none of that number. Any thread; each picture is read and encoded once.
bool EncodedBmpImage(QDString& text, int number);
bool EncodedBmpImage(QDWString& text, int number);
