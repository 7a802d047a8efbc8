#include "support/text_block.h"

#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/text/text.h"
#include "tools/dates/date_text.h"
#include "tools/encodings.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr wchar_t kIdPrefix[] = L"IDS_";

// The language text of "IDS_00436", or the fallback for a value that is no id.
QDWString TextOfId(const QDWString& value, const wchar_t* fallback) {
  if (!value.StartsWith(kIdPrefix)) return fallback;
  return QDLoadString(static_cast<uint32_t>(ReadInt(value.Text() + std::size(kIdPrefix) - 1)));
}

// A count of digits. The text may come from anywhere, and the number is filled up to the count.
int CountOf(const XmlNode& node, const wchar_t* path) {
  constexpr int kMostDigits = 99;
  return std::min(ReadInt(node.Value(path, L"0")), kMostDigits);
}

// What a value reads that has no number: a variable can be infinite, or not a number.
double NumberOf(const QDWString& text) {
  const wchar_t* end;
  const double number = ReadDouble(text, &end);
  return end == text.Text() && !text.IsEmpty() ? std::numeric_limits<double>::quiet_NaN() : number;
}

// One field of a date: a run of `count` equal letters of the pattern.
void AppendField(std::wstring& out, const QDDateTime& time, wchar_t letter, int count) {
  const auto number = [&](int value) {
    QDWString digits;
    FormatInteger(digits, value, count);
    out += digits.View();
  };
  const auto name = [&](const QDWString& whole) {
    out += whole.View().substr(0, count > 3 ? whole.View().npos : 3);
  };
  switch (letter) {
    case L'y':
      return number(time.Year());
    case L'M':
      return count > 2 ? name(LocaleInformationWide().MonthName(time.Month()))
                       : number(time.Month());
    case L'd':
      return number(time.Day());
    case L'E':
      return name(LocaleInformationWide().DayName(time));
    case L'H':
      return number(time.Hour());
    case L'm':
      return number(time.Minute());
    case L's':
      return number(time.Second());
  }
}

// Text between quotes stands for itself, two quotes for one.
void AppendDate(std::wstring& out, const QDDateTime& time, std::wstring_view pattern) {
  bool quoted = false;
  for (size_t i = 0; i < pattern.size();) {
    const wchar_t letter = pattern[i];
    const size_t run = std::min(pattern.find_first_not_of(letter, i), pattern.size()) - i;
    if (letter == L'\'' && run > 1) {
      out += letter;
      i += 2;
    } else if (letter == L'\'') {
      quoted = !quoted;
      ++i;
    } else if (!quoted && std::wstring_view(L"yMdEHms").find(letter) != std::wstring_view::npos) {
      AppendField(out, time, letter, static_cast<int>(run));
      i += run;
    } else {
      out += letter;
      ++i;
    }
  }
}

void AppendTextId(std::wstring& out, const XmlNode& node) {
  out += TextOfId(node.Value(), L"").View();
}

void AppendTextStr(std::wstring& out, const XmlNode& node) { out += node.Value().View(); }

void AppendTextValue(std::wstring& out, const XmlNode& node) {
  QDWString number;
  FormatDouble(number, NumberOf(node.Value(L"value")), CountOf(node, L"integers"),
               CountOf(node, L"decimals"), IsTrue(node, L"thousandSeparator"),
               CountOf(node, L"leftPadding") > 0, CountOf(node, L"rightPadding") > 0);
  out += number.View();
}

void AppendTextDate(std::wstring& out, const XmlNode& node) {
  const QDWString date = node.Value(L"date");
  QDDateTime time;
  if (String2DateTime(time, date)) {
    AppendDate(out, time, node.Value(L"pattern").View());
  } else {
    out += date.View();
  }
}

// The formatter takes a parameter only for a specifier of its kind, so a text that comes from
// another installation can do no harm.
void AppendTextParams(std::wstring& out, const XmlNode& node) {
  const QDWString id = node.Value(L"textId");
  const QDWString pattern = id.IsEmpty() ? node.Value(L"textStr") : TextOfId(id, id);

  std::vector<QDWString> texts;
  texts.reserve(static_cast<size_t>(node.Size()));  // the values refer to them
  std::vector<FormatValue<wchar_t>> values;
  for (const XmlNode* child : node.Childs()) {
    if (!child->Tag().StartsWith(L"param")) continue;
    const QDWString& text = texts.emplace_back(child->Value());
    if (child->Tag() == L"paramId") {
      texts.back() = TextOfId(text, text);
      values.push_back(text.Text());
    } else if (child->Tag() == L"paramStr") {
      values.push_back(text.Text());
    } else if (child->Tag() == L"paramDouble") {
      values.push_back(ReadDouble(text));
    } else if (child->Tag() == L"paramInteger") {
      values.push_back(ReadInt(text));
    } else {
      values.emplace_back();
    }
  }
  AppendFormatted(out, pattern, values.data(), values.size());
}

struct {
  const wchar_t* tag;
  void (*append)(std::wstring& out, const XmlNode& node);
} constexpr kParts[] = {
    {L"textId", &AppendTextId},         {L"textStr", &AppendTextStr},
    {L"textValue", &AppendTextValue},   {L"textDate", &AppendTextDate},
    {L"textParams", &AppendTextParams},
};

}  // namespace

QDString& JoinXMLText(QDString& out, const QDString& text, bool envelope) {
  if (text.StartsWith("<text")) {
    // A whole block needs no second envelope, which would hide it.
    return out = envelope && !text.StartsWith("<text>") ? QDFormat("<text>%s</text>", text) : text;
  }
  const char* tag = text.StartsWith("IDS_") ? "textId" : "textStr";
  QDString escaped;
  Text2Xml(escaped, text);
  return out = QDFormat(envelope ? "<text><%s>%s</%s></text>" : "<%s>%s</%s>", tag, escaped, tag);
}

QDWString& ParseXMLText(const XmlNode& node, QDWString& out) {
  std::wstring text;
  if (node.Tag() == L"text") {
    for (const XmlNode* child : node.Childs()) {
      for (const auto& part : kParts) {
        if (child->Tag() == part.tag) part.append(text, *child);
      }
    }
  }
  return out = text.c_str();
}

QDWString& ParseXMLText(const QDString& xml, QDWString& out) {
  XmlDocument document;
  const bool whole = xml.StartsWith("<text>");
  if (document.Parse(whole ? xml : QDFormat("<text>%s</text>", xml))) {
    return ParseXMLText(*document.Root(), out);
  }
  Utf8ToUtf16(out, xml);
  return out;
}
