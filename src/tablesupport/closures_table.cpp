#include "tablesupport/closures_table.h"

#include <optional>

#include "documentsupport/toolbar.h"
#include "tablesupport/cells.h"
#include "tools/texts/text_id.h"

namespace {

using Closure = QDValueComplexKVT::CClosure;

constexpr int kFilterPicture = 183;

// Each shows a number or a date of the closure; the one with neither, the date of its record.
constexpr struct {
  const char* id;
  int width;
  int text;
  int32_t Closure::*number = nullptr;
  QDDateTime Closure::*date = nullptr;
} kColumns[] = {
    {"BEGIN_DATE", 11, 34311_text},
    {"END_DATE", 11, 34320_text, nullptr, &Closure::EndDate},
    {"CONTRACT", 5, 34307_text, &Closure::Contract},
    {"TARIFF", 5, 34308_text, &Closure::Tariff},
    {"AEINC", 11, 34321_text, &Closure::AEINC},
    {"IEINC", 11, 34322_text, &Closure::IEINC},
    {"CEINC", 11, 34323_text, &Closure::CEINC},
    {"AEABS", 11, 34459_text, &Closure::AEABS},
    {"IEABS", 11, 34460_text, &Closure::IEABS},
    {"CEABS", 11, 34461_text, &Closure::CEABS},
    {"MD", 11, 34325_text, &Closure::MD},
    {"MDDATE", 11, 34310_text, nullptr, &Closure::MDDate},
    {"EXC", 13, 34326_text, &Closure::EXC},
};

// What a filter can be set to.
struct Choice {
  std::string word;
  std::string text;
  std::optional<int> number;  // that it keeps; none for all
};
using Choices = std::vector<Choice>;

Choices NumberedChoices(const char* word, int text, int count) {
  Choices choices{{"ALL", OptionText(32054_text), std::nullopt}};
  for (int i = 1; i <= count; ++i) {
    choices.push_back({word + std::to_string(i), OptionText(text, i), i});
  }
  return choices;
}

Choices Contracts() { return NumberedChoices("CONTRACT", 32308_text, 3); }

Choices Tariffs() {
  Choices choices = NumberedChoices("TARIFF", 32056_text, 9);
  choices.push_back({"TARIFFTOTAL", OptionText(209_text), 0});
  return choices;
}

std::optional<int> NumberKept(const Choices& choices, const std::string& word) {
  const auto choice = std::ranges::find(choices, word, &Choice::word);
  return choice == choices.end() ? std::nullopt : choice->number;
}

std::string FilterParams(std::string_view contract, std::string_view tariff) {
  return Param("contract", contract) + Param("tariff", tariff);
}

void AppendRow(std::string& out, const QDDateTime& begin, const Closure& closure) {
  BeginRow(out, DateText(begin));
  for (const auto& column : kColumns) {
    if (column.number) {
      BeginColumn(out, column.id);
      AppendFormat(out,
                   "<text><textValue><value>%d</value><decimals>0</decimals>"
                   "<rightPadding>0</rightPadding></textValue></text>",
                   closure.*column.number);
      EndColumn(out, closure.*column.number);
    } else if (column.date == &Closure::EndDate && !closure.EndDate.Valid()) {
      BeginColumn(out, column.id);
      EndColumn(out, 0);
    } else {
      AppendDateColumn(out, column.id, column.date ? closure.*column.date : begin);
    }
  }
  out += "</row>";
}

}  // namespace

void QDXmlTableKVT::SetContractTariff(const QDString& contract, const QDString& tariff) {
  contract_ = contract.View();
  tariff_ = tariff.View();
}

void QDXmlTableKVT::LoadRange(const TimeRange& range) {
  Select<QDLoggerInfo>(data_, range);
  records_ = &data_.RecordGroup({});
  data_.ReleaseDrivers();
}

void QDXmlTableKVT::AppendHeaders(std::string& out) const {
  for (const auto& column : kColumns) AppendHeader(out, column.id, column.width, column.text);
}

void QDXmlTableKVT::AppendButtons(std::string& out) const {
  const std::string variables = VariableParams();
  AppendRangeButtons(out, range_,
                     {.before = variables, .filters = FilterParams(contract_, tariff_)});
  std::vector<ButtonOption> contracts, tariffs;
  for (const Choice& choice : Contracts()) {
    contracts.push_back(
        {choice.word == contract_, choice.text, FilterParams(choice.word, tariff_)});
  }
  for (const Choice& choice : Tariffs()) {
    tariffs.push_back({choice.word == tariff_, choice.text, FilterParams(contract_, choice.word)});
  }
  const std::string params =
      RangeParams(range_) + variables + Param("groupBy", range_.group_by.View());
  AppendChoiceButton(out, 34307_text, kFilterPicture, params, contracts);
  AppendChoiceButton(out, 34308_text, kFilterPicture, params, tariffs);
}

void QDXmlTableKVT::SendRows(DocumentStream& stream) const {
  const std::optional<int> contract = NumberKept(Contracts(), contract_);
  const std::optional<int> tariff = NumberKept(Tariffs(), tariff_);
  for (const QDLoggerData::CDataRecord& record : *records_) {
    if (!stream.Flow()) return;
    for (const tagSTableVariable& variable : variables_) {
      const auto* value = ComplexAt<QDValueComplexKVT>(record, variable.place);
      if (!value) continue;
      for (const Closure& closure : value->Closures) {
        if ((contract && closure.Contract != contract) || (tariff && closure.Tariff != tariff)) {
          continue;
        }
        AppendRow(stream.text, record.Time(), closure);
      }
    }
  }
}
