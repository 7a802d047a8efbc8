#pragma once

#include <cstddef>

#include "platform/system/types.h"

// Numbers and shapes of the window layer. Coordinates are pixels from the top left; a rectangle's
// right and bottom edges lie outside it.

using COLORREF = uint32_t;  // 0x00BBGGRR
constexpr COLORREF RGB(int red, int green, int blue) {
  return static_cast<COLORREF>(red | green << 8 | blue << 16);
}
constexpr int GetRValue(COLORREF colour) { return colour & 0xFF; }
constexpr int GetGValue(COLORREF colour) { return colour >> 8 & 0xFF; }
constexpr int GetBValue(COLORREF colour) { return colour >> 16 & 0xFF; }

// The transparent colour of every picture that knows no other transparency.
constexpr COLORREF kMagenta = RGB(255, 0, 255);

struct POINT {
  int x = 0;
  int y = 0;
  bool operator==(const POINT&) const = default;
};

struct SIZE {
  int cx = 0;
  int cy = 0;
  bool operator==(const SIZE&) const = default;
};

struct RECT {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;

  constexpr int Width() const { return right - left; }
  constexpr int Height() const { return bottom - top; }
  constexpr bool IsEmpty() const { return right <= left || bottom <= top; }
  constexpr bool Contains(POINT p) const {
    return p.x >= left && p.x < right && p.y >= top && p.y < bottom;
  }
  constexpr void Inflate(int dx, int dy) {
    left -= dx;
    top -= dy;
    right += dx;
    bottom += dy;
  }
  constexpr void Offset(int dx, int dy) {
    left += dx;
    top += dy;
    right += dx;
    bottom += dy;
  }
  bool operator==(const RECT&) const = default;
};

// Both parameters of a message are as wide as a pointer: many carry addresses.
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

// The number of a window. None is given twice, so a handle may be kept, compared and used late:
// once its window is gone every call answers 0.
struct HWND {
  uintptr_t number = 0;

  constexpr HWND() = default;
  constexpr HWND(std::nullptr_t) {}
  constexpr explicit HWND(uintptr_t n) : number(n) {}
  constexpr explicit operator bool() const { return number != 0; }
  bool operator==(const HWND&) const = default;
};
