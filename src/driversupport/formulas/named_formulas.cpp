#include "driversupport/formulas/named_formulas.h"

#include "driversupport/formulas/evaluator.h"
#include "tools/xml/xml_nodes.h"

NamedFormulas ReadNamedFormulas(const XmlDocument* document) {
  NamedFormulas formulas;
  for (const XmlNode* node : ChildrenAt(document ? document->Root() : nullptr, L"", L"formule")) {
    if (node->Node(L"name")) formulas.push_back({node->Value(L"name"), node->Value(L"text")});
  }
  return formulas;
}

void WriteNamedFormulas(const NamedFormulas& formulas, XmlDocument& document, const wchar_t* root) {
  document.Create(root);
  for (const NamedFormula& formula : formulas) {
    XmlNode* node = document.Root()->NewChild(L"formule");
    node->SetValue(L"name", formula.name);
    node->SetValue(L"text", formula.text);
  }
}

int CheckNamedFormulas(const NamedFormulas& formulas, int count) {
  std::vector<QDWString> names;
  std::vector<QDWString> texts;
  for (const NamedFormula& formula : formulas) {
    names.push_back(formula.name);
    texts.push_back(formula.text);
  }
  return QDEvaluator::CheckBucles(names, texts, count);
}
