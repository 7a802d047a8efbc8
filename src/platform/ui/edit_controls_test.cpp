#include <gtest/gtest.h>

#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/steps.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"

namespace {

using namespace ui;

constexpr Control kControls[] = {{10, kMultiline, {}, {.readOnly = true}}};
constexpr Template kPage{{200, 100}, kFixedFrame, kControls, L"A device"};

// Below the width of a scroll bar, deciding on one once kept the window busy for ever.
TEST(LongText, ComesToRestInTheNarrowestRoom) {
  CDialog dialog(kPage);
  ASSERT_TRUE(dialog.Create(nullptr));
  dialog.ShowWindow();
  CWnd& text = *dialog.GetDlgItem(10);
  text.SetWindowText(L"Type: Arvel\n\nName: Offices\n\nStation number: 2");
  for (int width = 70; width > 0; --width) {
    for (int height = 10; height < 150; height += 10) {
      text.MoveWindow({0, 0, width, height});
      PumpMessages();
    }
  }
}

TEST(LongText, HasNoScrollBarThatOnlyTheBarItselfWouldNeed) {
  constexpr int kAround = 12;  // both margins and edges
  CDialog dialog(kPage);
  ASSERT_TRUE(dialog.Create(nullptr));
  dialog.ShowWindow();
  CWnd& text = *dialog.GetDlgItem(10);
  const QDWString lines = L"One\nTwo\nA line that the bar would break";
  text.SetWindowText(lines);
  const SIZE line = text.GetFont().TextSize(L"A line that the bar would break");
  const RECT fits{0, 0, line.cx + kAround, 3 * line.cy + kAround};
  const auto shows_bar = [&] {
    PumpMessages();
    const RECT room = text.GetClientRect();
    return text.Grab().Pixel(room.right - 5, 8) != ui::SystemColour(Colour::kWindow);
  };
  text.MoveWindow({0, 0, fits.right, fits.bottom - line.cy});
  EXPECT_TRUE(shows_bar());
  text.MoveWindow(fits);
  EXPECT_FALSE(shows_bar());
  // The same while nobody sees it.
  text.MoveWindow({0, 0, fits.right, fits.bottom - line.cy});
  EXPECT_TRUE(shows_bar());
  text.ShowWindow(false);
  text.MoveWindow(fits);
  text.ShowWindow();
  EXPECT_FALSE(shows_bar());
  // After a shorter text, whose room may have been narrower by just the bar.
  for (int narrower = 1; narrower < 30; ++narrower) {
    text.SetWindowText(L"One");
    text.MoveWindow({0, 0, fits.right - narrower, fits.bottom});
    PumpMessages();
    text.SetWindowText(lines);
    text.MoveWindow(fits);
    EXPECT_FALSE(shows_bar()) << narrower;
  }
}

constexpr int kWhole = 20, kNumber = 21, kOther = 22, kName = 23, kNotANumber = 34398,
              kIsThatRight = 64810, kWholeOnly = 64811;
constexpr Control kFields[] = {
    {kWhole, kEdit, {}, {.limit = 8, .digits = true, .rect = {0, 0, 90, 15}}},
    {kNumber, kEdit, {}, {.limit = 12, .number = true, .rect = {0, 20, 90, 35}}},
    {kOther, kEdit, {}, {.limit = 5, .number = true, .rect = {100, 20, 190, 35}}},
    {kName, kEdit, {}, {.limit = 12, .rect = {100, 0, 190, 15}}},
    {IDOK, kPushButton, L"OK", {.rect = {0, 50, 50, 65}}}};
constexpr Template kNumberDialog{{200, 100}, kFixedFrame, kFields, L"Numbers"};

// Stores as the program's dialogs do.
class NumberDialog : public CDialog {
 public:
  explicit NumberDialog(int field) : CDialog(kNumberDialog), field_(field) {}
  void OnOK() override {
    const QDWString text = GetDlgItemText(field_);
    if (text.IsEmpty() || !IsValidNumber(text, 3)) return RefuseField(field_, kNotANumber);
    stored = ReadUserNumber(text);
    EndDialog(IDOK);
  }
  double stored = -1;

