#include "plugins/brannoc/select_dialog.h"

#include "plugins/common/inner_tabs.h"

using namespace ui;

namespace {

constexpr int kWidth = 720;  // pixels; the tabs of eight modules fit

}  // namespace

void CDlgSelectVarBrannoc::AddPages() {
  for (ModuleRange& range : ModuleRangesOf(call_.driver)) {
    for (BrannocModule& module : range.modules) {
      std::erase_if(module.variables, [this](const ModuleVariable& variable) {
        return variable.kind == ModuleVariable::kStation || !IsOffered(variable.code);
      });
    }
    if (!range.modules.front().variables.empty()) AddRange(range);
  }
}

void CDlgSelectVarBrannoc::AddRange(const ModuleRange& modules) {
  Range& range = ranges_.emplace_back();
  BeginPage({modules.caption.InUsersLanguage()});
  if (modules.own) {
    return EndPage(AddModule(modules.modules.front(), range.controls.emplace_back()), kWidth);
  }

  auto& tabs = static_cast<CTabCtrl&>(Added(range.tabs = Add(ui::kTabs)));
  std::vector<Arrangement> pages;
  for (const BrannocModule& module : modules.modules) {
    tabs.InsertItem(static_cast<int>(pages.size()), module.caption.InUsersLanguage());
    pages.push_back(AddModule(module, range.controls.emplace_back()));
  }
  const auto place = [pages](const RECT& room) {
    for (const Arrangement& page : pages) page.place(room);
  };
  EndPage(BehindTabs(tabs, {pages.front().height, place}, kWidth), kWidth);
}

Arrangement CDlgSelectVarBrannoc::AddModule(const BrannocModule& module,
                                            std::vector<int>& controls) {
  constexpr int kBoxWidth = -6, kLineHeight = -6;  // millimetres
  std::vector<Cell> lines;
  for (const ModuleVariable& variable : module.variables) {
    const int box = AddBox(variable.code);
    const int label = AddButton(variable.label, {box});
    controls.insert(controls.end(), {box, label});
    if (!lines.empty()) lines.push_back(kHalfSmallGap);
    lines.push_back(
        Sized(kLineHeight, Row{25, Sized(45, Put(label)), 5, Sized(kBoxWidth, Put(box)), 25}));
  }
  return ArrangePart(*this, Column(std::move(lines)));
}

LRESULT CDlgSelectVarBrannoc::OnNotify(const Notice& notice) {
  const LRESULT answer = SelectionDialog::OnNotify(notice);
  if (notice.event != Event::kSelect) return answer;
  if (notice.id == kTabs) ShowModule(ranges_.at(notice.item));
  for (Range& range : ranges_) {
    if (range.tabs != notice.id) continue;
    range.shown = notice.item;
    ShowModule(range);
  }
  return answer;
}

void CDlgSelectVarBrannoc::ShowModule(const Range& range) {
  for (size_t module = 0; module < range.controls.size(); ++module) {
    for (const int id : range.controls[module]) Added(id).ShowWindow(module == range.shown);
  }
}
