#pragma once

#include "reports/element.h"
#include "reports/text_style.h"

// The stored values of some variables over the report's period. `color` is that of its axes.
class QDCardReportGraph : public ElementOf<QDCardReportGraph> {
 public:
  static constexpr wchar_t kTag[] = L"reportGraph";
  static constexpr wchar_t kAutomatic[] = L"AUTO";
  static constexpr int kMostVariables = 10;
  static constexpr int kMostValues = 12;
  static constexpr int kWidest = 10;

  enum Type { kLine, kBar, kPoint };
  struct Variable {
    QDWString name;
    uint32_t color = 0;
    int type = kLine;
    int style = 0;  // of those that the type has
    int width = 1;
  };
  static std::span<const ElementFields::Word> StylesOf(int type);

  QDCardReportGraph() { background = 0xFFFFFF; }

  // False when there is no such variable.
  bool DeleteVariable(int index);
  // Copies font and colour of the style; false, and nothing changed, when it cannot be read.
  bool GetStyleFromFile(const QDWString& name);
  void SetDefaultStyle();

  void Exchange(ElementFields& fields) override;
  void ApplyStyle(TextStyles& styles) override;
  void AppendValue(std::string& out, ElementValues& state) const override;
  void Check(ElementCheck& check) const override;

  // The seconds of one value. With kAutomatic each is a whole period of the report, and the graph
  // has so many `values`, the report's own last.
  QDWString period = kAutomatic;
  int values = 6;
  bool legends = false;
  bool transparent = false;
  StyleReference style;
  TextFont font;
  uint32_t text_color = 0;
  std::vector<Variable> variables;

 private:
  void Restyle(XmlNode& node) const;
  void RestyleSeries(XmlNode& subset) const;
};
