#include "scada/force_form.h"

#include <cmath>
#include <map>

#include "driversupport/forcing.h"
#include "driversupport/variable_names.h"
#include "reports/template_files.h"
#include "support/sort_support.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/texts/text_id.h"
#include "xmlsupport/input_controls.h"

using namespace screen;

namespace {

// A number in the user's unit. Multiplied by its factor it is the driver's own.
class ScaledEdit : public QDDriverControlEdit {
 public:
  int power = 0;  // of ten

 private:
  void WriteFirst(QDScreenWriter& out) const override {
    out.Real("factor", std::pow(10.0, power), std::max(-power, 0));
  }
};

struct Output {
  QDWString name;
  tagSVariableValueInfo info;
  std::optional<double> value;
};

Piece Choice(const Output& output) {
  QDDriverControlComboBox box;
  box.id = output.name;
  const auto& [texts, codes] = std::tie(output.info.enum_texts, output.info.enum_codes);
  for (size_t i = 0; i < std::min(texts.size(), codes.size()); ++i) {
    box.options.push_back({codes[i], QDText::FromUtf8(texts[i].View()), output.value == codes[i]});
  }
  return box;
}

Piece Number(const Output& output) {
  const tagSVariableValueInfo& info = output.info;
  ScaledEdit edit;
  edit.id = output.name;
  edit.power = info.user_unit_factor - info.units_factor;
  const double factor = std::pow(10.0, edit.power);
  const bool is_bounded = info.minimum < info.maximum;
  edit.SetupNumeric(info.user_decimals, is_bounded ? info.minimum / factor : -kLargestInput,
                    is_bounded ? info.maximum / factor : kLargestInput);
  const QDWString pattern = QDFormat(L"%%.%df", info.user_decimals);
  if (output.value) edit.value = QDFormat(pattern.Text(), *output.value / factor);
  return edit;
}

struct Before {
  bool operator()(const QDWString& a, const QDWString& b) const {
    return QDSortSupport::LessNoSensitive(a, b);
  }
};
template <typename Value>
using ByName = std::map<QDWString, Value, Before>;

// A title and an input for each output, by device and code.
ByName<ByName<Piece>> Rows(const std::vector<QDWString>& names) {
  ByName<ByName<Piece>> devices;
  for (const QDWString& name : names) {
    QDDriverVariable variable(WithoutBrackets(name));
    Output output;
    if (!CanBeForced(variable, output.info)) continue;
    const QDWString device = variable.Driver()->Name();
    output.name = JoinDriverVariable(device, output.info.name);
    output.value = PresentAsForced(variable);
    devices[device][output.info.name] =
        Horizontal{kGap,
                   {60, Label(QDText::FromUtf8(output.info.title_xml), kLabelFont)},
                   kHalfGap,
                   {40, output.info.enum_codes.empty() ? Number(output) : Choice(output)},
                   kGap};
  }
  return devices;
}

Vertical Form(const std::vector<QDWString>& names) {
  Vertical form{kGap};
  const auto devices = Rows(names);
  for (const auto& [device, rows] : devices) {
    form.Add({{kLabelLine, PaddedAcross(Label(device, SansSerif(kBold, kLeft)))}, kHalfGap});
    for (const auto& [code, row] : rows) form.Add({{kEditLine, row}, kGap});
  }
  if (devices.empty()) form.Add({{kLabelLine, Label(TextId(34296_text), kCentredFont)}, kGap});
  return form;
}

}  // namespace

bool QDXmlCreatorForceVariablesSetup::CreateXml(QDString& xml, const QDWString& name,
                                                const std::vector<QDWString>& variables,
                                                const QDDriverLayoutMetrics& metrics,
                                                bool is_device) const {
  QDScreenWriter out(metrics);
  {
    const auto root = out.Open("forceVariablesSetup");
    out.Text("id", NewGuidText());
    out.Text(is_device ? "device" : "screen", name);
    Form(variables).CreateXmlDocument(out);
  }
  xml.Assign(out.Xml());
  return true;
}
