#include "toolsmfc/bitmaps.h"

#include <vector>

#include "platform/system/text/text.h"

namespace {

struct Colours {
  COLORREF key, for_key, for_others;
};

}  // namespace

void MaskBitmapColor(CBitmap& bitmap, COLORREF key, COLORREF key_colour, COLORREF other_colour) {
  const Colours colours{key, key_colour, other_colour};
  bitmap.MapPixels(
      [](COLORREF pixel, const void* context) {
        const auto& wanted = *static_cast<const Colours*>(context);
        return pixel == wanted.key ? wanted.for_key : wanted.for_others;
      },
      &colours, key);
}

void ReplaceBitmapColor(CBitmap& bitmap, COLORREF key, COLORREF colour) {
  const Colours colours{key, colour, 0};
  bitmap.MapPixels(
      [](COLORREF pixel, const void* context) {
        const auto& wanted = *static_cast<const Colours*>(context);
        return pixel == wanted.key ? wanted.for_key : pixel;
      },
      &colours, colour);
}

void DisableBitmap(CBitmap& bitmap, COLORREF key) { bitmap = bitmap.Greyed(key); }

void ShadeBitmap(CBitmap& bitmap, int percent, COLORREF key) {
  bitmap = bitmap.Darker(percent, key);
}

bool PaintBox(CBitmap* bitmap, COLORREF colour, int width, int height) {
  *bitmap = CBitmap(width, height, colour);
  return true;
}

namespace {

std::vector<std::wstring_view> Folders(const QDWString& path) {
  std::vector<std::wstring_view> parts;
  std::wstring_view rest = path.View();
  for (size_t at; (at = rest.find_first_of(L"\\/")) != std::wstring_view::npos;) {
    parts.push_back(rest.substr(0, at));
    rest.remove_prefix(at + 1);
  }
  parts.push_back(rest);
  return parts;
}

bool SameName(std::wstring_view a, std::wstring_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](wchar_t x, wchar_t y) { return ToUpperUnit(x) == ToUpperUnit(y); });
}

}  // namespace

QDWString& PathRelative2PathTo(const QDWString& from, const QDWString& to, QDWString& out) {
  const auto source = Folders(from);
  const auto target = Folders(to);
  size_t common = 0;
  while (common + 1 < source.size() && common + 1 < target.size() &&
         SameName(source[common], target[common])) {
    ++common;
  }
  if (common == 0) {
    out = to;
    return out;
  }
  QDWString way;
  for (size_t i = common + 1; i < source.size(); ++i) way += L"..\\";
  if (way.IsEmpty()) way = L".\\";
  for (size_t i = common; i < target.size(); ++i) {
    if (i > common) way += L"\\";
    way.Append(target[i].data(), static_cast<int>(target[i].size()));
  }
  out = way;
  return out;
}
