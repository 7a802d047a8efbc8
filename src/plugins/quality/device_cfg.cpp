#include "plugins/quality/device_cfg.h"

#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "xmlsupport/creator_view.h"

using namespace ui;
using File = QDJandorSetupFile;
using enum QDDeviceCfgQuality::Field;

struct QDDeviceCfgQuality::NumberField {
  enum Needs { kNothing, kCurrents, kWindFarmBlock };

  Field id;
  int name;
  const wchar_t* unit;
  int (File::*read)() const;
  void (File::*write)(int);
  int scale;  // from what users see to what the file holds
  double least, most;
  int length;
  Needs needs = kNothing;

  int Decimals() const { return scale == 100 ? 2 : scale == 10 ? 1 : 0; }
};

namespace {

using NumberField = QDDeviceCfgQuality::NumberField;
using enum NumberField::Needs;

// In the order in which they are checked.
// clang-format off
constexpr NumberField kNumbers[] = {
    // id, name, unit, accessors, scale, range, length
    {kPeriod, 174_text, L"", &File::Period, &File::SetPeriod, 60, 1, 120, 3},
    {kPrimaryVoltage, 33037_text, L"", &File::PrimaryVoltage, &File::SetPrimaryVoltage,
     1, 1, 500'000, 6},
    {kSecondaryVoltage, 33038_text, L"", &File::SecondaryVoltage, &File::SetSecondaryVoltage,
     10, 1, 999.9, 5},
    {kPrimaryCurrent, 33039_text, L"", &File::PrimaryCurrent, &File::SetPrimaryCurrent,
     1, 1, 10'000, 5, kCurrents},
    {kSecondaryCurrent, 33040_text, L"", &File::SecondaryCurrent, &File::SetSecondaryCurrent,
     1, 1, 5, 1, kCurrents},
    {kNominalVoltage, 33043_text, L" (V)", &File::NominalVoltage, &File::SetNominalVoltage,
     100, 50, 500, 6},
    {kNominalFrequency, 33044_text, L" (Hz)", &File::NominalHz, &File::SetNominalHz,
     10, 50, 60, 4},
    {kNominalCurrent, 34522_text, L" (mA)", &File::NominalCurrent, &File::SetNominalCurrent,
     1, 1, 20'000'000, 8, kWindFarmBlock},
    {kNominalPower, 34523_text, L" (W)", &File::NominalPower, &File::SetNominalPower,
     1, 1, 2'000'000'000, 10, kWindFarmBlock},
    {kOverVoltage, 33046_text, L" (%)", &File::ThresholdOverVoltage, &File::SetThresholdOverVoltage,
     10, 100, 150, 5},
    {kSag, 33047_text, L" (%)", &File::ThresholdSag, &File::SetThresholdSag, 10, 50, 97, 4},
    {kInterruption, 33048_text, L" (%)",
     &File::ThresholdInterruption, &File::SetThresholdInterruption, 10, 1, 20, 4},
    {kOverVoltageHysteresis, 33049_text, L" (%)",
     &File::HysteresisOverVoltage, &File::SetHysteresisOverVoltage, 10, 0, 5, 3},
    {kSagHysteresis, 33050_text, L" (%)", &File::HysteresisSag, &File::SetHysteresisSag,
     10, 0, 5, 3},
    {kInterruptionHysteresis, 33051_text, L" (%)",
     &File::HysteresisInterruption, &File::SetHysteresisInterruption, 10, 0, 5, 3},
    {kLowestFrequency, 34498_text, L" (Hz)", &File::HzMinimum, &File::SetHzMinimum,
     100, 0, 99, 5, kWindFarmBlock},
    {kHighestFrequency, 34499_text, L" (Hz)", &File::HzMaximum, &File::SetHzMaximum,
     100, 0, 99, 5, kWindFarmBlock},
};
// clang-format on
// The nominal voltage of an analyser that is built for 690 V.
constexpr std::pair<double, double> kRangeAt690 = {621, 759};

constexpr struct {
  QDDeviceCfgQuality::Field id;
  int name;
  std::string (File::*read)() const;
  void (File::*write)(std::string_view);
  int bytes;
} kTexts[] = {
    {kMeasurePoint, 33052_text, &File::MeasurePoint, &File::SetMeasurePoint, 8},
    {kCommentary, 33053_text, &File::Commentary, &File::SetCommentary, 16},
};

constexpr int kWidth = 760;

const NumberField& NumberOf(int id) { return *std::ranges::find(kNumbers, id, &NumberField::id); }

// Without the spaces that fill its field up.
QDWString ShownText(std::string stored) {
  stored.erase(stored.find_last_not_of(' ') + 1);
  return QDWString(Utf8ToWide(stored));
}

}  // namespace

QDDeviceCfgQuality::QDDeviceCfgQuality(const OptionsCall& call)
    : DeviceSetupDialog(call),
      analyser_(static_cast<QDQualityAnalyser&>(call.device)),
      reading_(*this, AnalyserPasswordFields::kReading),
      writing_(*this, AnalyserPasswordFields::kWriting) {
  saves_node_ = false;
  OnClick(AnalyserPasswordFields::kReading.enabled_box, &QDDeviceCfgQuality::OnReadEnabled);
  OnClick(AnalyserPasswordFields::kWriting.enabled_box, &QDDeviceCfgQuality::OnWriteEnabled);
}

bool QDDeviceCfgQuality::ReadConfiguration() {
  if (!analyser_.GetDeviceCfg(cfg_)) return false;
  read_ = cfg_.SetupFile();
  reading_.SetStored(cfg_.ReadPwd());
  writing_.SetStored(cfg_.WritePwd());
  return true;
}

void QDDeviceCfgQuality::AddPages() {
  BeginPage({});
  const Cell information =
      AddInformation({cfg_.StNum(), cfg_.Id(), TypeName(), ShownText(read_.Version()),
                      ShownText(read_.SerialNumber())});
  EndPage({Column{Row{information, AddPasswords()}, Row{AddGeneral(), AddQuality()}}, kWidth});
}

Cell QDDeviceCfgQuality::AddPasswords() {
  const int box = Add(kGroupBox, 291_text);
  for (AnalyserPasswordFields* fields : {&reading_, &writing_}) {
    Add(fields->Controls());
    fields->Show();
  }
  return Box(box, {Row{reading_.Layout(), writing_.Layout()}});
}

Cell QDDeviceCfgQuality::AddGeneral() {
  const int box = Add(kGroupBox, 32175_text);
  std::vector<Cell> lines{Row{AddNumber(kPeriod), kSmallGap, 50}};
  AddNumbers(lines, kPrimaryVoltage, kSecondaryVoltage);
  AddNumbers(lines, kPrimaryCurrent, kSecondaryCurrent);
  AddNumbers(lines, kNominalVoltage, kNominalFrequency);
  AddNumbers(lines, kNominalCurrent, kNominalPower);
  lines.push_back(
      Row{AddChoice(kThreePhase, 33054_text, 33055_text, 33056_text, read_.Circuit() == 1),
          AddChoice(kTriangle, 357_text, 33057_text, 33058_text, read_.Connection() != 0)});
  return Box(box, {Column(std::move(lines))});
}

Cell QDDeviceCfgQuality::AddQuality() {
  const int box = Add(kGroupBox, 33045_text);
  std::vector<Cell> texts;
  for (const auto& text : kTexts) {
    texts.push_back(
        AddEdit(text.id, text.name, {.limit = text.bytes}, ShownText((read_.*text.read)())));
  }
  std::vector<Cell> lines{Row(std::move(texts))};
  AddNumbers(lines, kOverVoltage, kOverVoltageHysteresis);
  AddNumbers(lines, kSag, kSagHysteresis);
  AddNumbers(lines, kInterruption, kInterruptionHysteresis);
  AddNumbers(lines, kLowestFrequency, kHighestFrequency);
  return Box(box, {Column(std::move(lines))});
}

bool QDDeviceCfgQuality::Has(const NumberField& field) const {
  if (field.needs == kCurrents) return FindVariable(analyser_, L"AI1").has_value();
  return field.needs != kWindFarmBlock || read_.HasWindFarmBlock();
}

void QDDeviceCfgQuality::AddNumbers(std::vector<Cell>& lines, Field left, Field right) {
  if (Has(NumberOf(left))) lines.push_back(Row{AddNumber(left), AddNumber(right)});
}

Cell QDDeviceCfgQuality::AddNumber(Field id) {
  const NumberField& field = NumberOf(id);
  const QDWString text =
      NumberText(static_cast<double>((read_.*field.read)()) / field.scale, -field.Decimals());
  return AddEdit(id, Words(field.name).text += field.unit, {.limit = field.length, .number = true},
                 text);
}

Cell QDDeviceCfgQuality::AddEdit(Field id, const Words& label, const Traits& traits,
                                 const QDWString& text) {
  const Control pair[] = {{id - 1, kLabel, label.text.Text()}, {id, kEdit, {}, traits}};
  Add(pair);
  SetDlgItemText(id, text);
  return LabelAbove(id - 1, id);
}

Cell QDDeviceCfgQuality::AddChoice(Field first, int name, int first_text, int second_text,
                                   int shown) {
  const Control controls[] = {{first - 1, kLabel, Text(name)},
                              {first, kRadioButton, Text(first_text), {.group = true}},
                              {first + 1, kRadioButton, Text(second_text)}};
  Add(controls);
  CheckRadio(first, shown);
  return Column{Put(first - 1), kHalfSmallGap, Put(first), kHalfSmallGap, Put(first + 1)};
}

double QDDeviceCfgQuality::Number(Field id) const { return ReadUserNumber(GetDlgItemText(id)); }

bool QDDeviceCfgQuality::Refuse(Field id, int name, const Words& complaint) {
  return DeviceSetupDialog::Refuse(
      id, QDFormat(L"%s\n\n%s", Words(name).text.Text(), complaint.text.Text()));
}

bool QDDeviceCfgQuality::CheckNumber(const NumberField& field) {
  const QDWString text = GetDlgItemText(field.id);
  if (text.IsEmpty()) return Refuse(field.id, field.name, 32254_text);
  if (!IsValidNumber(text.Text(), field.Decimals())) {
    return Refuse(field.id, field.name, {551_text, field.Decimals()});
  }
  const auto [least, most] = field.id == kNominalVoltage && analyser_.HasVnom690()
                                 ? kRangeAt690
                                 : std::pair(field.least, field.most);
  if (Number(field.id) >= least && Number(field.id) <= most) return true;
  return Refuse(
      field.id, field.name,
      QDFormat(Words(32926_text).text.Text(), static_cast<int>(least), static_cast<int>(most)));
}

bool QDDeviceCfgQuality::IsValid() {
  if (!reading_.Check() || !writing_.Check()) return false;
  for (const NumberField& field : kNumbers) {
    if (IsTouched(field.id) && !CheckNumber(field)) return false;
  }
  if (read_.HasWindFarmBlock() && (IsTouched(kLowestFrequency) || IsTouched(kHighestFrequency)) &&
      Number(kHighestFrequency) < Number(kLowestFrequency)) {
    return Refuse(kLowestFrequency, 34498_text, 34500_text);
  }
  for (const auto& text : kTexts) {
    if (IsTouched(text.id) && std::ssize(WideToUtf8(GetDlgItemText(text.id).View())) > text.bytes) {
      return Refuse(text.id, text.name, {62850_text, text.bytes});
    }
  }
  return true;
}

DeviceSetupDialog::Change QDDeviceCfgQuality::IsModified() {
  // The analyser may have taken what a failed write has sent.
  cfg_.PasswordChanged((HasFailed() && cfg_.PasswordChanged()) || reading_.IsModified() ||
                       writing_.IsModified());
  cfg_.SetupFileChanged((HasFailed() && cfg_.SetupFileChanged()) ||
                        EditedSetup().Bytes() != read_.Bytes());
  return cfg_.PasswordChanged() || cfg_.SetupFileChanged() ? kInstrumentChange : kNoChange;
}

bool QDDeviceCfgQuality::MayWrite() {
  const bool agreed = !cfg_.SetupFileChanged() || Confirm(this, 33083_text);
  return agreed && writing_.Ask(this);
}

File QDDeviceCfgQuality::EditedSetup() const {
  File file = read_;
  for (const NumberField& field : kNumbers) {
    if (IsTouched(field.id)) (file.*field.write)(roundi(Number(field.id) * field.scale));
  }
  for (const auto& text : kTexts) {
    if (IsTouched(text.id)) (file.*text.write)(WideToUtf8(GetDlgItemText(text.id).View()));
  }
  if (IsTouched(kThreePhase)) file.SetCircuit(GetCheckedRadio(kThreePhase));
  if (IsTouched(kTriangle)) file.SetConnection(GetCheckedRadio(kTriangle));
  return file;
}

bool QDDeviceCfgQuality::WriteConfiguration() {
  cfg_.SetReadPwd(reading_.Password().c_str());
  cfg_.SetWritePwd(writing_.Password().c_str());
  cfg_.SetupFile() = EditedSetup();
  return analyser_.SetDeviceCfg(cfg_);
}
