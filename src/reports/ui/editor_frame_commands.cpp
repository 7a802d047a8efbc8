#include <cmath>

#include "reports/ui/editor_frame.h"
#include "reports/ui/editor_messages.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using Frame = QDEditControlWnd;
using Page = QDEditTemplateWnd;

constexpr int kPointerCommand = 32488;
constexpr int kPictureSize = 18;
constexpr int kGreyStrip = 60000;  // added to a strip's number
constexpr double kZoomStep = 0.5;
constexpr int kZoomSteps = 20;
constexpr wchar_t kBarPlaces[] = L"places";
constexpr size_t kLongestPlaces = 8192;

// By Frame::Bar.
constexpr struct {
  int strip, caption;
  bool has_grey_strip, docks_at_sides;
} kBarLooks[] = {
    {299, 32490_text, false, true}, {298, 32491_text, true, true},  {296, 32517_text, true, false},
    {295, 32519_text, true, false}, {294, 32522_text, false, true}, {300, 31903_text, true, true},
    {0, 32527_text, false, true},
};

CImageList Strip(int number) {
  CImageList images(kPictureSize, kPictureSize);
  images.Add(CBitmap::Load(number));
  return images;
}

QDWString ZoomText(int step) { return QDFormat(L"%d%%", static_cast<int>(step * kZoomStep * 100)); }
QDWString PageText(int number) { return QDFormat(QDLoadString(32518).Text(), number); }

template <size_t kCount>
bool HasSelected(const Frame& frame) {
  return frame.Canvas().Selection().size() >= kCount;
}
template <auto kAsk>
bool Can(const Frame& frame) {
  return (frame.Canvas().*kAsk)();
}
template <auto kDeed, auto... kArguments>
void Do(Frame& frame) {
  (frame.Canvas().*kDeed)(kArguments...);
}
template <Page::Direction kDirection>
void Centre(Frame& frame) {
  frame.Canvas().JustifySelectedControls(kDirection, !ui::IsKeyDown(VK_CONTROL));
}
template <Page::Orientation kOrientation>
bool Lies(const Frame& frame) {
  return frame.Canvas().GetOrientation() == kOrientation;
}
void Cut(Frame& frame) {
  frame.Canvas().ControlCopy();
  frame.Canvas().DeleteSelectedControls();
}

}  // namespace

// A button; without an id a separator.
struct QDEditControlWnd::Command {
  Bar bar;
  int id = 0;
  int image = 0;
  void (*run)(Frame&) = nullptr;            // null: the windows around the frame do it
  bool (*enabled)(const Frame&) = nullptr;  // null: always
  bool (*checked)(const Frame&) = nullptr;
  int tip = 0;  // a text; 0: the second line of that of the id
};

