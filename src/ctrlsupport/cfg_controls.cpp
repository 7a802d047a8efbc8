#include "ctrlsupport/cfg_controls.h"

#include <cmath>

#include "ctrlsupport/buttons.h"
#include "driversupport/variable_names.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/xml/xml_nodes.h"
#include "xmlsupport/password_form.h"

namespace {

template <typename Control>
bool Is(const QDCtrlBase& part) {
  return dynamic_cast<const Control*>(&part) != nullptr;
}
constexpr auto kEdit = &Is<QDCtrlEdit>, kSelector = &Is<QDCtrlComboBox>, kLabel = &Is<QDCtrlLabel>,
               kBox = &Is<QDCtrlCheck>, kResetButton = &Is<QDCtrlResetMaximeter>;

using Role = QDCtrlCfg::Role;
using enum QDCtrlCfg::Form;

constexpr Role kAlarmRoles[] = {
    {L"variable", kSelector, kNumber},      {L"maximum", kEdit, kScaled},
    {L"minimum", kEdit, kScaled},           {L"delay", kEdit, kNumber},
    {L"delayOff", kEdit, kNumber},          {L"maximumLabel", kLabel, kUnwritten},
    {L"minimumLabel", kLabel, kUnwritten},  {L"delayLabel", kLabel, kUnwritten},
    {L"delayOffLabel", kLabel, kUnwritten},
};
constexpr Role kAnalogInputRoles[] = {
    {L"description", kEdit, kText, 0, L"variable"},
    {L"unit", kEdit, kText},
    {L"decimalPoint", kSelector, kNumber, 1},
    {L"zero", kEdit, kScaled},
    {L"fullScale", kEdit, kScaled},
    {L"type", kSelector, kNumber},
};
constexpr Role kAnalogOutputRoles[] = {
    {L"description", kEdit, kText},    {L"unit", kEdit, kText},
    {L"variable", kSelector, kNumber}, {L"zero", kEdit, kScaled},
    {L"fullScale", kEdit, kScaled},    {L"type", kSelector, kNumber},
};
constexpr Role kPulseInputRoles[] = {
    {L"description", kEdit, kText},   {L"unit", kEdit, kText, 1},
    {L"factor", kEdit, kNumber, 1},   {L"type", kSelector, kNumber},
    {L"time", kSelector, kNumber, 1},
};
constexpr Role kMaximeterRoles[] = {
    {L"period", kEdit, kNumber},
    {L"window", kSelector, kNumber},
    {L"unit", kSelector, kNumber},
    {L"reset", kResetButton, kUnwritten},
};
constexpr Role kRatioRoles[] = {
    {L"primaryVoltage", kEdit, kNumber},
    {L"secondaryVoltage", kEdit, kNumber},
    {L"primaryCurrent", kEdit, kNumber},
    {L"secondaryCurrent", kEdit, kNumber},
};
constexpr Role kPasswordRoles[] = {
    {L"check", kBox, kNumber},
    {L"pwd1", kEdit, kText},
    {L"pwd2", kEdit, kText},
};

constexpr QDCtrlCfg::Scheme kAlarm = {L"alarmCfg", kAlarmRoles, L"variable", false},
                            kAnalogInput = {L"analogInputCfg", kAnalogInputRoles, L"decimalPoint",
                                            false},
                            kAnalogOutput = {L"analogOutputCfg", kAnalogOutputRoles, L"variable",
                                             false},
                            kPulseInput = {L"QuorvInputCfg", kPulseInputRoles, L"type", true},
                            kMaximeter = {L"maximeterCfg", kMaximeterRoles, L"unit", true},
                            kRatios = {L"transformationRelationCfg", kRatioRoles, nullptr, false},
                            kPassword = {L"passwordCfg", kPasswordRoles, L"check", true};

struct SplitId {
  explicit SplitId(const wchar_t* id) {
    SplitFilterDriverVariable(id, filter, parameter, device, variable);
  }
  QDWString filter, parameter, device, variable;
};

double NumberOr(const XmlNode* node, double missing) {
  return node ? ReadDouble(node->Value()) : missing;
}

}  // namespace

void QDCtrlCfg::ParseXml(const XmlNode& element, QDCtrlBase*) {
  inner_layout_ = AddLayout(element, this);
  BindParts();
  // Without a watched part, the parts are as the document has them.
  if (scheme_.watched) EnableWrittenParts();
  Prepare(element);
  if (scheme_.watched && Part(scheme_.watched)) Watched().on_choice = [this] { ApplyRule(); };
  ApplyRuleIfWatched();
}

void QDCtrlCfg::BindParts() {
  parts_.assign(scheme_.roles.size(), nullptr);
  const SplitId own(Id());
  for (QDCtrlBase* control : Childs()) {
    const SplitId id(control->Id());
    if (id.filter != own.filter || id.device != own.device) continue;
    for (size_t i = 0; i < parts_.size(); ++i) {
      const Role& role = scheme_.roles[i];
      const bool is_named =
          id.variable == role.name || (role.other_name && id.variable == role.other_name);
      if (is_named && role.fits(*control)) parts_[i] = control;
    }
  }
}

