#include "reports/element_check.h"

#include "core/debug_info.h"
#include "driversupport/driver_variable.h"
#include "driversupport/logged/discriminator.h"
#include "driversupport/variable_names.h"
#include "reports/template_document.h"
#include "tools/format.h"
#include "tools/progress.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kWithoutType = 0;

}  // namespace

void ElementCheck::CheckAll(const TemplateKind& kind) {
  const std::vector<QDWString> names = DocumentNames(kind.extension);
  if (names.empty()) return;
  const QDWString caption = QDLoadString(601);
  QDRunJob({.caption = caption, .text = L"", .can_cancel = false}, [&](QDProgress& progress) {
    progress.SetRange(0, static_cast<int>(names.size()));
    EmptyCalendars empty_calendars;
    for (int i = 0; i < std::ssize(names); ++i) {
      progress.SetPos(i);
      progress.SetText(QDFormat(QDLoadString(61902).Text(), names[i].Text()));
      ElementCheck(kind, names[i], empty_calendars).CheckDocument();
    }
    return true;
  });
}

void ElementCheck::CheckDocument() {
  TemplateDocument document(kind_);
  XmlDocument file;
  if (!document.Load(name_, file)) return WarnOf(61903_text);
  rules_ = document.Rules();
  for (const TemplatePage& page : ReadPages(kind_, file)) {
    element_id_.Empty();
    const QDCardImage& background = page.properties.background;
    if (!background.image_id.IsEmpty()) background.Check(*this);
    for (const auto& element : page.elements) {
      element_id_ = element->id;
      element->Check(*this);
    }
  }
}

void ElementCheck::Warn(int type, const QDWString& extra) {
  QDDebugInfo::Get().AddWarning(kind_.warnings + type, name_, element_id_, extra);
}

void ElementCheck::WarnOf(int text_id) { Warn(kWithoutType, QDLoadString(text_id)); }

void ElementCheck::Variable(const QDWString& name, int warning) {
  QDDriverVariable variable(name);
  tagSVariableInfo info;
  // A wrong formula leaves its variable without any use.
  if (!variable.Lock() || !variable.Info(info) || info.flags == 0) Warn(warning, name);
}

// What depends on today's values, such as a division by zero, is no fault of the document.
void ElementCheck::Formula(const QDWString& text, int wanted, const FormulaWarnings& warnings) {
  const FormulaTrial trial(text, wanted, rules_);
  if (trial.fault == FormulaTrial::kEmpty) return Warn(warnings.empty);
  if (trial.fault == FormulaTrial::kSyntax) return Warn(warnings.syntax);
  if (trial.fault == FormulaTrial::kCyclic || trial.code == kWrongFormula) {
    return Warn(warnings.syntax, trial.Reason());
  }
  if (trial.code == kUnusableVariable) return Warn(warnings.unknown_variable);
  if (trial.code == kUndefinedNames) Warn(warnings.unknown_formula);
  Calendars(trial.variables);
}

// Formulas may add the tariffs of several years: one of them has to know the present one, and in
// December the next.
void ElementCheck::Calendars(const std::vector<QDToken>& variables) {
  std::set<QDWString> files;
  for (const QDToken& variable : variables) {
    QDWString file, hour_type, device, name;
    SplitFilterDriverVariable(variable.GetValue(), file, hour_type, device, name);
    if (!file.IsEmpty()) files.insert(file);
  }
  if (files.empty()) return;
  const std::vector<TariffDiscriminator> tariffs(files.begin(), files.end());
  const QDDateTime today = QDDateTime::LTC();
  for (int year = today.Year(); year <= today.Year() + (today.Month() == 12); ++year) {
    const auto knows_it = [year](const TariffDiscriminator& tariff) {
      return tariff.HasDays(year);
    };
    if (std::ranges::any_of(tariffs, knows_it)) continue;
    if (!empty_calendars_.emplace(year, files).second) continue;
    Warn(kWithoutType, QDFormat(QDLoadString(64812_text).Text(), year));
  }
}

void ElementCheck::Style(const StyleReference& style) {
  if (!style.id.IsEmpty() && !styles_.Find(style.id)) WarnOf(61900_text);
}

bool QDReportDebugger::Debug() {
  ElementCheck::CheckAll(ReportKind());
  return true;
}
