#include "plugins/arvel/card_dialogs.h"

#include <cmath>

#include "core/ui/wait_behind.h"
#include "plugins/arvel/select_variables.h"
#include "tools/numbers.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Digital = QDDeviceSlotDigitalCfgArvel;
using Analog = QDDeviceSlotAnalogCfgArvel;
using Memory = QDDeviceSlotMemoryCfgArvel;

constexpr int kMostDecimals = 6;
constexpr Traits kNameField{.limit = 8}, kUnitField{.limit = 5};

int Number(const XmlNode& entry, const wchar_t* element) { return ReadInt(entry.Value(element)); }

void ShowLabels(CWnd& dialog, int number, const XmlNode& input) {
  dialog.SetDlgItemText(CardDialog::kName + number, input.Value(L"name"));
  dialog.SetDlgItemText(CardDialog::kUnit + number, input.Value(L"unit"));
}

void TakeLabels(const CWnd& dialog, int number, XmlNode& input) {
  input.SetValue(L"name", dialog.GetDlgItemText(CardDialog::kName + number).Text());
  input.SetValue(L"unit", dialog.GetDlgItemText(CardDialog::kUnit + number).Text());
}

}  // namespace

Digital::QDDeviceSlotDigitalCfgArvel(const OptionsCall& call, int slot) : CardDialog(call, slot) {
  OnSelect(Run(kInputType, kMostRows), &Digital::OnSelchangeInputMode);
}

void Digital::AddPages() {
  BeginPage({570_text});
  const Cell rows =
      AddRows(HighCount(kMostRows), {{544_text, 30, kInputType, kComboBox},
                                     {355_text, 30, kName, kEdit, kNameField},
                                     {295_text, 20, kUnit, kEdit, kUnitField},
                                     {667_text, 20, kFactor, kEdit, {.limit = 8, .number = true}}});
  for (int i = 0; i < HighCount(kMostRows); ++i) {
    const XmlNode& input = Entry(L"inputs", L"input", i);
    const int factor = Number(input, L"factor"), decimals = Number(input, L"decimals");
    FillList(kInputType + i, {670_text, 668_text}, factor != 0);
    ShowLabels(*this, i, input);
    // Its zeros tell the counter's decimals.
    SetDlgItemText(kFactor + i, NumberText(factor / std::pow(10, decimals), decimals));
    OnSelchangeInputMode(kInputType + i);
  }
  EndPage({rows, kWidth});
  AddDigitalOutputs(L"outputs", LowCount(kMostRows));
}

void Digital::OnSelchangeInputMode(int id) {
  for (const int field : {kUnit, kFactor})
    EnableDlgItem(field + id - kInputType, Selection(id) != 0);
}

bool Digital::TakeFactor(int number, XmlNode& input) {
  constexpr int kLargest = 9999;
  const NumberField field(*this, kFactor + number);
  const Words head = Words(572_text, number + 1).text += L"\n\n";
  int decimals = 0;
  while (decimals <= kMostDecimals && !IsValidNumber(field.text.Text(), decimals)) ++decimals;
  if (decimals > kMostDecimals) {
    return RefuseRow(field.id, head, 34396_text, {551_text, kMostDecimals});
  }
  const double step = std::pow(10, -decimals), factor = std::round(field.value / step);
  if (factor < 1 || factor > kLargest) {
    return RefuseRow(field.id, head, 34396_text,
                     decimals == 0 ? QDFormat(Words(32926_text).text.Text(), 1, kLargest)
                                   : QDFormat(Words(34395_text).text.Text(), decimals,
                                              NumberText(step, decimals, false),
                                              NumberText(kLargest * step, decimals, false)));
  }
  input.SetValue(L"factor", static_cast<int>(factor));
  input.SetValue(L"decimals", decimals);
  return true;
}

bool Digital::IsValid() {
  for (int i = 0; i < HighCount(kMostRows); ++i) {
    XmlNode* const input =
        TouchedEntry(L"inputs", L"input", i, {kInputType, kName, kUnit, kFactor});
    if (!input) continue;
    TakeLabels(*this, i, *input);
    if (Selection(kInputType + i) != 0) {
      if (!TakeFactor(i, *input)) return false;
    } else if (Number(*input, L"factor") != 0) {
      input->SetValue(L"factor", 0);
      input->SetValue(L"decimals", 0);
    }
  }
  return true;
}

// The month's file has a column for each counter, in its decimals.
bool Digital::IsStdChanged() {
  const auto column = [](const XmlNode& input) {
    return Number(input, L"factor") == 0 ? -1 : Number(input, L"decimals");
  };
  for (int i = 0; i < HighCount(kMostRows); ++i) {
    const XmlNode& before = *read_.Root()->NodeV(L"inputs/input?num=%d?", i);
    if (column(Entry(L"inputs", L"input", i)) != column(before)) return true;
  }
  return false;
}

void Analog::AddPages() {
  BeginPage({540_text});
  const Cell rows = AddRows(HighCount(kMostRows),
                            {{544_text, 16, kInputType, kComboBox},
                             {355_text, 17, kName, kEdit, kNameField},
                             {295_text, 15, kUnit, kEdit, kUnitField},
                             {542_text, 18, kInputZero, kEdit, {.limit = 7, .number = true}},
                             {543_text, 18, kInputFullScale, kEdit, {.limit = 7, .number = true}},
                             {736_text, 16, kDecimals, kComboBox}});
  for (int i = 0; i < HighCount(kMostRows); ++i) {
    const XmlNode& input = Entry(L"inputs", L"input", i);
    FillRanges(kInputType + i, input);
    ShowLabels(*this, i, input);
    SetDlgItemText(kInputZero + i, NumberText(Number(input, L"zero"), 0));
    SetDlgItemText(kInputFullScale + i, NumberText(Number(input, L"fullScale"), 0));
    FillList(kDecimals + i, {L"0", L"1", L"2", L"3", L"4", L"5", L"6"}, Number(input, L"decimals"));
  }
  EndPage({rows, kWidth});
  AddAnalogOutputs(L"outputs", LowCount(kMostAnalogOutputs),
                   {542_text, 543_text, 550_text, 552_text, 553_text}, true);
}

