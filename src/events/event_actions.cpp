#include "events/event_actions.h"

#include <algorithm>
#include <cmath>

#include "driversupport/forcing.h"
#include "driversupport/variable_names.h"
#include "events/event_server.h"
#include "platform/system/programs.h"
#include "support/meridane_setup.h"
#include "support/text_block.h"
#include "tools/dates/date_format.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/log_file.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_elements.h"
#include "user/user_rights.h"

namespace {

template <typename Action>
std::unique_ptr<QDEventAction> New(const QDEventDriver* parent) {
  return std::make_unique<Action>(parent);
}

constexpr struct {
  const wchar_t* tag;
  std::unique_ptr<QDEventAction> (*make)(const QDEventDriver* parent);
} kKinds[] = {
    {L"force", New<QDEventActionForceVariable>}, {L"shellExecute", New<QDEventActionShellExecute>},
    {L"screen", New<QDEventActionScreen>},       {L"report", New<QDEventActionReport>},
    {L"device", New<QDEventActionDevice>},       {L"beep", New<QDEventActionBeep>},
    {L"mail", New<QDEventActionMail>},
};

// The subjects of mails, by moment. Each has a place for the event's name.
constexpr int kSubjects[kEventMoments] = {34154_text, 34157_text, 34156_text, 34155_text};
constexpr unsigned kSubjectTime =
    kDateYear | kDateMonth | kDateDay | kDateHour | kDateMinutes | kDateSeconds;

QDString Utf8(std::wstring_view text) { return QDString(WideToUtf8(text)); }

bool IsOffOrOn(const QDString& text_block) {
  QDWString text;
  ParseXMLText(text_block, text);
  return text == QDLoadString(607_text) || text == QDLoadString(608_text);
}

// With three decimals at most, and a point whatever the user's settings are.
QDWString ForcedNumber(double number) {
  const double thousandths = RoundHalfToZero(std::abs(number) * 1000);
  if (!std::isfinite(thousandths)) return {};
  std::wstring text =
      Format(number < 0 && thousandths > 0 ? L"-%.3f" : L"%.3f", thousandths / 1000);
  text.erase(text.find_last_not_of(L'0') + 1);
  if (text.ends_with(L'.')) text.pop_back();
  return QDWString(text);
}

}  // namespace

bool CanBeForced(const QDWString& variable, bool& has_two_states) {
  const QDWString name = WithoutBrackets(variable);
  QDDriverVariable output(name);
  tagSVariableValueInfo info;
  if (!QDEvaluator::IsPlainVariable(name) || !CanBeForced(output, info)) return false;
  has_two_states = info.enum_texts.size() == 2 && std::ranges::all_of(info.enum_texts, IsOffOrOn);
  return true;
}

bool ForcesOn(double number) {
  constexpr double kResolution = 100000;  // steps of a unit; less than one step is off
  return std::abs(number) * kResolution >= 1;
}

std::unique_ptr<QDEventAction> QDEventAction::Load(const XmlNode& node,
                                                   const QDEventDriver* parent) {
  for (const auto& kind : kKinds) {
    if (node.Tag() != kind.tag) continue;
    std::unique_ptr<QDEventAction> action = kind.make(parent);
    if (action->LoadXml(&node)) return action;
  }
  return nullptr;
}

QDEventAction::QDEventAction(const QDEventDriver* parent) : parent_(parent) { id_ = NewGuidText(); }

bool QDEventAction::LoadXml(const XmlNode* node) {
  if (const QDWString id = node->Value(L"id"); !id.IsEmpty()) id_ = id;
  return true;
}

const ForcedOutput& QDEventAction::Forced() const {
  static const ForcedOutput nothing;
  return nothing;
}

bool QDEventAction::Offer(std::string& out, const char* what, const wchar_t* how) const {
  AppendElement(out, "id", id_);
  AppendElement(out, "what", what);
  if (how) AppendElement(out, "how", how);
  return true;
}

QDEventActionForceVariable::QDEventActionForceVariable(const ForcedOutput& forced)
    : QDEventAction(nullptr) {
  Setup(forced);
}

bool QDEventActionForceVariable::Setup(ForcedOutput forced) {
  forced_ = std::move(forced);
  value_.SetFlags(kFlagEvent);
  value_.Set(forced_.value);
  return QDEvaluator::IsPlainVariable(WithoutBrackets(Output())) && value_.AnalizeExpression() >= 0;
}

bool QDEventActionForceVariable::LoadXml(const XmlNode* node) {
  return Setup({Parent() ? Parent()->Name() : L"", node->Value(L"variable"),
                node->Value(L"value")}) &&
         QDEventAction::LoadXml(node);
}

