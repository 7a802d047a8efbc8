#include "imagelibrary/image_preview.h"

#include <algorithm>

#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"

namespace {

constexpr ui::Template kPreviewDialog{{287, 206}, ui::kMaximiseFrame, ui::Text(33813)};

}  // namespace

CDlgManagerImageVisualize::CDlgManagerImageVisualize(CWnd* parent, const QDWString& name,
                                                     const CxImage* picture)
    : CDialog(kPreviewDialog, parent), name_(name), picture_(*picture) {}

void CDlgManagerImageVisualize::OnSize(int width, int height) {
  const double zoom =
      std::min({100.0, 100.0 * width / picture_.GetWidth(), 100.0 * height / picture_.GetHeight()});
  if (zoom == std::exchange(zoom_, zoom)) return;
  picture_.Resample(roundi(picture_.GetWidth() * zoom / 100),
                    roundi(picture_.GetHeight() * zoom / 100), CxImage::kNearest, &shown_);
  SetWindowText(QDFormat(L"%s: %s (%s %%)", QDLoadString(33813), name_, NumberText(zoom, 2)));
  Invalidate();
}

void CDlgManagerImageVisualize::OnPaint(CDC& dc) {
  const RECT client = GetClientRect();
  dc.DrawBitmap((client.right - shown_.GetWidth()) / 2, (client.bottom - shown_.GetHeight()) / 2,
                shown_.MakeBitmap());
}
