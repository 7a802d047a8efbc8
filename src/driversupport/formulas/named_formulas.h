#pragma once

#include <vector>

#include "tools/xml/xml_document.h"

// A formula that others use by its name.
struct NamedFormula {
  QDWString name;
  QDWString text;
  bool operator==(const NamedFormula&) const = default;
};
using NamedFormulas = std::vector<NamedFormula>;

// The "formule" children of the document's root, in their order; one without a name is left out.
// None without a document.
NamedFormulas ReadNamedFormulas(const XmlDocument* document);
// Starts the document anew with them.
void WriteNamedFormulas(const NamedFormulas& formulas, XmlDocument& document,
                        const wchar_t* root = L"formules");
// QDEvaluator::CheckBucles of them.
int CheckNamedFormulas(const NamedFormulas& formulas, int count = -1);
constexpr int kFormulasAreCyclic = 1;
