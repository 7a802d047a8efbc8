#include "tools/old_configuration.h"

namespace {

void Convert(const QDCfgFile::QDGroup& group, XmlNode& node) {
  for (const QDCfgFile::QDOption& option : group.Options()) {
    node.NewChild(option.name)->SetValue(option.value);
  }
  for (const QDCfgFile::QDGroup& inner : group.Groups()) {
    Convert(inner, *node.NewChild(inner.Name()));
  }
}

// The text of the child that newer or older files name so.
QDWString TextOf(const XmlNode& node, const wchar_t* newer, const wchar_t* older) {
  const XmlNode* child = node.Node(newer);
  return child ? child->Value() : node.Value(older, L"");
}

// Expressions that join their operands, with the sign between them.
constexpr struct Join {
  const wchar_t* type;
  const wchar_t* sign;
  bool parentheses;
} kJoins[] = {{L"AND", L"&&", true}, {L"OR", L"||", true},   {L"E", L"==", false},
              {L"NE", L"!=", false}, {L"LT", L"<", false},   {L"LTE", L"<=", false},
              {L"GT", L">", false},  {L"GTE", L">=", false}, {L"BET", L"==", false},
              {L"BEF", L"==", false}};

QDWString JoinOperands(const XmlNode& node, const Join& join) {
  QDWString text(kGrowBy255);
  const XmlNode* operands = node.Node(L"Expressions");
  if (!operands) operands = node.Node(L"expressions");
  if (!operands) return text;
  for (const XmlNode* operand : operands->Childs()) {
    QDWString condition;
    Expression2Condition(condition, *operand);
    if (operand != *operands->ChildsBegin()) text += join.sign;
    if (join.parentheses) text += L"(";
    text += condition;
    if (join.parentheses) text += L")";
  }
  return text;
}

}  // namespace

bool QDCfgFile2XmlDocument(const wchar_t* old_path, const wchar_t* xml_path,
                           XmlDocument& document) {
  QDCfgFile file;
  if (!file.Load(old_path)) return false;
  document.Create(L"main");
  Convert(file.Root(), *document.Root());
  document.SetFileName(xml_path);
  return true;
}

void Expression2Condition(QDWString& out, const XmlNode& node) {
  out.Empty();
  const QDWString type = TextOf(node, L"type", L"Type");
  if (type == L"VARIABLE") {
    out = L"[";
    out += TextOf(node, L"variable", L"Variable");
    out += L"]";
  } else if (type == L"VALUE") {
    out = TextOf(node, L"value", L"Value");
  }
  for (const Join& join : kJoins) {
    if (type == join.type) out = JoinOperands(node, join);
  }
}
