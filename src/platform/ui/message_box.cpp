#include "platform/ui/message_box.h"

#include "platform/system/text/text.h"
#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/standing_message.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kIconId = 20;
constexpr int kTextId = 0xFFFF;

struct Button {
  int id;
  int text_id;
  const wchar_t* text;  // while the language table has none
};
constexpr Button kOk{IDOK, 311_text, L"OK"};
constexpr Button kCancel{IDCANCEL, 312_text, L"Cancel"};
constexpr Button kYes{IDYES, 60001_text, L"&Yes"};
constexpr Button kNo{IDNO, 60002_text, L"&No"};
constexpr Button kRetry{IDRETRY, 60003_text, L"&Retry"};

std::vector<Button> ButtonsOf(UINT type) {
  switch (type & 0xF) {
    case MB_OKCANCEL:
      return {kOk, kCancel};
    case MB_YESNO:
      return {kYes, kNo};
    case MB_YESNOCANCEL:
      return {kYes, kNo, kCancel};
    case MB_RETRYCANCEL:
      return {kRetry, kCancel};
    default:
      return {kOk};
  }
}

// Of a question whose No leaves everything as it is: Escape answers it so.
constexpr UINT kEscapeIsNo = 0x10000;

bool are_written = false;

int Write(const wchar_t* text, UINT type) {
  std::fprintf(stderr, "%s\n", WideToUtf8(text).c_str());
  return ButtonsOf(type).back().id;
}

constexpr ui::Template kMessage{{100, 40}, ui::kFixedFrame};

class MessageDialog : public CDialog {
 public:
  MessageDialog(const wchar_t* text, UINT type, CWnd* parent)
      : CDialog(kMessage, parent), text_(text), type_(type), buttons_(ButtonsOf(type)) {
    OnClick(ui::FromTo(IDOK, IDNO), &MessageDialog::OnAnswer);
  }

  bool OnInitDialog() override {
    SetWindowText(ui::ProgramName());
    constexpr int kMargin = 16;
    const CBitmap icon = Icon();
    const int text_left = icon.IsEmpty() ? kMargin : kMargin + 32 + kMargin;
    const SIZE needed = CFont().TextSize(text_, 420);
    const int button_width = 84;
    const int row = static_cast<int>(buttons_.size()) * (button_width + 8) - 8;
    const int width = std::max({text_left + needed.cx + 2 + kMargin, row + 2 * kMargin, 220});
    const int height = std::max(needed.cy, icon.IsEmpty() ? 0 : 32);
    if (!icon.IsEmpty()) {
      icon_.CreateChild(this, {kIconId, ui::kPicture},
                        {kMargin, kMargin, kMargin + 32, kMargin + 32});
      icon_.SetBitmap(icon);
    }
    label_.CreateChild(this, {kTextId, ui::kParagraph, text_.Text()},
                       {text_left, kMargin, width - kMargin + 2, kMargin + height});
    const int top = kMargin + height + kMargin;
    SetClientSize({width, top + 28 + 12});
    const size_t first = type_ & MB_DEFBUTTON2 ? 1 : 0;
    int left = width - kMargin - row;
    for (size_t i = 0; i < buttons_.size(); ++i, left += button_width + 8) {
      QDWString text(buttons_[i].text);
      QDLoadString(buttons_[i].text_id, text);
      answers_.push_back(std::make_unique<CButton>());
      answers_[i]->CreateChild(
          this, {buttons_[i].id, ui::kPushButton, text.Text(), {.isDefault = i == first}},
          {left, top, left + button_width, top + 28});
      if (i == first) answers_[i]->SetFocus();
    }
    return false;
  }

  void OnCancel() override {
    if (buttons_.size() == 1) return EndDialog(IDOK);
    // Any other Yes or No wants an answer.
    if (buttons_.back().id == IDCANCEL || (type_ & kEscapeIsNo)) EndDialog(buttons_.back().id);
  }

  // A button's letter chooses it, as nothing here can be typed into.
  bool OnChar(int unit) override {
    for (const auto& answer : answers_) {
      const QDWString text = answer->GetWindowText();
      const int mark = text.Find(L'&');
      if (mark < 0 || ToUpperUnit(text[mark + 1]) != ToUpperUnit(unit)) continue;
      answer->Click();
      return true;
    }
    return false;
  }

  const QDWString& Message() const { return text_; }

 private:
  void OnAnswer(int id) { id == IDCANCEL ? OnCancel() : EndDialog(id); }

  // One for each MB_ICON flag, from MB_ICONERROR on.
  CBitmap Icon() const {
    constexpr int kFirstIcon = 60010;
    const int which = static_cast<int>(type_ >> 4 & 0xF);
    return which ? CBitmap::Load(kFirstIcon + which - 1) : CBitmap();
  }

  QDWString text_;
  UINT type_;
  std::vector<Button> buttons_;
  CStatic icon_, label_;
  std::vector<std::unique_ptr<CButton>> answers_;
};

}  // namespace

int AfxMessageBox(const wchar_t* text, UINT type, CWnd* parent) {
  if (are_written) return Write(text, type);
  const bool has_icon = type & 0xF0;
  if (!has_icon && type != MB_RETRYCANCEL) type |= MB_ICONWARNING;
  int answer = 0;
  ui::Call([&] { answer = MessageDialog(text, type, parent).DoModal(); });
  return answer;
}

int AfxMessageBox(int text_id, UINT type, CWnd* parent) {
  return AfxMessageBox(QDLoadString(text_id), type, parent);
}

std::unique_ptr<CDialog> ShowMessage(const wchar_t* text, UINT type, CWnd* parent) {
  if (are_written) return Write(text, type), nullptr;
  auto message = std::make_unique<MessageDialog>(text, type, parent);
  message->Create(parent);
  return message;
}

void ui::WriteMessages() { are_written = true; }

const QDWString* ui::MessageText(const CWnd& window) {
  const auto* message = dynamic_cast<const MessageDialog*>(&window);
  return message ? &message->Message() : nullptr;
}

bool Confirm(CWnd* parent, const wchar_t* question) {
  return AfxMessageBox(question, MB_YESNO | MB_ICONQUESTION | kEscapeIsNo, parent) == IDYES;
}

bool Confirm(CWnd* parent, int question_id) { return Confirm(parent, QDLoadString(question_id)); }
