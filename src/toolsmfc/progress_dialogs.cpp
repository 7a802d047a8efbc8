#include "toolsmfc/progress_dialogs.h"

#include <cmath>
#include <numbers>

#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "tools/format.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/layout.h"

using namespace ui;

QDProgressCtrl::QDProgressCtrl()
    : background_(SystemColour(Colour::kWindow)),
      bar_(SystemColour(Colour::kSelection)),
      outside_(SystemColour(Colour::kText)),
      over_(SystemColour(Colour::kSelectedText)) {}

void QDProgressCtrl::SetBackgroundColor(COLORREF colour) {
  background_ = colour;
  Invalidate();
}

void QDProgressCtrl::SetProgressColor(COLORREF colour) {
  bar_ = colour;
  Invalidate();
}

void QDProgressCtrl::SetTextColor(COLORREF outside, COLORREF over) {
  outside_ = outside;
  over_ = over;
  Invalidate();
}

void QDProgressCtrl::SetShade(double percent) {
  shade_ = percent;
  Invalidate();
}

void QDProgressCtrl::DisableText() {
  show_text_ = false;
  Invalidate();
}

void QDProgressCtrl::OnPaint(CDC& dc) {
  const RECT room = GetClientRect();
  const int percent =
      upper_ > lower_ ? static_cast<int>((position_ - lower_) * 100.0 / (int64_t{upper_} - lower_))
                      : 0;
  const int filled = room.Width() * percent / 100;
  dc.FillRect(room, background_);
  const int solid = std::max(filled - static_cast<int>(room.Width() * shade_ / 100), 0);
  dc.FillRect({0, 0, solid, room.bottom}, bar_);
  if (solid < filled) {
    dc.GradientFill({solid, 0, filled, room.bottom}, bar_, background_, false);
  }
  if (show_text_) {
    // The figures change colour where the bar ends.
    const QDWString text = QDFormat(L"%d %%", percent);
    const std::vector<POINT> bar{{0, 0}, {filled, 0}, {filled, room.bottom}, {0, room.bottom}};
    for (const bool over : {true, false}) {
      if (over && filled == 0) continue;
      filled ? dc.Clip(bar, over) : dc.Clip({});
      dc.SetTextColor(over ? over_ : outside_);
      RECT place = room;
      dc.DrawText(text, place, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    dc.Clip({});
  }
  dc.FrameRect(room, SystemColour(Colour::kShadow));
}

namespace {

constexpr int kStepTimer = 6487;
constexpr int kStepMilliseconds = 50;
constexpr int kStepDegrees = 10;

// A sector from twelve o'clock that reaches every corner.
std::vector<POINT> Sector(SIZE size, int degrees) {
  const POINT centre{size.cx / 2, size.cy / 2};
  const int radius = size.cx + size.cy;
  std::vector<POINT> points{centre};
  for (int j = 0; j <= degrees; ++j) {
    const double angle = (90 - j) * std::numbers::pi / 180;
    points.push_back({centre.x + static_cast<int>(radius * std::cos(angle)),
                      centre.y - static_cast<int>(radius * std::sin(angle))});
  }
  return points;
}

}  // namespace

void QDWaitImage::SetImage(UINT bitmap, COLORREF key) {
  SetImage(CBitmap::Load(static_cast<int>(bitmap)), key);
}

void QDWaitImage::SetImage(const CBitmap& bitmap, COLORREF key) {
  image_ = bitmap.WithKey(key);
  Invalidate();
}

SIZE QDWaitImage::ImageSize() const {
  return image_.IsEmpty() ? SIZE{24, 24} : SIZE{image_.Width(), image_.Height()};
}

void QDWaitImage::OnCreate() { SetTimer(kStepTimer, kStepMilliseconds); }

void QDWaitImage::OnTimer(int) {
  angle_ = (angle_ + kStepDegrees) % 720;
  Invalidate();
}

void QDWaitImage::OnPaint(CDC& dc) {
  const RECT room = GetClientRect();
  // The first turn reveals the picture, the second hides it.
  dc.Clip(Sector({room.Width(), room.Height()}, angle_ % 360), angle_ < 360);
  dc.DrawBitmap((room.Width() - image_.Width()) / 2, (room.Height() - image_.Height()) / 2, image_);
}

namespace {

constexpr int kShowTimer = 1600;
constexpr int kBar = 5001;
std::atomic<int> show_delay{500};

}  // namespace

QDJobDialog::QDJobDialog(const Template& table, CWnd* parent, int text_id, const wchar_t* text)
    : CDialog(table, parent), text_id_(text_id), text_(text) {
  Bind(kBar, bar_);
}

void QDJobDialog::SetShowDelay(int milliseconds) { show_delay = milliseconds; }
int QDJobDialog::ShowDelay() { return show_delay; }

void QDJobDialog::SetText(const wchar_t* text) {
  {
    const std::lock_guard guard(text_lock_);
    text_ = text;
  }
  if (!ready_) return;
  Call([&] {
    SetDlgItemText(text_id_, text);
    if (HasWindow()) Fit();
  });
}

int QDJobDialog::TextHeight(int width, int least) {
  text_height_ = std::max({text_height_, least, CFont().TextSize(CurrentText(), width).cy});
  return text_height_;
}

QDWString QDJobDialog::CurrentText() const {
  const std::lock_guard guard(text_lock_);
  return text_;
}

void QDJobDialog::SetRange(int lower, int upper) {
  width_ = upper - lower;
  Post(Handle(), [this, lower, upper] { bar_.SetRange32(lower, upper); });
}

void QDJobDialog::SetPos(int position) {
  if (const int width = width_; width != 0) {
    const double pixels = static_cast<double>(pixels_) / width;
    if (static_cast<int>(pixels * position) == static_cast<int>(pixels * position_)) return;
  }
  position_ = position;
  if (shown_) Post(Handle(), [this, position] { bar_.SetPos(position); });
}

void QDJobDialog::StepIt() {
  Post(Handle(), [this] { bar_.StepIt(); });
}

bool QDJobDialog::WaitUntilReady() {
  std::unique_lock guard(text_lock_);
  state_changed_.wait(guard, [this] { return ready_ || over_; });
  return ready_ && !over_;
}

int QDJobDialog::DoModal() {
  // However it ends: a worker may wait for a window that never comes.
  const struct AtTheEnd {
    QDJobDialog& dialog;
    ~AtTheEnd() {
      {
        const std::lock_guard guard(dialog.text_lock_);
        dialog.over_ = true;
      }
      dialog.state_changed_.notify_all();
    }
  } at_the_end{*this};
  return CDialog::DoModal();
}

void QDJobDialog::Ready(int delay) {
  bar_.SetRange32(0, 1);
  bar_.SetPos(0);
  bar_.SetStep(1);
  position_ = 0;
  pixels_ = bar_.GetClientRect().Width();
  SetDlgItemText(text_id_, CurrentText());
  if (delay > 0) SetTimer(kShowTimer, delay);
  {
    const std::lock_guard guard(text_lock_);
    ready_ = true;
  }
  state_changed_.notify_all();
}

void QDJobDialog::OnTimer(int id) {
  if (id != kShowTimer) return;
  KillTimer(id);
  shown_ = true;
  bar_.SetPos(std::max<int>(position_, bar_.GetPos()));  // steps have reached the bar already
  CenterWindow();
  ShowWindow();
  UpdateWindow();
}

void QDJobDialog::EndWith(int command) {
  ended_ = true;
  PostMessage(WM_COMMAND, command);
}

void QDJobDialog::HoldMouse() { busy_ = std::make_unique<CWaitCursor>(); }
void QDJobDialog::OnDestroy() {
  busy_.reset();
  ready_ = false;
}

namespace {

constexpr int kProgressText = 5000;
constexpr Control kProgressControls[] = {
    {IDCANCEL, kImageButton, {}, {.image = 363}},
    {kProgressText, kParagraph},
    {kBar, kProgress},
};
constexpr Template kProgressDialog{{267, 62}, kFixedFrame, kProgressControls};

}  // namespace

CDlgProgress::CDlgProgress(CWnd* parent)
    : QDJobDialog(kProgressDialog, parent, kProgressText, L"Wait please...") {}

void CDlgProgress::Setup(const wchar_t* caption, const wchar_t* text, const wchar_t* cancel_text,
                         bool with_cancel) {
  caption_ = caption;
  SetText(text);
  SetCancelText(cancel_text ? cancel_text : text);
  with_cancel_ = with_cancel;
}

void CDlgProgress::SetCancelText(const wchar_t* text) {
  const std::lock_guard guard(cancel_lock_);
  cancel_text_ = text;
}

void CDlgProgress::SetButtonText(const wchar_t* text) {
  button_text_ = text;
  if (IsOK()) Call([&] { SetDlgItemText(IDCANCEL, text); });
}

int CDlgProgress::DoModal() {
  if (!with_cancel_) SetFrame(kNoCaption);
  return QDJobDialog::DoModal();
}

bool CDlgProgress::OnInitDialog() {
  SetWindowText(caption_);
  SetDlgItemText(IDCANCEL, button_text_);
  if (!with_cancel_) {
    EnableDlgItem(IDCANCEL, false);
    ShowDlgItem(IDCANCEL, false);
    HoldMouse();
  }
  Fit();
  Ready(ShowDelay());
  return true;
}

void CDlgProgress::Fit() {
  QDVerticalLayout column(Handle());
  QDHoritzontalLayout row(Handle());
  column.SetBorders(kSmallGap, kSmallGap);
  column.AddGap(kSmallGap);
  // One line as a rule; whatever the text becomes, it is seen whole.
  const int width = GetClientRect().Width() - 2 * QDLayout::smallGap.cx;
  const int after_cancel = CFont().TextSize(CancelText(), width).cy;
  column.AddObject({QDLayout::CObject::kWindow,
                    TextHeight(width, std::max(QDLayout::charHeight, after_cancel)),
                    Id2HWND(kProgressText), nullptr});
  column.AddGap(kSmallGap);
  column.AddControl(kBar, kButtonHeight);
  column.AddGap(kSmallGap);
  if (with_cancel_) {
    row.AddGap(25);
    row.AddControl(IDCANCEL, 50);
    row.AddGap(25);
    column.AddLayout(&row, kButtonHeight);
    column.AddGap(kSmallGap);
  }
  FitHeight(*this, column);
}

void CDlgProgress::End(bool ok) {
  ended_well_ = ok;
  EndWith(ok ? IDOK : IDCANCEL);
}

QDWString CDlgProgress::CancelText() const {
  const std::lock_guard guard(cancel_lock_);
  return cancel_text_;
}

void CDlgProgress::OnCancel() {
  if (!with_cancel_ && !ended_) return;  // the user pressed a key
  cancelled_ = true;
  EnableDlgItem(IDCANCEL, false);
  SetDlgItemText(kProgressText, CancelText());
  if (ended_) EndDialog(IDCANCEL);
}

void CDlgProgress::OnOK() {
  if (ended_ && ended_well_) return EndDialog(IDOK);
  OnCancel();  // Enter does what the button does: only the worker ends it well
}

namespace {

constexpr int kWaitText = 5100;
constexpr int kWaitPicture = 5101;
constexpr Control kWaitControls[] = {
    {kWaitText, kParagraph, {}, {.centred = true}},
    {kWaitPicture, kPanel},
    {kBar, kProgress},
};
constexpr Template kWaitDialog{{300, 39}, kNoCaption, kWaitControls};

}  // namespace

QDWaitDlg::QDWaitDlg(CWnd* parent)
    : QDJobDialog(kWaitDialog, parent, kWaitText, L"Wait Please...") {
  Bind(kWaitPicture, image_);
}

void QDWaitDlg::SetWaitImage(UINT bitmap, COLORREF key) { image_.SetImage(bitmap, key); }
void QDWaitDlg::SetWaitImage(const CBitmap& image, COLORREF key) { image_.SetImage(image, key); }

bool QDWaitDlg::OnInitDialog() {
  if (visible_) HoldMouse();
  EnableDlgItem(kBar, show_bar_);
  ShowDlgItem(kBar, show_bar_);
  Fit();
  Ready(!visible_ ? 0 : delay_ < 0 ? ShowDelay() : delay_);
  return true;
}

void QDWaitDlg::Fit() {
  const SIZE picture = image_.ImageSize();
  QDVerticalLayout outer(Handle());
  QDVerticalLayout texts(Handle());
  QDHoritzontalLayout row(Handle());
  const int text_width = GetClientRect().Width() - picture.cx - 3 * QDLayout::smallGap.cx;
  texts.AddObject({QDLayout::CObject::kWindow,
                   TextHeight(text_width, show_bar_ ? QDLayout::charHeight : picture.cy),
                   Id2HWND(kWaitText), nullptr});
  if (show_bar_) {
    texts.AddGap(kHalfSmallGap);
    texts.AddControl(kBar, kButtonHeight);
  }
  row.AddObject({QDLayout::CObject::kWindow, picture.cx, image_.Handle(), nullptr});
  row.AddGap(kSmallGap);
  row.AddLayout(&texts, 100);
  outer.SetBorders(kSmallGap, kSmallGap);
  outer.AddGap(kSmallGap);
  outer.AddLayout(&row, 0);
  outer.AddGap(kSmallGap);
  FitHeight(*this, outer);
}

void QDWaitDlg::End(bool) { EndWith(IDOK); }

void QDWaitDlg::OnOK() {
  if (ended_) EndDialog(IDOK);
}

void QDWaitDlg::OnCancel() {
  if (ended_) EndDialog(IDCANCEL);
}

bool RunJobBehind(QDJobDialog& dialog, const std::function<bool()>& job) {
  struct Worker {
    QDJobDialog& dialog;
    const std::function<bool()>& job;
    std::exception_ptr thrown;
    bool ok = false;
    std::atomic<bool> done{false};

    static void Run(void* self) {
      auto& worker = *static_cast<Worker*>(self);
      if (worker.dialog.WaitUntilReady()) {
        try {
          worker.ok = worker.job();
        } catch (...) {
          worker.thrown = std::current_exception();
        }
        worker.dialog.End(worker.ok);
      }
      worker.done = true;
    }
  } worker{dialog, job, nullptr};

  if (_beginthread(&Worker::Run, 0, &worker) == -1) return false;
  int result = IDCANCEL;
  std::exception_ptr thrown;  // by some window meanwhile: the worker uses what lies here, and ends
  const auto handle = [&thrown](const auto& messages) {
    try {
      messages();
    } catch (...) {
      thrown = std::current_exception();
    }
  };
  handle([&] { result = dialog.DoModal(); });
  // As a rule it is over; a worker that still says something needs this thread to hear it.
  while (!worker.done) {
    handle(&PumpMessages);
    Sleep(1);
  }
  for (const std::exception_ptr& problem : {worker.thrown, thrown}) {
    if (problem) std::rethrow_exception(problem);
  }
  return result == IDOK && worker.ok && !dialog.Cancelled();
}

void UseProgressDialogs() {
  QDSetJobRunner([](const QDJobTexts& texts, const QDJob& job) {
    bool ok = false;
    Call([&] {
      const auto text = [](const wchar_t* given) { return given ? given : L""; };
      CDlgProgress dialog;
      dialog.Setup(text(texts.caption), text(texts.text), texts.cancel_text, texts.can_cancel);
      dialog.SetButtonText(text(texts.button));
      ok = RunJob(dialog, [&job](CDlgProgress& progress) { return job(progress); });
    });
    return ok;
  });
}
