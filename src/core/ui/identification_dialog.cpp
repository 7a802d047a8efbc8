#include "core/ui/identification_dialog.h"

#include "platform/ui/controls.h"
#include "tools/identifiers.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kName = 5580, kNameLabel = 5581 };
constexpr Control kControls[] = {
    {kNameLabel, kLabel},
    {kName, kEdit, {}, {.limit = 64}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kIdentificationDialog{{186, 68}, kFixedFrame, kControls};

}  // namespace

CDlgIntroduceIdentification::CDlgIntroduceIdentification(CWnd* parent)
    : CDialog(kIdentificationDialog, parent) {
  BindText(kName, id_);
}

void CDlgIntroduceIdentification::Setup(const QDWString& initial, const QDWString& title,
                                        const QDWString& label) {
  SetInitialId(initial);
  title_ = title;
  label_ = label;
}

bool CDlgIntroduceIdentification::OnInitDialog() {
  SetWindowText(title_);
  SetDlgItemText(kNameLabel, label_);
  Arrange(*this, Column{LabelAbove(kNameLabel, kName), OkCancel()});
  return true;
}

void CDlgIntroduceIdentification::OnOK() {
  UpdateData();
  if (id_.IsEmpty() || !IsValidId(id_, true)) return RefuseField(kName, 32764_text);
  EndDialog(id_ == initial_ ? IDCANCEL : IDOK);
}