bool Analog::IsInputValid(int input) {
  constexpr int kLargest = 999'999;
  const Words head(560_text, input + 1);
  const NumberField zero(*this, kInputZero + input), full(*this, kInputFullScale + input);
  if (!IsValidNumber(zero.text.Text(), 0)) return RefuseRow(zero.id, head, 550_text, 34398_text);
  if (!IsValidNumber(full.text.Text(), 0)) return RefuseRow(full.id, head, 552_text, 34398_text);
  if (full.value < zero.value) return RefuseRow(full.id, head, 553_text);
  if (std::abs(zero.value) > kLargest) {
    return RefuseRow(zero.id, head, 550_text,
                     QDFormat(Words(34399_text).text.Text(), NumberText(-kLargest, 0, false),
                              NumberText(kLargest, 0, false)));
  }
  return full.value <= kLargest ||
         RefuseRow(full.id, head, 552_text,
                   QDFormat(Words(32255_text).text.Text(), -kLargest, kLargest));
}

bool Analog::IsValid() {
  for (int i = 0; i < HighCount(kMostRows); ++i) {
    XmlNode* const input = TouchedEntry(
        L"inputs", L"input", i, {kInputType, kName, kUnit, kInputZero, kInputFullScale, kDecimals});
    if (!input) continue;
    if (!IsInputValid(i)) return false;
    TakeLabels(*this, i, *input);
    input->SetValue(L"type", Selection(kInputType + i));
    input->SetValue(L"zero", static_cast<int>(NumberField(*this, kInputZero + i).value));
    input->SetValue(L"fullScale", static_cast<int>(NumberField(*this, kInputFullScale + i).value));
    input->SetValue(L"decimals", Selection(kDecimals + i));
  }
  return TakeAnalogOutputs();
}

void QDDeviceSlotAnalogDigitalCfgArvel::AddPages() {
  AddDigitalOutputs(L"outputsDigital", HighCount(kMostRows));
  AddAnalogOutputs(L"outputsAnalog", LowCount(kMostAnalogOutputs),
                   {34462_text, 34463_text, 34464_text, 34465_text, 34466_text}, false);
}

Memory::QDDeviceSlotMemoryCfgArvel(const OptionsCall& call, int slot) : CardDialog(call, slot) {
  OnClick(kChoose, &Memory::OnSelectVariables);
  OnClick(kFormat, &Memory::OnFormatMemory);
}

void Memory::AddPages() {
  enum { kStateBox = 7310, kVariablesBox };
  constexpr Control kControls[] = {
      {kStateBox, kGroupBox, Text(34400)},
      {FromTo(kStatus, kFree), kLabel},
      {kVariablesBox, kGroupBox, Text(34413)},
      {kCount, kLabel},
      {kChoose, kImageButton, Text(196), {.image = 1019}},
      {kFormat, kImageButton, Text(34414), {.image = 1694}},
  };
  constexpr int kStatusTexts[] = {34401_text, 34402_text, 34403_text, 34405_text, 34404_text};
  constexpr int kOwnWidth = 480;
  BeginPage({});
  Add(kControls);
  const XmlNode& card = *Root().Node(L"cardSD");
  const int status = Number(card, L"status");
  ShowLine(kStatus, 32238_text,
           status < std::ssize(kStatusTexts) ? kStatusTexts[status] : 34405_text);
  ShowLine(kSize, 699_text, QDFormat(L"%d MB", Number(card, L"size")));
  ShowLine(kFree, 34406_text, NumberText(Number(card, L"free") / 100.0, 2) += L" %");
  for (const XmlNode* variable : Root().Node(L"variables")->Childs()) {
    recorded_.push_back(variable->Value());
  }
  chosen_ = recorded_;
  ShowCount();
  const Cell state =
      Row{Sized(60, Column{Put(kStatus), Put(kSize), Put(kFree)}), Column{50, Put(kFormat), 50}};
  EndPage({Column{Box(kStateBox, {state}),
                  Box(kVariablesBox, {Put(kCount), Row{25, Put(kChoose), 25}})},
           kOwnWidth});
}

void Memory::ShowLine(int id, int caption, const Words& value) {
  SetDlgItemText(id, QDFormat(L"%s: %s", Words(caption).text, value.text));
}

void Memory::ShowCount() {
  SetDlgItemText(kCount, QDFormat(L"%s: %d", Words(34412_text).text, chosen_.size()));
}

void Memory::OnSelectVariables() {
  const int most = ReadInt(Root().Value(L"maxVariables", L"399"));
  CDlgSelectVarArvel({this, analyser_, chosen_, kFlagStandard, most}, false).DoModal();
  ShowCount();
  XmlNode& variables = *Root().Node(L"variables");
  variables.Reset();
  // Another order is no change.
  for (const QDWString& name :
       std::ranges::is_permutation(chosen_, recorded_) ? recorded_ : chosen_) {
    variables.NewChild(L"variable")->SetValue(name);
  }
}

void Memory::OnFormatMemory() {
  Reset({34415_text, 34417_text, 34418_text}, [this] {
    const bool done = WaitBehind(this, Words(34416_text).text, [this](QDProgress&) {
      return analyser_.SendDeviceFormatMemory();
    });
    if (done) ShowLine(kFree, 34406_text, L"100.00 %");
    return done;
  });
}