 private:
  const int field_;
};

void CloseIt(User& user) { user.Close(); }

TEST(Numbers, AreStoredAsTheyAreTypedInEveryCountry) {
  constexpr const wchar_t *kSpain = L".,", *kDominicanRepublic = L",.", *kSwitzerland = L"\u2019.",
                          *kFrance = L"\u202F,";
  enum Entry { kTyped, kPasted };
  // Told: in a tip, as it is typed.
  enum Outcome { kStored, kAsked, kTold, kRefused, kNotWhole };
  const struct {
    const wchar_t* signs;  // between thousands, and before decimals
    int field;
    Entry entry;
    const wchar_t* text;
    Outcome outcome;
    double stored;
    const wchar_t* shown;  // when the dialog opens again
  } cases[] = {
      {kSpain, kNumber, kTyped, L"0,125", kStored, 0.125, L"0,125"},
      {kSpain, kNumber, kTyped, L"0.001", kAsked, 0.001, L"0,001"},  // the number pad's key
      {kSpain, kNumber, kTyped, L".125", kAsked, 0.125, L"0,125"},
      {kSpain, kNumber, kTyped, L"-0.125", kAsked, -0.125, L"-0,125"},
      {kSpain, kNumber, kTyped, L"0.5", kAsked, 0.5, L"0,5"},
      {kSpain, kNumber, kTyped, L"1.125", kAsked, 1125, L"1.125"},
      {kSpain, kNumber, kPasted, L"20.000", kAsked, 20000, L"20.000"},
      {kSpain, kNumber, kTyped, L"1.125,5", kStored, 1125.5, L"1.125,5"},
      {kSpain, kNumber, kTyped, L"1125", kStored, 1125, L"1.125"},
      {kSpain, kWhole, kTyped, L"63,5", kTold, 63, L"63"},
      {kSpain, kWhole, kTyped, L"1.000", kAsked, 1000, L"1.000"},
      {kSpain, kWhole, kPasted, L"20.000", kAsked, 20000, L"20.000"},
      {kSpain, kWhole, kPasted, L"20,000", kTold, 20, L"20"},
      {kSpain, kWhole, kTyped, L"12.345.678", kStored, 12345678, L"12.345.678"},
      {kSpain, kWhole, kTyped, L"1.5", kNotWhole, 0, L""},
      {kSpain, kWhole, kPasted, L"1.00", kNotWhole, 0, L""},
      {kSpain, kWhole, kTyped, L"1.0000", kNotWhole, 0, L""},
      {kSpain, kWhole, kTyped, L"1.00.000", kNotWhole, 0, L""},
      {kSpain, kWhole, kTyped, L"-5", kRefused, 0, L""},
      {kDominicanRepublic, kNumber, kTyped, L"0.125", kStored, 0.125, L"0.125"},
      {kDominicanRepublic, kNumber, kTyped, L"0,001", kAsked, 0.001, L"0.001"},
      {kDominicanRepublic, kNumber, kTyped, L"1,125", kAsked, 1125, L"1,125"},
      {kDominicanRepublic, kOther, kTyped, L"12,000", kAsked, 12000, L"12,000"},  // five digits
      {kDominicanRepublic, kWhole, kTyped, L"1,000", kAsked, 1000, L"1,000"},
      {kDominicanRepublic, kWhole, kPasted, L"20,000", kAsked, 20000, L"20,000"},
      {kDominicanRepublic, kWhole, kTyped, L"1,5", kNotWhole, 0, L""},
      {kDominicanRepublic, kWhole, kTyped, L"1.5", kTold, 1, L"1"},
      {kSwitzerland, kWhole, kTyped, L"1\u2019000", kStored, 1000, L"1\u2019000"},
      {kSwitzerland, kWhole, kTyped, L"1,000", kNotWhole, 0, L""},
      {kSwitzerland, kWhole, kTyped, L"1.000", kTold, 1, L"1"},
      {kFrance, kWhole, kTyped, L"1 000", kStored, 1000, L"1\u202F000"},
      {kFrance, kWhole, kTyped, L"1.000", kNotWhole, 0, L""},
      {kSwitzerland, kNumber, kTyped, L"1.125", kStored, 1.125, L"1.125"},
      {kSwitzerland, kNumber, kTyped, L"1,125", kRefused, 0, L""},
  };
  for (const auto& c : cases) {
    const QDWString which = QDWString(c.signs).Append(L" ").Append(c.text);
    localeInformationWide.thousandSeparator = QDWString(c.signs).Left(1);
    localeInformationWide.decimalSeparator = QDWString(c.signs).Right(1);
    const auto enter = [&c](User& user) {
      user.Type(c.field, L"");
      c.entry == kTyped ? user.Type(c.field, c.text) : user.Paste(c.field, c.text);
      if (c.outcome == kTold) {
        EXPECT_EQ(user.Tip(), QDLoadString(kWholeOnly));
      }
      user.Click(IDOK);
    };
    NumberDialog dialog(c.field);
    Script script;
    script.On<NumberDialog>(enter);
    const bool is_refused = c.outcome == kRefused || c.outcome == kNotWhole;
    const int reason = c.outcome == kRefused ? kNotANumber : kWholeOnly;
    if (is_refused) script.OnMessage(reason).On<NumberDialog>(CloseIt);
    if (c.outcome == kAsked) {  // after No the user goes on, and is asked again
      std::wstring meant = c.text;
      if (c.stored < 1000) std::ranges::replace(meant, c.signs[0], c.signs[1]);
      if (c.stored >= 1000) std::erase(meant, c.signs[0]);
      const QDWString question = QDFormat(QDLoadString(kIsThatRight).Text(), c.text, meant.c_str());
      script.OnMessage(question, IDNO).On<NumberDialog>(enter).OnMessage(question, IDYES);
    }
    EXPECT_EQ(dialog.DoModal(), is_refused ? IDCANCEL : IDOK) << which.Text();
    if (is_refused) continue;
    QDWString shown;
    FormatNumber(shown, dialog.stored, -3, true);
    EXPECT_EQ(dialog.stored, c.stored) << which.Text();
    EXPECT_STREQ(shown, c.shown) << which.Text();
  }
  localeInformationWide = {};
}

TEST(Texts, ComeBackAfterTheyWereReplacedByOneThatIsTooLong) {
  NumberDialog dialog(kName);
  Script script;
  script.On<NumberDialog>([](User& user) {
    user.Type(kName, L"[Lathes.AE]");
    user.Press('A', MK_CONTROL);
    user.Paste(kName, L"[Lathes.AE]+[Oven.AE]");
    EXPECT_EQ(user.Text(kName), L"[Lathes.AE]+");
    user.Press('Z', MK_CONTROL);
    EXPECT_EQ(user.Text(kName), L"[Lathes.AE]");
    user.Close();
  });
  dialog.DoModal();
}

TEST(Texts, TellTheirLimitWhenTheyAreCut) {
  NumberDialog dialog(kName);
  Script script;
  script.On<NumberDialog>([](User& user) {
    user.Paste(kName, L"[Lathes.AE]+");
    EXPECT_EQ(user.Tip(), L"");
    user.Type(kName, L"");
    user.Paste(kName, L"[Lathes.AE]+[Oven.AE]");
    EXPECT_EQ(user.Tip(), QDFormat(QDLoadString(64813).Text(), 12));
    EXPECT_EQ(user.Text(kName), L"[Lathes.AE]+");
    user.Close();
  });
  dialog.DoModal();
}

TEST(Numbers, AreAskedForOnceInWhateverFieldsTheyStand) {
  localeInformationWide.thousandSeparator = L".";
  localeInformationWide.decimalSeparator = L",";
  const auto question = [](const wchar_t* typed, const wchar_t* meant) {
    return QDFormat(QDLoadString(kIsThatRight).Text(), typed, meant);
  };
  NumberDialog dialog(kName);
  Script script;
  script.On<NumberDialog>(Enters({{kNumber, L"0.001"}, {kOther, L"0.001"}, {kName, L"0.001"}}))
      .OnMessage(question(L"0.001", L"0,001"), IDYES)
      .OnMessage(kNotANumber)
      .On<NumberDialog>([](User& user) {
        EXPECT_STREQ(user.Text(kNumber), L"0,001");
        EXPECT_STREQ(user.Text(kOther), L"0,001");
        EXPECT_STREQ(user.Text(kName), L"0.001");  // no field for numbers
        // The field has no room for the last digit.
        Enters({{kNumber, L"1.125"}, {kOther, L"1.1250"}, {kNumber, L"2"}, {kName, L"3"}})(user);
      })
      .OnMessage(question(L"1.125", L"1125"), IDYES);
  EXPECT_EQ(dialog.DoModal(), IDOK);

  // One that the program shows in another field is no doubt of the user's.
  script
      .On<NumberDialog>([](User& user) {
        user.Window().SetDlgItemText(kNumber, L"1.125");
        Enters({{kOther, L"1.125"}, {kNumber, L"2"}, {kName, L"3"}})(user);
      })
      .OnMessage(question(L"1.125", L"1125"), IDYES);
  EXPECT_EQ(dialog.DoModal(), IDOK);
  localeInformationWide = {};
}

}  // namespace
