#include "plugins/quality/setup_passwords.h"

#include "core/ui/password_dialog.h"
#include "driversupport/devices/quality/analyser_passwords.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

constexpr int kLength = AnalyserPasswords::kLength;
// The analysers don't take this one.
constexpr char kReserved[] = "3817";

// An analyser keeps one byte for each character.
bool IsAsciiLetterOrDigit(wchar_t c) { return c < 0x80 && std::isalnum(c); }

}  // namespace

const AnalyserPasswordFields::Use AnalyserPasswordFields::kReading{5014, 33035_text, 33059_text,
                                                                   33062_text};
const AnalyserPasswordFields::Use AnalyserPasswordFields::kWriting{5019, 33036_text, 33060_text,
                                                                   33063_text};

bool AnalyserPasswordFields::IsSet() const { return stored_ != DefaultAnalyserPassword(); }

bool AnalyserPasswordFields::Ask(CWnd* parent) const {
  if (!IsSet()) return true;
  const QDWString password(Utf8ToWide(stored_));
  return CPasswordDlg(parent, password, kLength, false, use_.prompt).DoModal() == IDOK;
}

std::vector<Control> AnalyserPasswordFields::Controls() const {
  constexpr Traits kSecret{.limit = kLength, .password = true};
  return {{use_.enabled_box, kCheckBox, Text(use_.caption)},
          {use_.Password() - 1, kLabel, Text(291)},
          {use_.Password(), kEdit, {}, kSecret},
          {use_.Confirmation() - 1, kLabel, Text(582)},
          {use_.Confirmation(), kEdit, {}, kSecret}};
}

Cell AnalyserPasswordFields::Layout() const {
  return Column{Put(use_.enabled_box), LabelAbove(use_.Password() - 1, use_.Password()),
                LabelAbove(use_.Confirmation() - 1, use_.Confirmation())};
}

void AnalyserPasswordFields::Show() {
  dialog_.CheckDlgButton(use_.enabled_box, IsSet());
  for (const int id : {use_.Password(), use_.Confirmation()}) {
    if (IsSet()) dialog_.SetDlgItemText(id, Utf8ToWide(stored_).c_str());
  }
  EnableFields();
}

void AnalyserPasswordFields::EnableFields() {
  for (const int id : {use_.Password(), use_.Confirmation()})
    dialog_.EnableDlgItem(id, IsEnabled());
}

void AnalyserPasswordFields::OnEnabled() {
  EnableFields();
  if (IsEnabled()) dialog_.GotoDlgCtrl(use_.Password());
}

Words AnalyserPasswordFields::Complaint() const {
  const QDWString typed = dialog_.GetDlgItemText(use_.Password());
  if (typed != dialog_.GetDlgItemText(use_.Confirmation())) return 584_text;
  if (typed.GetLength() != kLength) return {33064_text, kLength};
  // The default one would protect nothing.
  const bool usable = Password() != kReserved && Password() != DefaultAnalyserPassword() &&
                      std::ranges::all_of(typed.View(), IsAsciiLetterOrDigit);
  return usable ? Words() : 33065_text;
}

bool AnalyserPasswordFields::Check() {
  const Words complaint = IsEnabled() ? Complaint() : Words();
  if (complaint.IsEmpty()) return true;
  dialog_.RefuseField(use_.Password(),
                      QDFormat(L"%s\n\n%s", Words(use_.name).text.Text(), complaint.text.Text()));
  return false;
}

std::string AnalyserPasswordFields::Password() const {
  return IsEnabled() ? WideToUtf8(dialog_.GetDlgItemText(use_.Password()).View())
                     : DefaultAnalyserPassword();
}
