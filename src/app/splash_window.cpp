#include "app/splash_window.h"

#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "tools/paths.h"

namespace {

constexpr ui::Template kSplash{{187, 94}, ui::kNoCaption};
constexpr SIZE kSize{420, 385};
constexpr int kEndTimer = 1;

CBitmap ReadPicture(const QDWString& name) {
  QDWString path;
  GetAppPath(path) += name;
  return CBitmap::Read(NativePath(path).c_str());
}

}  // namespace

CSplashDlg::CSplashDlg(const CBitmap& picture, const Texts& texts, COLORREF title_colour,
                       int milliseconds)
    : CDialog(kSplash),
      picture_(picture),
      texts_(texts),
      title_colour_(title_colour),
      milliseconds_(milliseconds) {}

bool CSplashDlg::OnInitDialog() {
  SetClientSize(kSize);
  if (milliseconds_ > 0) SetTimer(kEndTimer, milliseconds_);
  return true;
}

void CSplashDlg::OnPaint(CDC& dc) {
  dc.DrawBitmap(0, 0, picture_);
  DrawTexts(dc);
}

void CSplashDlg::DrawTexts(CDC& dc) const {
  dc.SetFont(CFont(L"Arial", 14, CFont::kBold));
  dc.TextOut(79, 343, texts_.first_line);
  dc.TextOut(73, 359, texts_.second_line);
  dc.SetFont(CFont(L"Arial", 16, CFont::kBold));
  dc.SetTextColor(title_colour_);
  QDWString title = texts_.program;
  title += L" ";
  title += texts_.version;
  dc.TextOut(24, 105, title);
}

bool CSplashDlg::OnLButtonDown(POINT, int) {
  EndDialog(IDOK);
  return true;
}

void CSplashDlg::OnTimer(int) { EndDialog(IDOK); }

std::unique_ptr<CSplashDlg> CreateSplashWindow(int milliseconds) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  CSplashDlg::Texts texts{setup.ProgramName(), kProgramVersion, {}, {}};
  if (texts.version.Find(L"BETA") > 0) {
    texts.first_line = L"BETA";
    texts.second_line.AssignWidened(__DATE__);
  }
  return std::make_unique<CSplashDlg>(ReadPicture(setup.SplashBmpName()), texts,
                                      RGB(0xF3, 0xFA, 0x2D), milliseconds);
}
