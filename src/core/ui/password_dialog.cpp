#include "core/ui/password_dialog.h"

#include "platform/system/text/text.h"
#include "platform/ui/controls.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kPassword = 5068, kPrompt = 5069 };
constexpr Control kControls[] = {
    {kPrompt, kLabel, {}, {.centred = true}},
    {kPassword, kEdit, {}, {.password = true}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kPasswordDialog{{186, 63}, kFixedFrame, kControls, Text(291)};

int PromptOr(int prompt, bool new_password) {
  return prompt >= 0 ? prompt : new_password ? 914_text : 332_text;
}

}  // namespace

CPasswordDlg::CPasswordDlg(CWnd* parent, int password, int max_length, bool new_password,
                           int prompt)
    : CPasswordDlg(parent, password, {}, true, max_length, PromptOr(prompt, new_password)) {}

CPasswordDlg::CPasswordDlg(CWnd* parent, const QDWString& password, int max_length,
                           bool new_password, int prompt)
    : CPasswordDlg(parent, 0, password, false, max_length, PromptOr(prompt, new_password)) {}

CPasswordDlg::CPasswordDlg(CWnd* parent, int number, const QDWString& text, bool is_number,
                           int max_length, int prompt)
    : CDialog(kPasswordDialog, parent),
      number_(number),
      text_(text),
      is_number_(is_number),
      max_length_(max_length),
      prompt_(prompt) {
  BindText(kPassword, typed_);
}

bool CPasswordDlg::OnInitDialog() {
  SetDlgItemText(kPrompt, QDLoadString(prompt_));
  Item<CEdit>(kPassword).SetLimitText(max_length_);
  Arrange(*this, Column{Put(kPrompt), Put(kPassword), OkCancel()});
  return true;
}

void CPasswordDlg::OnOK() {
  UpdateData();
  if (is_number_ ? CheckIntPassword(ReadInt(typed_)) : CheckStringPassword(typed_)) {
    EndDialog(IDOK);
  } else {
    RefuseField(kPassword, 333_text);
  }
}
