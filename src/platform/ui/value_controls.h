#pragma once

#include "platform/ui/controls.h"
#include "tools/dates/date_time.h"

// Controls that hold a number, a moment or an address. What the user changes is told as
// ui::Event::kScroll, afterwards; what the program sets is not.

// Two arrows beside an edit field, its buddy, which shows the position. The keys up and down in the
// buddy do the same as the arrows. The notice's `item` is the new position.
class CSpinButtonCtrl : public CWnd {
 public:
  void SetBuddy(CWnd* buddy);
  void SetRange(int lower, int upper);  // 0 to 100 at first; the position stays
  void SetPos(int position);            // brought into the range
  // The number that stands in the buddy, brought into the range.
  int GetPos() const;

  int FixedHeight() const override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  void Step(int by);

  HWND buddy_;
  int lower_ = 0;
  int upper_ = 100;
  int position_ = 0;
};

// The lower end is at the left, or at the top. The notice's `item` is the new position.
class CSliderCtrl : public CWnd {
 public:
  enum Look { kAcross, kDown, kBar };  // the last is a scroll bar that runs across

  void SetRange(int lower, int upper);
  void SetPos(int position);
  int GetPos() const;

  int FixedHeight() const override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

// Holds a whole moment, without a zone, and lets the user change its date or its time of day, which
// are written as the user's regional settings say. The present local time at first.
class CDateTimeCtrl : public CWnd {
 public:
  enum Look { kDate, kTime };

  void SetTime(const QDDateTime& moment);  // an invalid one changes nothing
  QDDateTime GetTime() const;

  int FixedHeight() const override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  QDDateTime moment_;
};

// Takes four numbers up to 255 with dots between them. In an address the first number is the
// highest byte.
class CIPAddressCtrl : public CEdit {
 public:
  void SetAddress(uint32_t address);
  // Answers how many of the numbers are there; those that are missing count as 0.
  int GetAddress(uint32_t& address) const;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

namespace ui {
constexpr Kind kSpin{&Make<CSpinButtonCtrl>, 0};
constexpr Kind kSlider{&Make<CSliderCtrl>, CSliderCtrl::kAcross};
constexpr Kind kVerticalSlider{&Make<CSliderCtrl>, CSliderCtrl::kDown};
constexpr Kind kScrollBarAcross{&Make<CSliderCtrl>, CSliderCtrl::kBar};
constexpr Kind kDatePicker{&Make<CDateTimeCtrl>, CDateTimeCtrl::kDate};
constexpr Kind kTimePicker{&Make<CDateTimeCtrl>, CDateTimeCtrl::kTime};
constexpr Kind kIpAddress{&Make<CIPAddressCtrl>, 0};
}  // namespace ui
