#include "deviceconfig/device_form.h"

#include <algorithm>

#include "deviceconfig/advanced_dialog.h"
#include "driversupport/converter_setup.h"
#include "driversupport/driver.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/hex.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/progress_dialogs.h"

using namespace driver_type;
using namespace ui;

namespace {

constexpr int kHighestPort = 65535;

int IdOf(const FormRow& row) { return row.control.ids.first; }

Cell CellOf(const FormRow& row) {
  return row.label ? LabelAbove(row.label, IdOf(row)) : Put(IdOf(row));
}

Cell SideBySide(const FormRow& left, const FormRow& right) {
  if (!left.label || right.label) return Row{CellOf(left), CellOf(right)};
  return Row{Sized(40, CellOf(left)), Column{kTextHeightGap, CellOf(right)}};
}

QDWString HexDigits(int number, int count) { return QDFormat(L"%08X", number).Right(count); }

bool IsNetworkConnection(const QDWString& type) {
  constexpr const wchar_t* kTypes[] = {kComModbusTcp,  kComParking,   kComTcp,
                                       kComTcpJandor,  kComUdp,       kComGenericModbusTcp,
                                       kComGenericTcp, kComGenericUdp};
  return std::ranges::any_of(kTypes, [&](const wchar_t* each) { return type == each; });
}

}  // namespace

FormControls::FormControls(const Form& form) : rows(form.rows.begin(), form.rows.end()) {
  for (FormRow& row : rows) {
    if (row.hexadecimal) row.control.traits.digits = false;
    if (row.label) controls.push_back({row.label, kLabel, row.label_text});
    controls.push_back(row.control);
  }
  controls.push_back({IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}});
  controls.push_back({IDCANCEL, kImageButton, Text(312), {.image = 72}});
}

Template FormControls::Table(int width) const {
  Template table({width, 150}, kFixedFrame);
  table.controls = controls.data();
  table.count = controls.size();
  return table;
}

QDDeviceForm::QDDeviceForm(const Form& form, CWnd* parent, XmlNode* node, const XmlNode* system)
    : FormControls(form),
      CDialog(FormControls::Table(form.width), parent),
      node_(node),
      system_(system),
      modifying_(!node->Value(L"Name").IsEmpty()) {
  if (const int button = ButtonId(AdvancedButton(0))) OnClick(button, &QDDeviceForm::OnAdvancedCfg);
  for (const FormRow& row : rows) {
    if (row.hexadecimal) OnChange(IdOf(row), &QDDeviceForm::KeepHexadecimalDigits);
  }
}

void QDDeviceForm::MakeHexadecimal(const wchar_t* key, int digits) {
  FormRow& row = rows[Find(key) - rows.data()];
  row.hexadecimal = true;
  row.control.traits = {.limit = digits};
  for (Control& control : controls) {
    if (control.ids.first == IdOf(row)) control = row.control;
  }
  OnChange(IdOf(row), &QDDeviceForm::KeepHexadecimalDigits);
}

int QDDeviceForm::ButtonId(const FormRow& button) const {
  for (const FormRow& row : rows) {
    if (row.control.text.number == button.control.text.number) return IdOf(row);
  }
  return 0;
}

const FormRow* QDDeviceForm::Find(const wchar_t* key) const {
  for (const FormRow& row : rows) {
    if (row.key && std::wstring_view(row.key) == key) return &row;
  }
  return nullptr;
}

bool QDDeviceForm::OnInitDialog() {
  SetWindowText(WithTypeName(modifying_ ? 531_text : 530_text));
  for (const FormRow& row : rows) {
    if (row.key) SetDlgItemText(IdOf(row), Shown(row));
  }
  if (const FormRow* station = Find(L"StNum")) {
    Item<CEdit>(IdOf(*station)).SetReadOnly(IsStationFixed());
  }
  Layout();
  return true;
}

QDWString QDDeviceForm::Shown(const FormRow& row) const {
  const std::wstring_view key(row.key);
  QDWString fallback = row.fallback;
  if (key == L"StNum") fallback = QDFormat(L"%d", QDDriver::MinStNum(Type()));
  if (key == L"Socket") fallback = SpeaksModbusTcp(*node_) ? L"502" : L"10001";
  if (key == L"SocketCfg") fallback = QDFormat(L"%d", QDCarvix::kUsualPort);
  const QDWString text = node_->Value(row.key, fallback);
  return row.hexadecimal ? HexDigits(ReadInt(text), row.control.traits.limit) : text;
}

