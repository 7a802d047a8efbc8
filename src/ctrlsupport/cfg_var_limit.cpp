#include "ctrlsupport/cfg_var_limit.h"

#include <cmath>

#include "driversupport/variable.h"
#include "driversupport/variable_names.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/layout.h"

namespace {

using enum QDCtrlCfgVarLimit::Limit;

// By Limit: their elements, and their names in results.
constexpr const wchar_t* kNames[] = {L"minDanger", L"minWarning", L"nominal", L"maxWarning",
                                     L"maxDanger"};

struct Side {
  QDCtrlCfgVarLimit::Limit danger, warning;
  const wchar_t *word, *capital_word;
};
constexpr Side kUpper = {kMaxDanger, kMaxWarning, L"máximo", L"Máximo"};
constexpr Side kLower = {kMinDanger, kMinWarning, L"mínimo", L"Mínimo"};

// Empty when the value lies between them.
QDWString RangeFault(const wchar_t* what, double value, double lowest, double highest) {
  if (value >= lowest && value <= highest) return {};
  return QDFormat(L"El valor %s ha de ser %s o igual a %s", what,
                  value < lowest ? L"superior" : L"inferior",
                  NumberText(value < lowest ? lowest : highest, 3, false));
}

}  // namespace

void QDCtrlCfgVarLimit::ParseXml(const XmlNode& element, QDCtrlBase*) {
  type_ = ReadInt(element.Value(L"type"));
  text_ = XmlText(&element);
  // In the order in which the keyboard reaches them.
  CreateEdit(kNominal, element, L"nominal/value");
  for (const Limit limit : {kMinWarning, kMinDanger, kMaxWarning, kMaxDanger}) {
    if (type_ & (limit < kNominal ? kHasLower : kHasUpper))
      CreateEdit(limit, element, kNames[limit]);
  }
  const auto read = [&element](const wchar_t* path, double& bound) {
    if (!element.Value(path).IsEmpty()) bound = ReadDouble(element.Value(path));
  };
  read(L"nominal/minValue", minimum_);
  read(L"nominal/maxValue", maximum_);
  if (maximum_ < minimum_) std::swap(minimum_, maximum_);
}

void QDCtrlCfgVarLimit::CreateEdit(Limit limit, const XmlNode& element, const wchar_t* path) {
  constexpr int kAtMostThreeDecimals = -3;
  if (!element.Node(kNames[limit]) || !Support().HasRoom()) return;
  XmlDocument field;
  field.Parse("<edit><type>NUMERIC</type><decimals>3</decimals></edit>");
  if (const XmlNode* font = element.Node(L"font")) AppendCopy(*field.Root(), *font);
  edits_[limit] = std::make_unique<QDCtrlEdit>();
  edits_[limit]->Create(*this, Support(), *field.Root(), nullptr);
  edits_[limit]->SetNumber(ReadDouble(element.Value(path)), kAtMostThreeDecimals);
  initial_[limit] = Value(limit);
}

void QDCtrlCfgVarLimit::Layout(const RECT& client) {
  const int count = kLimits - static_cast<int>(std::count(edits_.begin(), edits_.end(), nullptr));
  if (count == 0) return;
  QDHoritzontalLayout row(nullptr);
  for (const auto& edit : edits_) {
    if (!edit) continue;
    const bool is_first = row.Objects().empty();
    if (!is_first) row.AddGap(kSmallGap);
    row.AddControl(edit->Handle(), 100 / count + (is_first ? 100 % count : 0));
  }
  RECT room = client;
  room.Inflate(-ui::kEdge, -ui::kEdge);
  row.Layout(room);
}

double QDCtrlCfgVarLimit::Value(Limit limit) const {
  return edits_[limit] ? edits_[limit]->NumericValue() : 0;
}

bool QDCtrlCfgVarLimit::IsValid() {
  QDWString fault = CheckNominal();
  if (fault.IsEmpty()) fault = type_ & kPowerFactor ? CheckPowerFactor() : CheckLimits();
  if (!fault.IsEmpty()) AfxMessageBox(QDFormat(L"%s\n\n%s", text_.View(), fault.View()));
  return fault.IsEmpty();
}

// 0 switches the alarms off.
QDWString QDCtrlCfgVarLimit::CheckNominal() const {
  const double nominal = Value(kNominal);
  if (nominal == 0) return {};
  if (!(type_ & kPowerFactor)) return RangeFault(L"nominal", nominal, minimum_, maximum_);
  return nominal == 1 ? L""
                      : L"El valor nominal del factor de potencia deberá ser 1 para activar las "
                        L"alarmas o 0 para desactivarlas.";
}

QDWString QDCtrlCfgVarLimit::CheckPowerFactor() const {
  constexpr wchar_t kOutside[] =
      L"%s %s -> Los márgenes del factor de potencia deben estar entre -1.0 y 1.0";
  const auto position = [this](Limit limit) { return FoldPowerFactor(Value(limit)); };
  for (const Side& side : {kUpper, kLower}) {
    if (std::abs(Value(side.danger)) > 1) return QDFormat(kOutside, L"Alarma", side.capital_word);
    if (std::abs(Value(side.warning)) > 1) {
      return QDFormat(kOutside, L"Pre-alarma", side.capital_word);
    }
    if (position(side.warning) > position(side.danger)) {
      return QDFormat(L"%s -> El valor de PreAlarma ha de ser inferior al valor de alarma",
                      side.capital_word);
    }
  }
  return position(kMinWarning) <= position(kMaxWarning)
             ? L""
             : L"Los valores mínimos han de ser inferiores a los valores máximos. ";
}

QDWString QDCtrlCfgVarLimit::CheckLimits() const {
  const double lowest = type_ & kPercentages ? 0 : minimum_;
  const double highest = type_ & kPercentages ? 100 : maximum_;
  for (const auto& [bit, side] : {std::pair(kHasUpper, kUpper), std::pair(kHasLower, kLower)}) {
    if (!(type_ & bit)) continue;
    for (const auto& [limit, kind] : {std::pair<Limit, const wchar_t*>(side.danger, L"alarma"),
                                      {side.warning, L"pre-alarma"}}) {
      const QDWString fault =
          RangeFault(QDFormat(L"%s %s", kind, side.word), Value(limit), lowest, highest);
      if (!fault.IsEmpty()) return fault;
    }
    if (Value(side.danger) < Value(side.warning)) {
      return QDFormat(L"El valor de alarma %s ha de ser superior o igual al valor de pre-alarma %s",
                      side.word, side.word);
    }
  }
  return {};
}

void QDCtrlCfgVarLimit::CreateXml(XmlNode& result) {
  std::array<double, kLimits> values;
  for (int i = 0; i < kLimits; ++i) values[i] = Value(static_cast<Limit>(i));
  if (values == initial_) return;
  QDWString filter, parameter, device, variable;
  SplitFilterDriverVariable(Id(), filter, parameter, device, variable);
  for (int i = 0; i < kLimits; ++i) {
    if (!edits_[i]) continue;
    AppendValue(result, L"variable", JoinFilterDriverVariable(filter, kNames[i], device, variable),
                ResultNumber(values[i]));
  }
}
