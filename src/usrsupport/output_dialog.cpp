#include "usrsupport/output_dialog.h"

#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace ui;

OutputDialog::OutputDialog(const SelectionCall& call, std::vector<OutputGroup> groups,
                           Offers offers, bool skips_single)
    : FormDialog(call.parent),
      call_(call),
      groups_(std::move(groups)),
      skips_single_(skips_single) {
  for (const OutputGroup& group : groups_) {
    for (const VariableChoice& choice : group.choices) {
      const std::optional<FoundVariable> found = FindVariable(call.driver, choice.code);
      if (offers == kAll || (found && (offers == kExisting || found->info.flags & kFlagForcible))) {
        offered_.push_back(choice.code);
      }
    }
  }
}

int OutputDialog::DoModal() {
  if (offered_.empty()) {
    AfxMessageBox(32239_text, MB_OK, call_.parent);
    return IDCANCEL;
  }
  if (offered_.size() > 1 || !skips_single_) return FormDialog::DoModal();
  AppendVariable(call_, offered_.front());
  return IDOK;
}

bool OutputDialog::OnInitDialog() {
  SetWindowText(QDFormat(L"%s - %s", Words(196_text).text.Text(), call_.driver.Name()));
  BeginPage({});
  std::vector<Cell> boxes;
  int width = 0;
  for (const OutputGroup& group : groups_) {
    const Group box = AddGroup(group);
    boxes.push_back(box.layout);
    width = std::max(width, box.width);
  }
  EndPage({Column(std::move(boxes)), width});
  Finish();
  CheckDlgButton(ButtonOf(offered_.front()), true);
  return true;
}

FormDialog::Group OutputDialog::AddGroup(const OutputGroup& group) {
  constexpr int kMargins = 40;
  const bool any = std::ranges::any_of(group.choices, [this](const VariableChoice& choice) {
    return std::ranges::count(offered_, choice.code) > 0;
  });
  const int frame = Add(kGroupBox, group.title, {.disabled = !any});
  std::vector<std::vector<Cell>> columns(group.columns);
  int widest = 0;
  for (size_t i = 0; i < group.choices.size(); ++i) {
    const VariableChoice& choice = group.choices[i];
    const int id = Add(kRadioButton, choice.caption,
                       {.disabled = std::ranges::count(offered_, choice.code) == 0});
    buttons_[choice.code] = id;
    columns[i % group.columns].push_back(Put(id));
    widest = std::max(widest, choice.caption.Width() + kMargins);
  }
  std::vector<Cell> row;
  for (std::vector<Cell>& column : columns) row.push_back(Column(std::move(column)));
  return {Box(frame, {Row(std::move(row))}),
          std::max(group.columns * widest, group.title.Width() + kMargins)};
}

void OutputDialog::OnOK() {
  for (const auto& [code, id] : buttons_) {
    if (IsDlgButtonChecked(id)) AppendVariable(call_, code);
  }
  EndDialog(IDOK);
}