bool QDDeviceForm::IsStationFixed() const {
  return QDDriver::MaxStNum(Type()) <= QDDriver::MinStNum(Type());
}

Cell QDDeviceForm::Cells() const {
  std::vector<Cell> cells;
  for (size_t i = 0; i < rows.size(); ++i) {
    const FormRow& row = rows[i];
    if (row.place == FormRow::kBeside) {
      cells.back() = SideBySide(rows[i - 1], row);
    } else {
      cells.push_back(row.place == FormRow::kHalf ? Row{CellOf(row), kSmallGap, 50} : CellOf(row));
    }
  }
  return Column(std::move(cells));
}

void QDDeviceForm::Layout() { Arrange(*this, Column{Cells(), OkCancel()}); }

QDWString QDDeviceForm::Type() const { return DriverTypeOf(*node_); }

QDWString QDDeviceForm::WithTypeName(int text_id) const {
  return QDFormat(QDLoadString(text_id), QDMeridaneSetup::Get().DriverName(Type()));
}

QDWString QDDeviceForm::Typed(const wchar_t* key) const {
  const FormRow* row = Find(key);
  if (!row) return {};
  const QDWString text = GetDlgItemText(IdOf(*row));
  return row->hexadecimal ? QDFormat(L"%d", HtoL(text.Text(), text.GetLength())) : text;
}

int QDDeviceForm::TypedNumber(const wchar_t* key) const { return ReadInt(Typed(key)); }

void QDDeviceForm::SetTyped(const wchar_t* key, const wchar_t* text) {
  SetDlgItemText(IdOf(*Find(key)), text);
}

bool QDDeviceForm::IsTypedAsStored(const wchar_t* key) const {
  return Typed(key) == node_->Value(key);
}

void QDDeviceForm::ShowRow(int id, bool show) {
  ShowDlgItem(id, show);
  for (const FormRow& row : rows) {
    if (IdOf(row) == id && row.label) ShowDlgItem(row.label, show);
  }
}

void QDDeviceForm::EnableRow(int id, bool enable) {
  EnableDlgItem(id, enable);
  for (const FormRow& row : rows) {
    if (IdOf(row) == id && row.label) EnableDlgItem(row.label, enable);
  }
}

void QDDeviceForm::KeepHexadecimalDigits(int id) {
  CEdit& edit = Item<CEdit>(id);
  const QDWString text = edit.GetWindowText();
  int caret = 0;
  int end = 0;
  edit.GetSel(caret, end);
  QDWString digits;
  for (const wchar_t unit : text.View()) {
    const wchar_t upper = ToUpperUnit(unit);
    if (IsDigitUnit(upper) || (upper >= 'A' && upper <= 'F')) {
      digits += upper;
    } else {
      caret = std::max(caret - 1, 0);
    }
  }
  if (digits == text) return;
  edit.SetWindowText(digits);
  edit.SetSel(caret, caret);
}

void QDDeviceForm::OnAdvancedCfg() {
  if (!before_advanced_.IsOK()) before_advanced_ = XmlDocument(*node_);
  QDDlgConnectionAdvancedCfg(this, node_).DoModal();
}

void QDDeviceForm::OnCancel() {
  if (before_advanced_.IsOK()) {
    for (const wchar_t* key : QDDlgConnectionAdvancedCfg::kKeys) {
      const XmlNode* value = before_advanced_.Node(key);
      value ? node_->SetValue(key, value->Value()) : void(node_->Erase(key));
    }
  }
  CDialog::OnCancel();
}

void QDDeviceForm::OnOK() {
  UpdateData();
  if (!IsValid()) return;
  if (!HasChanged()) return OnCancel();
  if (!Verify()) return;
  Store();
  EndDialog(IDOK);
}

void QDDeviceForm::Store() {
  for (const FormRow& row : rows) {
    if (row.key) node_->SetValue(row.key, Typed(row.key));
  }
}

bool QDDeviceForm::Refuse(const wchar_t* key, const wchar_t* text) {
  RefuseField(IdOf(*Find(key)), text);
  return false;
}

bool QDDeviceForm::Require(bool good, const wchar_t* key, int text_id) {
  return good || Refuse(key, WithTypeName(text_id));
}

bool QDDeviceForm::CheckName() {
  const QDWString name = Typed(L"Name");
  return Require(!name.IsEmpty(), L"Name", 359_text) &&
         Require(IsValidId(name, true), L"Name", 32764_text) &&
         Require(HasPairedBrackets(name.View()), L"Name", 64755_text);
}