// clang-format off
constexpr QDEditControlWnd::Command QDEditControlWnd::kCommands[] = {
    {kAlignment, 32492, 0, Centre<Page::kAcross>, HasSelected<1>},
    {kAlignment, 32493, 1, Centre<Page::kDown>, HasSelected<1>},
    {kAlignment},
    {kAlignment, 32494, 2, Do<&Page::ResizeSelectedControls, true, false>, HasSelected<2>},
    {kAlignment, 32495, 3, Do<&Page::ResizeSelectedControls, false, true>, HasSelected<2>},
    {kAlignment, 32500, 4, Do<&Page::ResizeSelectedControls, true, true>, HasSelected<2>},
    {kAlignment},
    {kAlignment, 32501, 5, Do<&Page::DistributeSelectedControls, Page::kAcross>, HasSelected<3>},
    {kAlignment, 32502, 6, Do<&Page::DistributeSelectedControls, Page::kDown>, HasSelected<3>},
    {kAlignment},
    {kAlignment, 32503, 7, Do<&Page::AlignSelectedControls, kAlignLeft>, HasSelected<2>},
    {kAlignment, 32504, 8, Do<&Page::AlignSelectedControls, kAlignRight>, HasSelected<2>},
    {kAlignment, 32505, 9, Do<&Page::AlignSelectedControls, kAlignTop>, HasSelected<2>},
    {kAlignment, 32506, 10, Do<&Page::AlignSelectedControls, kAlignBottom>, HasSelected<2>},

    {kPages, 32513, 0, [](Frame& f) { f.AddPage(); }},
    {kPages, 32514, 1, [](Frame& f) { f.DeletePage(); }, [](const Frame& f) { return f.PageCount() > 1; }},
    {kPages, 32516, 3, [](Frame& f) { f.ShowPage(f.current_ - 1); }, [](const Frame& f) { return f.current_ > 0; }},
    {kPages, 32515, 2, [](Frame& f) { f.ShowPage(f.current_ + 1); }, [](const Frame& f) { return f.current_ + 1 < f.PageCount(); }},

    {kZoom, ID_ZOOM_IN, 0, [](Frame& f) { f.StepZoom(1); }, [](const Frame& f) { return std::abs(f.Canvas().Zoom()) < kZoomSteps * kZoomStep; }},
    {kZoom, ID_ZOOM_OUT, 1, [](Frame& f) { f.StepZoom(-1); }, [](const Frame& f) { return std::abs(f.Canvas().Zoom()) > kZoomStep; }},

    {kVarious, 32523, 0, [](Frame& f) { f.EditFormulas(); }},
    {kVarious},
    {kVarious, 32524, 1, Do<&Page::SetOrientation, Page::kWide>, nullptr, Lies<Page::kWide>},
    {kVarious, 32525, 2, Do<&Page::SetOrientation, Page::kTall>, nullptr, Lies<Page::kTall>},

    {kEdit, ID_FILE_SAVE, 0, nullptr, [](const Frame& f) { return f.modified_; }, nullptr, 33856_text},
    {kEdit, ID_FILE_SAVE_AS, 6, nullptr, nullptr, nullptr, 33857_text},
    {kEdit},
    {kEdit, ID_EDIT_CUT, 1, Cut, Can<&Page::IsActionCutEnabled>, nullptr, 32379_text},
    {kEdit, ID_EDIT_COPY, 2, Do<&Page::ControlCopy>, Can<&Page::IsActionCopyEnabled>, nullptr, 732_text},
    {kEdit, ID_EDIT_PASTE, 3, Do<&Page::ControlPaste>, Can<&Page::IsActionPasteEnabled>, nullptr, 742_text},
    {kEdit, ID_EDIT_UNDO, 7, Do<&Page::ControlUndo>, Can<&Page::IsActionUndoEnabled>, nullptr, 33962_text},
    {kEdit, ID_DELETE_CONTROL, 4, Do<&Page::ControlDelete>, Can<&Page::IsActionDeleteEnabled>, nullptr, 734_text},
    {kEdit, ID_EDIT_SELECT_ALL, 5, Do<&Page::ControlSelectAll>, Can<&Page::IsActionSelectAllEnabled>, nullptr, 33845_text},
};
// clang-format on

void QDEditControlWnd::BindCommands() {
  BindTool(kPointerCommand, kPointerTool);
  for (const EditorElement& element : kind_.elements) BindTool(element.command, element.tool);
  for (const Command& command : kCommands) {
    if (command.id == 0) continue;
    OnUpdate(command.id, [this, &command](CCmdUI& shown) {
      shown.Enable(!command.enabled || command.enabled(*this));
      shown.SetCheck(command.checked && command.checked(*this));
    });
    if (!command.run) continue;
    OnClick(command.id, [this, &command](const ui::Notice&) {
      if (CommandState(command.id).enabled) command.run(*this);
      return 0;
    });
  }
}

void QDEditControlWnd::BindTool(int command, int tool) {
  OnUpdate(command, [this, tool](CCmdUI& shown) { shown.SetCheck(Canvas().Tool() == tool); });
  OnClick(command, [this, tool](const ui::Notice&) {
    Canvas().SetTool(tool);
    Canvas().SetFocus();
    return 0;
  });
}

void QDEditControlWnd::CreateBars() {
  for (const Bar bar : {kTools, kPages, kZoom, kVarious, kAlignment, kEdit}) {
    if (bar == kAlignment) AddToolBarBreak();
    AddToolBar(tool_bars_[bar], QDLoadString(kBarLooks[bar].caption));
    tool_bars_[bar].EnableDocking(kBarLooks[bar].docks_at_sides);
    tool_bars_[bar].SetNotifyWindow(*this);
    FillToolBar(bar);
  }
  const auto width = [this](const QDWString& text) { return GetFont().TextSize(text).cx; };
  const QDWString fit = QDLoadString(32405);
  tool_bars_[kPages].CreateComboBox(page_box_, kPageBox, width(PageText(100)));
  tool_bars_[kZoom].CreateComboBox(zoom_box_, kZoomBox,
                                   std::max(width(fit), width(ZoomText(kZoomSteps))));
  zoom_box_.InsertUniqueStringFirst(fit);
  for (int step = 1; step <= kZoomSteps; ++step) zoom_box_.InsertUniqueString(step, ZoomText(step));

  properties_.Create(*this, QDLoadString(kBarLooks[kProperties].caption));
  const RegistryKey settings = UserSettings().Subkey(kind_.bars_profile);
  if (const auto places = settings.ReadString(kBarPlaces, kLongestPlaces)) {
    SetBarState(WideToUtf8(*places).c_str());
  }
  properties_.LoadState(kind_.bars_profile);
}