QDWString QDEventActionForceVariable::ValueText(bool has_two_states) {
  double number = 0;
  int type = -1;
  if (value_.Evaluate(number, type) != 0) return {};
  if (type == kBooleanOperand) return number != 0 ? L"1" : L"0";
  if (has_two_states) return ForcesOn(number) ? L"1" : L"0";
  return ForcedNumber(number);
}

bool QDEventActionForceVariable::Execute(EventMoment) {
  asked_ = Ask();
  return true;
}

ForcedOutput QDEventActionForceVariable::TakenBack() const {
  ForcedOutput forced = forced_;
  if (!asked_.IsEmpty()) forced.value = asked_;
  return forced;
}

QDWString QDEventActionForceVariable::Ask() {
  QDDriverVariable output(WithoutBrackets(Output()));
  QDDriver* const driver = output.Lock() ? output.Driver() : nullptr;
  bool has_two_states = false;
  std::wstring wish;
  if (driver && CanBeForced(Output(), has_two_states)) {
    const QDWString number = ValueText(has_two_states);
    if (number.IsEmpty() && value_.ReachesStartingDevice()) return {};
    QDValue value;
    value.SetNumeric(ReadDouble(number));
    if (!number.IsEmpty() && driver->SetValue(output.Id(), value)) {
      on_its_way_ = driver->ForcedOnItsWay(output.Id());
      is_refused_ = false;
      return number;
    }
    wish = number.IsEmpty() ? L", as the value is unknown" : Format(L" to %s", number);
  }
  if (!std::exchange(is_refused_, true)) {
    LogLine(L"The event \"%s\" cannot force %s%s\n", forced_.event.Text(), Output().Text(), wish);
  }
  return {};
}

bool QDEventActionForceVariable::HasArrived() {
  if (asked_.IsEmpty()) {
    asked_ = Ask();
    if (asked_.IsEmpty()) return false;
    QDEventSystem::Get().SetAlarmsChanged();  // the number is known now
  }
  if (!on_its_way_) return true;
  QDDriverVariable output(WithoutBrackets(Output()));
  // Another value may have been asked for since: then this one is no longer on its way.
  QDDriver* const driver = output.Lock() ? output.Driver() : nullptr;
  if (!driver || driver->ForcedOnItsWay(output.Id()) == on_its_way_) return false;
  on_its_way_.reset();
  return true;
}

bool QDEventActionForceVariable::IsRefused() const {
  return (is_refused_ && !value_.LacksValue()) ||
         !QDDriverVariable(WithoutBrackets(Output())).Lock();
}

bool QDEventActionShellExecute::LoadXml(const XmlNode* node) {
  command_ = node->Value(L"command");
  parameter_template_ = node->Value(L"parameter");
  return !command_.IsEmpty() && QDEventAction::LoadXml(node);
}

// The template is split before its codes are replaced: a blank or quote in their values cannot
// begin another parameter.
QDWString QDEventActionShellExecute::Parameters() const {
  if (parameter_template_.Find(L'%') < 0) return parameter_template_;
  QDWString line;
  for (const std::wstring& parameter : SplitParameters(parameter_template_.View())) {
    QDWString expanded;
    Parent()->ParseAnnotation(expanded, parameter.c_str());
    if (!line.IsEmpty()) line += L' ';
    line.Append(QuoteParameter(expanded.View()));
  }
  return line;
}

bool QDEventActionShellExecute::Execute(EventMoment) {
  if (const auto& run = QDEventServer::Get().GetProgramRunner()) run({command_, Parameters()});
  return true;
}

bool QDEventActionShellExecute::ProcessHttpServiceEventsActions(std::string& out) const {
  QDWString line = command_;
  if (!parameter_template_.IsEmpty()) (line += L' ') += Parameters();
  return Offer(out, "LAUNCH", line);
}

bool QDEventActionMail::LoadXml(const XmlNode* node) {
  message_template_ = node->Value(L"message");
  for (const XmlNode* child : node->Childs()) {
    const QDWString text = child->Value();
    if (child->Tag() == L"address" && !text.IsEmpty()) addresses_.push_back(Utf8(text.View()));
  }
  return !addresses_.empty() && QDEventAction::LoadXml(node);
}

bool QDEventActionMail::Execute(EventMoment moment) {
  QDWString time, body;
  FormatDateTime(time, QDDateTime::LTC(), kSubjectTime);
  const std::wstring subject =
      Format(L"%s - %s - %s", QDMeridaneSetup::Get().ProgramName().Text(), time.Text(),
             Format(QDLoadString(kSubjects[moment]), Parent()->Name().Text()));
  Parent()->ParseAnnotation(body, message_template_);
  QDEventSystem::Get().Changes().mails.push_back({addresses_, Utf8(subject), Utf8(body.View())});
  return true;
}

bool QDEventActionShow::LoadXml(const XmlNode* node) {
  name_ = node->Value(L"name");
  return !name_.IsEmpty() && QDEventAction::LoadXml(node);
}