bool QDDeviceForm::CheckNameIsFree() {
  const QDWString name = Typed(L"Name");
  const bool is_own = CompareNoCase(name, node_->Value(L"Name")) == 0;
  return Require(is_own || IsNameAllowed(name, system_), L"Name", 360_text);
}

bool QDDeviceForm::CheckStation() {
  const int station = TypedNumber(L"StNum");
  const int lowest = QDDriver::MinStNum(Type());
  const int highest = QDDriver::MaxStNum(Type());
  if (station >= lowest && station <= highest) return true;
  const FormRow& row = *Find(L"StNum");
  if (!row.hexadecimal) return Refuse(L"StNum", QDFormat(QDLoadString(529), lowest, highest));
  const int digits = row.control.traits.limit;
  return Refuse(L"StNum", QDFormat(QDLoadString(33969), HexDigits(lowest, digits).Text(),
                                   HexDigits(highest, digits).Text()));
}

bool QDDeviceForm::CheckSerialPort() {
  return Require(TypedNumber(L"Port") > 0, L"Port", 364_text);
}

bool QDDeviceForm::CheckSerialPortIsFree() {
  const auto holds_it = [&](const XmlNode* other) {
    return (HasSerialPort(*other) || DriverTypeOf(*other) == Type()) &&
           other->Value(L"Id") != node_->Value(L"Id") &&
           HasNumber(*other, L"Port", TypedNumber(L"Port"));
  };
  return Require(std::ranges::none_of(ChildrenAt(system_, L""), holds_it), L"Port", 34520_text);
}

bool QDDeviceForm::CheckAddress() {
  const auto is_port = [this](const wchar_t* key) {
    return !Find(key) || (TypedNumber(key) > 0 && TypedNumber(key) <= kHighestPort);
  };
  return Require(!Typed(L"Address").IsEmpty(), L"Address", 873_text) &&
         Require(is_port(L"Socket"), L"Socket", 366_text) &&
         Require(is_port(L"SocketCfg"), L"SocketCfg", 32918_text);
}

bool QDDeviceForm::CheckAddressIsFree() {
  const auto holds_it = [&](const XmlNode* other) {
    const QDWString type = DriverTypeOf(*other);
    return (IsNetworkConnection(type) || type == Type()) &&
           other->Value(L"Id") != node_->Value(L"Id") &&
           other->Value(L"Address") == Typed(L"Address") &&
           HasNumber(*other, L"Socket", TypedNumber(L"Socket"));
  };
  return Require(std::ranges::none_of(ChildrenAt(system_, L""), holds_it), L"Address", 33941_text);
}

XmlDocument QDDeviceForm::ProbeNode() const {
  XmlDocument probe(*node_);
  if (!modifying_) {
    probe.Root()->SetValue(L"Name", Typed(L"Name"));  // a driver without a name refuses its node
    probe.Root()->SetValue(L"StNum", Typed(L"StNum"));
  }
  return probe;
}

XmlDocument QDDeviceForm::TrialNode(std::initializer_list<const wchar_t*> keys) const {
  XmlDocument trial;
  trial.Create(L"Device");
  trial.Root()->SetValue(L"Driver", Type());
  for (const wchar_t* key : keys) trial.Root()->SetValue(key, Typed(key));
  return trial;
}

bool QDDeviceForm::RunSearch(bool can_cancel, const QDJob& search) {
  CDlgProgress dialog(this);
  dialog.Setup(QDLoadString(modifying_ ? 664_text : 600_text), QDLoadString(601),
               QDLoadString(32037), can_cancel);
  dialog.SetButtonText(QDLoadString(312));
  // A cancel that comes too late must not hide that the device has taken its new number.
  bool found = false;
  RunJob(dialog, [&](QDProgress& progress) { return found = search(progress); });
  return found;
}

bool QDDeviceForm::AskToKeep() {
  return modifying_ ? Confirm(this, 581) : AskWithHints(QDLoadString(375));
}

bool QDDeviceForm::AskWithHints(const wchar_t* question) {
  QDWString text = QDFormat(L"%s\n\n%s", question, QDLoadString(33851).Text());
  for (const int hint : {33852_text, 33853_text, 33854_text, 33893_text}) {
    (text += L"\n\t- ") += QDLoadString(hint);
  }
  return Confirm(this, text);
}