void QDEditControlWnd::FillToolBar(Bar bar) {
  CToolBar& buttons = tool_bars_[bar];
  const int strip = kBarLooks[bar].strip;
  buttons.SetImageLists(Strip(strip), {},
                        kBarLooks[bar].has_grey_strip ? Strip(kGreyStrip + strip) : CImageList());
  for (const Command& command : kCommands) {
    if (command.bar != bar) continue;
    command.id ? buttons.AddButton(command.id, command.image) : buttons.AddSeparator();
  }
  if (bar != kTools) return;
  buttons.AddButton(kPointerCommand, 0);
  for (const EditorElement& element : kind_.elements) {
    if (element.offered && !element.offered()) continue;
    buttons.SetImageLists(Strip(element.strip));
    buttons.AddButton(element.command, element.image);
  }
}

void QDEditControlWnd::SaveBars() const {
  UserSettings()
      .Subkey(kind_.bars_profile)
      .WriteString(kBarPlaces, Utf8ToWide(GetBarState().View()).c_str());
  properties_.SaveState(kind_.bars_profile);
}

void QDEditControlWnd::EditorBarCaption(int bar, QDWString& text) const {
  text = L"?";
  if (bar >= 0 && bar < kBars) QDLoadString(kBarLooks[bar].caption, text);
}

bool QDEditControlWnd::IsEditorBarVisible(int bar) const {
  if (bar == kProperties) return properties_.IsBarVisible();
  return bar >= 0 && bar < kProperties && tool_bars_[bar].IsBarVisible();
}

void QDEditControlWnd::ToggleEditorBar(int bar) {
  const bool show = !IsEditorBarVisible(bar);
  if (bar == kProperties) properties_.ShowBar(show);
  if (bar >= 0 && bar < kProperties) tool_bars_[bar].ShowWindow(show);
}

QDWString QDEditControlWnd::GetTipString(int command) const {
  const Command* row = std::ranges::find(kCommands, command, &Command::id);
  return row != std::end(kCommands) && row->tip ? QDLoadString(row->tip)
                                                : CFrameWnd::GetTipString(command);
}

QDWString QDEditControlWnd::GetMessageString(int command) const {
  const Command* row = std::ranges::find(kCommands, command, &Command::id);
  return CFrameWnd::GetMessageString(row != std::end(kCommands) && row->tip ? row->tip : command);
}

void QDEditControlWnd::FillPageBox() {
  while (page_box_.GetCount() > PageCount()) page_box_.DeleteString(PageCount());
  while (page_box_.GetCount() < PageCount())
    page_box_.AddString(PageText(page_box_.GetCount() + 1));
  page_box_.SetCurSel(current_);
}

// From a fitted page, to the next step beside its size.
void QDEditControlWnd::StepZoom(int direction) {
  const double steps = std::abs(Canvas().Zoom()) / kZoomStep;
  const double next = direction > 0 ? std::floor(steps) + 1 : std::ceil(steps) - 1;
  Canvas().SetMode(std::clamp<double>(next, 1, kZoomSteps) * kZoomStep);
  UpdateZoomCombo();
}

void QDEditControlWnd::UpdateZoomCombo() {
  zoom_box_.SetCurSel(std::max(static_cast<int>(Canvas().Zoom() / kZoomStep), 0));
}

void QDEditControlWnd::OnComboBox(int id, int selection) {
  if (selection < 0) return;
  if (id == kPageBox && selection != current_) ShowPage(selection);
  if (id == kZoomBox) Canvas().SetMode(selection * kZoomStep);
  Canvas().SetFocus();
}

bool QDEditControlWnd::OnKeyDown(int key) {
  constexpr std::pair<int, int> kWithControl[] = {{'C', ID_EDIT_COPY},
                                                  {'V', ID_EDIT_PASTE},
                                                  {'X', ID_EDIT_CUT},
                                                  {'Z', ID_EDIT_UNDO},
                                                  {'A', ID_EDIT_SELECT_ALL}};
  if (key == VK_DELETE) return OnCommand(ID_DELETE_CONTROL);
  for (const auto& [letter, command] : kWithControl) {
    if (key == letter && ui::IsKeyDown(VK_CONTROL)) return OnCommand(command);
  }
  return false;
}