void QDCtrlCfg::Layout(const RECT& client) {
  RECT room = client;
  room.Inflate(-1, -1);
  if (inner_layout_) inner_layout_->MoveWindow(room);
}

QDCtrlBase* QDCtrlCfg::Part(std::wstring_view role) const {
  return parts_[std::ranges::find(scheme_.roles, role, &Role::name) - scheme_.roles.begin()];
}

void QDCtrlCfg::EnableParts(std::initializer_list<const wchar_t*> roles, bool enable) {
  for (const wchar_t* role : roles) {
    if (QDCtrlBase* part = Part(role)) part->Enable(enable);
  }
}

void QDCtrlCfg::EnableWrittenParts() {
  for (const Role& role : scheme_.roles) {
    if (role.form != kUnwritten) EnableParts({role.name}, IsWindowEnabled());
  }
}

void QDCtrlCfg::Enable(bool enable) {
  EnableWindow(enable);
  EnableWrittenParts();
  if (enable && scheme_.rule_follows_enabling) ApplyRuleIfWatched();
}

void QDCtrlCfg::ApplyRuleIfWatched() {
  if (scheme_.watched && Part(scheme_.watched)) ApplyRule();
}

bool QDCtrlCfg::PartsChanged() const {
  return std::ranges::any_of(parts_, [](QDCtrlBase* part) { return part && part->IsChanged(); });
}

bool QDCtrlCfg::PartsAreValid() {
  std::vector<Role> roles(scheme_.roles.begin(), scheme_.roles.end());
  std::ranges::stable_sort(roles, {}, &Role::checked);
  return std::ranges::all_of(
      roles, [this](const Role& role) { return !Part(role.name) || Part(role.name)->IsValid(); });
}

bool QDCtrlCfg::IsValid() { return !PartsChanged() || (PartsAreValid() && FitTogether()); }

void QDCtrlCfg::CreateXml(XmlNode& result) {
  if (!PartsChanged()) return;
  XmlNode& element = *result.NewChild(scheme_.result);
  element.SetValue(L"id", Id().Text());
  for (const Role& role : scheme_.roles) {
    const QDCtrlBase* part = Part(role.name);
    if (!part || !part->IsWindowEnabled() || role.form == kUnwritten) continue;
    const double factor = role.form == kScaled ? Factor() : 1;
    AppendValue(element, L"variable", part->Id(),
                role.form == kText ? Edit(role.name)->ValueText()
                                   : ResultNumber(part->NumericValue() * factor));
  }
}

const XmlNode* QDCtrlCfg::SelectedData(const wchar_t* name) const {
  const auto* selector = dynamic_cast<QDCtrlComboBox*>(Part(scheme_.watched));
  return selector ? selector->SelectedData(name) : nullptr;
}

double QDCtrlCfg::Factor() const {
  const double factor = NumberOr(SelectedData(L"factor"), 1);
  return factor > 0 && std::isfinite(factor) ? factor : 1;
}

int QDCtrlCfg::Decimals() const { return static_cast<int>(std::log10(Factor())); }

void QDCtrlCfg::Rescale() {
  for (const Role& role : scheme_.roles) {
    QDCtrlEdit* edit = role.form == kScaled ? Edit(role.name) : nullptr;
    if (edit) edit->SetNumber(edit->NumericValue() / Factor(), std::abs(Decimals()));
  }
}

void QDCtrlCfg::ApplyScale() {
  const QDCtrlEdit::Range range = {NumberOr(SelectedData(L"minValue"), INT32_MIN),
                                   NumberOr(SelectedData(L"maxValue"), INT32_MAX), Decimals()};
  for (const Role& role : scheme_.roles) {
    if (role.form == kScaled && Edit(role.name)) Edit(role.name)->SetRange(range);
  }
}

QDCtrlCfgAlarm::QDCtrlCfgAlarm() : QDCtrlCfg(kAlarm) {}

void QDCtrlCfgAlarm::Prepare(const XmlNode&) {
  Rescale();
  for (QDCtrlEdit* delay : {Edit(L"delay"), Edit(L"delayOff")}) {
    if (delay) delay->SetNumber(delay->NumericValue(), 0);
  }
}

void QDCtrlCfgAlarm::ApplyRule() {
  if (auto* label = static_cast<QDCtrlLabel*>(Part(L"maximumLabel"))) {
    label->SetText(XmlText(SelectedData(L"maximumLabelText")));
  }
  const bool is_on = Watched().NumericValue() != 0;
  const XmlNode* by_pulse = SelectedData(L"byPulse");
  EnableParts({L"maximumLabel", L"maximum"}, is_on);
  EnableParts({L"minimumLabel", L"minimum", L"delayLabel", L"delay", L"delayOffLabel", L"delayOff"},
              is_on && !(by_pulse && by_pulse->Value() == L"T"));
  if (is_on) ApplyScale();
}

void QDCtrlCfgAnalog::Prepare(const XmlNode& element) {
  text_ = XmlText(&element);
  Rescale();
}

bool QDCtrlCfgAnalog::FitTogether() {
  QDCtrlEdit *zero = Edit(L"zero"), *full_scale = Edit(L"fullScale");
  if (!zero || !full_scale || !zero->IsWindowEnabled() || !full_scale->IsWindowEnabled())
    return true;
  return full_scale->NumericValue() >= zero->NumericValue() ||
         full_scale->Refuse(
             QDFormat(L"%s\n\nEl fondo de escala es inferior al valor cero", text_.View()));
}

QDCtrlCfgAnalogInput::QDCtrlCfgAnalogInput() : QDCtrlCfgAnalog(kAnalogInput) {}

QDCtrlCfgAnalogOutput::QDCtrlCfgAnalogOutput() : QDCtrlCfgAnalog(kAnalogOutput) {}

void QDCtrlCfgAnalogOutput::ApplyRule() {
  const bool is_on = Watched().NumericValue() != 0;
  EnableParts({L"description", L"unit", L"zero", L"fullScale", L"type"}, is_on);
  if (is_on) ApplyScale();
}

QDCtrlCfgQuorvInput::QDCtrlCfgQuorvInput() : QDCtrlCfg(kPulseInput) {}

void QDCtrlCfgQuorvInput::ApplyRule() {
  constexpr double kCounter = 0, kFlow = 1, kDigital = 2;
  const double type = std::trunc(Watched().NumericValue());
  if (type < kCounter || type > kDigital) return;
  EnableParts({L"unit", L"factor"}, type != kDigital);
  EnableParts({L"time"}, type == kFlow);
}

QDCtrlCfgMaximeter::QDCtrlCfgMaximeter() : QDCtrlCfg(kMaximeter) {}

void QDCtrlCfgMaximeter::ApplyRule() {
  EnableParts({L"period", L"window", L"reset"}, Watched().NumericValue() != 0 && IsWindowEnabled());
}

QDCtrlCfgTransformationRelation::QDCtrlCfgTransformationRelation() : QDCtrlCfg(kRatios) {}

void QDCtrlCfgTransformationRelation::Prepare(const XmlNode& element) {
  first_limit_ = NumberOr(element.Node(L"firstFormuleMaxValue"), INT32_MAX);
  second_limit_ = NumberOr(element.Node(L"secondFormuleMaxValue"), INT32_MAX);
}

bool QDCtrlCfgTransformationRelation::FitTogether() {
  QDCtrlEdit *voltage = Edit(L"primaryVoltage"), *current = Edit(L"primaryCurrent");
  if (!voltage || !current) return true;
  const auto refuse = [voltage](const wchar_t* what, double limit) {
    return voltage->Refuse(
        QDFormat(L"Error en la relación de transformación\n\n%s\nha de ser inferior a %s", what,
                 NumberText(limit, 3)));
  };
  const double product = voltage->NumericValue() * current->NumericValue();
  if (product > first_limit_) {
    return refuse(L"El producto entre el primario de tensión y el primario de corriente",
                  first_limit_);
  }
  const QDCtrlEdit* secondary = Edit(L"secondaryVoltage");
  if (secondary && product / secondary->NumericValue() > second_limit_) {
    return refuse(
        L"La operación \n\n      (primario de tensión * primario de corriente) / secundario de "
        L"tensión\n",
        second_limit_);
  }
  return true;
}

QDCtrlCfgPassword::QDCtrlCfgPassword() : QDCtrlCfg(kPassword) {}

// False without a box.
bool QDCtrlCfgPassword::BoxIs(bool ticked) const {
  const auto* box = static_cast<QDCtrlCheck*>(Part(L"check"));
  return box && box->IsChecked() == ticked;
}

void QDCtrlCfgPassword::ApplyRule() {
  EnableParts({L"pwd1", L"pwd2"}, BoxIs(true) && IsWindowEnabled());
}

bool QDCtrlCfgPassword::IsValid() {
  if (BoxIs(false)) return true;
  QDCtrlEdit *first = Edit(L"pwd1"), *second = Edit(L"pwd2");
  return PartsAreValid() && (!first || !second || first->Text() == second->Text() ||
                             first->Refuse(L"ERROR TMP1 != TMP2"));
}

void QDCtrlCfgPassword::CreateXml(XmlNode& result) {
  if (!PartsChanged()) return;
  XmlNode& element = *result.NewChild(kPassword.result);
  element.SetValue(L"id", Id().Text());
  SetFlag(element, L"enabled", BoxIs(true));
  if (!BoxIs(true)) return;
  const QDCtrlEdit* edit = Edit(L"pwd1") ? Edit(L"pwd1") : Edit(L"pwd2");
  element.SetValue(L"value", EncodedPassword(edit ? edit->Text() : QDWString()).Text());
}
