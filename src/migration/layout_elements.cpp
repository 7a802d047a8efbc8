#include "migration/layout_elements.h"

#include "imagesupport/page_picture.h"
#include "migration/layout_parts.h"
#include "migration/steps.h"
#include "tools/base64.h"
#include "tools/dates/date_text.h"
#include "tools/guid.h"
#include "tools/numbers.h"

namespace migration {
namespace {

// What the elements of one page share.
struct Page {
  const QDPageMetrics& metrics;
  OldPictures& pictures;
  std::optional<PagePicture> picture;  // once the background is known
};

const wchar_t* HorizontalWord(const XmlNode& old, const wchar_t* otherwise) {
  const int code = ReadInt(old.Value(L"horizontalAlign"));
  return code == kLeft     ? L"LEFT"
         : code == kRight  ? L"RIGHT"
         : code == kCenter ? L"CENTER"
                           : otherwise;
}

const wchar_t* VerticalWord(const XmlNode& old, const wchar_t* otherwise) {
  const int code = ReadInt(old.Value(L"verticalAlign"));
  return code == kTop      ? L"TOP"
         : code == kBottom ? L"BOTTOM"
         : code == kCenter ? L"CENTER"
                           : otherwise;
}

// Appends an element with what all kinds have.
XmlNode& AddElement(XmlNode& parent, const wchar_t* tag, const XmlNode& old, const Page& page) {
  constexpr double kUsualSide = 10;
  const double across = page.metrics.across.scale, down = page.metrics.down.scale;
  XmlNode& element = *parent.NewChild(tag);
  const QDWString id = old.Value(L"id");
  element.SetValue(L"id", id.IsEmpty() ? NewGuidText() : id);
  SetLength(element, L"x", NumberAt(old, L"x") * across);
  SetLength(element, L"y", NumberAt(old, L"y") * down);
  SetLength(element, L"width", NumberAt(old, L"width", kUsualSide) * across);
  SetLength(element, L"height", NumberAt(old, L"height", kUsualSide) * down);
  SetColor(element, ColorOf(old));
  SetUnlessEmpty(element, L"horizontalAlign", HorizontalWord(old, L""));
  SetUnlessEmpty(element, L"verticalAlign", VerticalWord(old, L""));
  if (QDFontInfo font; font.Load(old)) font.Write(element);
  return element;
}

// A date text in local time as one in UTC; the fallback when it is none.
QDWString InUtc(const QDWString& local, const QDWString& fallback) {
  QDDateTime time;
  QDWString text;
  if (!String2DateTime(time, local) || !DateTime2String(text, time.LTC2UTC(), false, false)) {
    return fallback;
  }
  return text;
}

// Old patterns have their literals in double quotes, and "h" for the hours of a whole day.
QDWString DatePattern(std::wstring_view format) {
  enum { kOutside, kOpening, kLiteral } state = kOutside;
  QDWString pattern(kGrowBy255);
  for (const wchar_t unit : format) {
    if (unit == L'"') {
      if (state == kLiteral) pattern += L'\'';
      state = state == kOutside ? kOpening : kOutside;
    } else if (state == kOutside) {
      pattern += unit == L'h' ? L'H' : unit;
    } else if (unit == L'\'') {
      pattern += L"''";
    } else {
      if (std::exchange(state, kLiteral) == kOpening) pattern += L'\'';
      pattern += unit;
    }
  }
  return pattern;
}

// "[Meter.V1]" is "Meter.V1".
QDWString BareVariable(const QDWString& text) {
  const QDWString rest = text.Mid(text.Find(L'[') + 1);
  return QDWString(rest.View().substr(0, rest.View().find(L']')));
}

bool ConvertLabel(const XmlNode& old, XmlNode& parent, Page& page) {
  AddElement(parent, L"label", old, page).SetValue(L"text/textStr", old.Value(L"value"));
  return true;
}

bool ConvertFormule(const XmlNode& old, XmlNode& parent, Page& page) {
  int integers, decimals;
  bool pads_left, pads_right;
  ParseFormat(old.Value(L"format"), integers, decimals, pads_left, pads_right);
  XmlNode& element = AddElement(parent, L"formule", old, page);
  element.SetValue(L"value", WithNewFilters(old.Value(L"value")));
  element.SetValue(L"integers", integers);
  element.SetValue(L"decimals", decimals);
  element.SetValue(L"leftPadding", pads_left ? integers : -1);
  element.SetValue(L"rightPadding", pads_right ? decimals : -1);
  SetFlag(element, L"thousandSeparator", IsTrue(old, L"thousandSeparator"));
  return true;
}

bool ConvertDate(const XmlNode& old, XmlNode& parent, Page& page) {
  XmlNode& element = AddElement(parent, L"date", old, page);
  const QDWString value = old.Value(L"value");
  SetUnlessEmpty(element, L"value", InUtc(value, value));
  SetUnlessEmpty(element, L"field", old.Value(L"field"));
  element.SetValue(L"pattern", DatePattern(old.Value(L"format").View()));
  return true;
}

PagePicture::Fit FitOf(const XmlNode& old) {
  const auto place = [&](const wchar_t* tag, AlignCode first, AlignCode last) {
    const int code = ReadInt(old.Value(tag));
    if (code == first) return PagePicture::kFirst;
    return code == last ? PagePicture::kLast : PagePicture::kMiddle;
  };
  return {old.Value(L"maintainRealSize", L"T") == L"T",
          old.Value(L"maintainAspectRatio", L"T") == L"T", place(L"horizontalAlign", kLeft, kRight),
          place(L"verticalAlign", kTop, kBottom)};
}

void WritePicture(XmlNode& element, const XmlNode& old, const QDWString& id) {
  const PagePicture::Fit fit = FitOf(old);
  SetFlag(element, L"maintainAspectRatio", fit.keep_ratio);
  SetFlag(element, L"maintainRealSize", fit.keep_size);
  element.SetValue(L"image/imageId", id);
  element.SetValue(L"image/horizontalAlign", HorizontalWord(old, L"CENTER"));
  element.SetValue(L"image/verticalAlign", VerticalWord(old, L"CENTER"));
}

bool ConvertImage(const XmlNode& old, XmlNode& parent, Page& page) {
  const QDWString file = old.Value(L"valueFile"), text = old.Value(L"value");
  const QDWString id = !file.IsEmpty()   ? page.pictures.TakeFile(file).id
                       : !text.IsEmpty() ? page.pictures.TakeText(text).id
                                         : QDWString();
  WritePicture(AddElement(parent, L"staticImage", old, page), old, id);
  return true;
}

// An old page is its own background.
CxImage ConvertBackground(const XmlNode& old, XmlNode& parent, Page& page) {
  const QDWString file = old.Value(L"backgroundFile"), text = old.Value(L"background");
  OldPictures::Picture picture;
  if (!file.IsEmpty()) {
    picture = page.pictures.TakeFile(file);
  } else if (!text.IsEmpty()) {
    picture = page.pictures.TakeText(text);
    if (!picture.image.IsValid()) picture.id.Empty();
  }
  WritePicture(AddElement(parent, L"backgroundImage", old, page), old, picture.id);
  return picture.image;
}

// An old fill has only its point, and found its area whenever it was drawn.
bool ConvertFloodfill(const XmlNode& old, XmlNode& parent, Page& page) {
  if (!old.Node(L"hotX") || !old.Node(L"hotY")) return false;
  XmlNode& element = AddElement(parent, L"floodFill", old, page);
  for (const XmlNode* rule : ChildrenAt(&old, L"", L"control")) {
    CopyTexts(*element.NewChild(L"control"), *rule,
              {{L"condition", L"condition"}, {L"color", L"color"}});
  }
  const auto& [across, down] = page.metrics;
  const auto area = page.picture->AreaAround(
      across.scale * NumberAt(old, L"hotX") * across.pixels_a_millimetre,
      down.scale * NumberAt(old, L"hotY") * down.pixels_a_millimetre, NumberAt(old, L"tolerance"));
  if (!area) return true;
  SetLength(element, L"x", area->x / across.pixels_a_millimetre);
  SetLength(element, L"y", area->y / down.pixels_a_millimetre);
  SetLength(element, L"width", area->width / across.pixels_a_millimetre);
  SetLength(element, L"height", area->height / down.pixels_a_millimetre);
  SetLength(element, L"hotX", area->hot_x / across.pixels_a_millimetre);
  SetLength(element, L"hotY", area->hot_y / down.pixels_a_millimetre);
  QDString mask;
  EncodeBase64(mask, area->mask.Text(), area->mask.GetLength());
  element.SetValue(L"image/image64", mask.Text());
  return true;
}

bool ConvertScreen(const XmlNode& old, XmlNode& parent, Page& page) {
  constexpr std::wstring_view kExtension = L".xscn";
  const QDWString file = old.Value(L"value");
  std::wstring_view name = file.View();
  if (name.ends_with(kExtension)) name.remove_suffix(kExtension.size());
  AddElement(parent, L"showScada", old, page).SetValue(L"scada", QDWString(name));
  return true;
}

bool ConvertCommand(const XmlNode& old, XmlNode& parent, Page& page) {
  XmlNode& element = AddElement(parent, L"launchApp", old, page);
  SetUnlessEmpty(element, L"appName", old.Value(L"value"));
  SetUnlessEmpty(element, L"appParam", old.Value(L"valueParam"));
  return true;
}

bool ConvertForceVariables(const XmlNode& old, XmlNode& parent, Page& page) {
  XmlNode& element = AddElement(parent, L"forceValues", old, page);
  for (const XmlNode* forced : ChildrenAt(&old, L"", L"variable")) {
    XmlNode& variable = *element.NewChild(L"variable");
    variable.SetValue(L"id", BareVariable(forced->Value(L"name")));
    variable.SetValue(L"value", forced->Value(L"value"));
  }
  return true;
}

void WriteEventsLog(XmlNode& element, const XmlNode& shown) {
  const QDWString group = shown.Value(L"groupId");
  if (group != L"ALL") SetUnlessEmpty(element, L"group", group);
  element.SetValue(L"groupBy", shown.Value(L"groupBy"));
  SetFlag(element, L"totalized", IsTrue(shown, L"totalize"));
}

void WriteReport(XmlNode& element, const XmlNode& shown) {
  CopyTexts(element, shown, {{L"report", L"value"}, {L"groupBy", L"groupBy"}});
  for (const wchar_t* tag : {L"begin", L"end"}) {
    SetUnlessEmpty(element, tag, InUtc(shown.Value(tag), L""));
  }
}

void WriteHistory(XmlNode& element, const XmlNode& shown, const wchar_t* type) {
  element.SetValue(L"type", type);
  element.SetValue(L"groupBy", shown.Value(L"groupBy"));
  const QDWString period = shown.Value(L"period");
  if (period != L"FILE" && period != L"AUTO") element.SetValue(L"period", period);
  for (const XmlNode* variable : ChildrenAt(&shown, L"", L"var")) {
    element.NewChild(L"variable")->SetValue(L"id", WithNewFilters(BareVariable(variable->Value())));
  }
}

// One old kind stood for six.
bool ConvertShow(const XmlNode& old, XmlNode& parent, Page& page) {
  const auto add = [&](const wchar_t* tag) -> XmlNode& {
    return AddElement(parent, tag, old, page);
  };
  if (const XmlNode* device = old.Node(L"device")) {
    add(L"showDevice").SetValue(L"device", device->Value(L"value"));
  } else if (const XmlNode* event = old.Node(L"event")) {
    if (IsTrue(*event, L"logger")) {
      WriteEventsLog(add(L"showHistoricEvents"), *event);
    } else {
      add(L"showActivedEvents");
    }
  } else if (const XmlNode* alarm = old.Node(L"alarm")) {
    WriteEventsLog(add(L"showHistoricEvents"), *alarm);
  } else if (const XmlNode* report = old.Node(L"report")) {
    WriteReport(add(L"showReport"), *report);
  } else if (const XmlNode* logger = old.Node(L"logger")) {
    const bool is_table = logger->Value(L"mode") == L"TABLE";
    WriteHistory(add(is_table ? L"showTable" : L"showGraph"), *logger,
                 is_table ? L"TSTD" : L"GSTD");
  } else {
    return false;
  }
  return true;
}

struct Kind {
  const wchar_t* old_tag;
  bool (*convert)(const XmlNode& old, XmlNode& parent, Page& page);  // false: it is left out
  int layer = 0;
};

bool ConvertConditioned(const XmlNode& old, XmlNode& parent, Page& page) {
  constexpr Kind kShown[] = {{L"label", ConvertLabel},
                             {L"date", ConvertDate},
                             {L"image", ConvertImage},
                             {L"formule", ConvertFormule}};
  XmlNode& element = AddElement(parent, L"conditioned", old, page);
  for (const XmlNode* one : ChildrenAt(&old, L"", L"control")) {
    XmlNode& control = *element.NewChild(L"control");
    control.SetValue(L"condition", WithNewFilters(one->Value(L"condition")));
    for (const Kind& kind : kShown) {
      const XmlNode* shown = one->Node(kind.old_tag);
      if (shown && kind.convert(*shown, control, page)) break;
    }
  }
  return true;
}

constexpr int kTopLayer = 5;
constexpr Kind kKinds[] = {
    {L"floodfill", ConvertFloodfill, 1},
    {L"conditioned", ConvertConditioned, 2},
    {L"label", ConvertLabel, 3},
    {L"image", ConvertImage, 3},
    {L"screen", ConvertScreen, 4},
    {L"show", ConvertShow, 4},
    {L"command", ConvertCommand, 4},
    {L"forceVariables", ConvertForceVariables, 4},
    {L"formule", ConvertFormule, kTopLayer},
    {L"date", ConvertDate, kTopLayer},
};

}  // namespace

int ConvertElements(const XmlNode& old, XmlNode& target, double width, double height,
                    const QDPageMetrics& metrics, OldPictures& pictures) {
  Page page{metrics, pictures, {}};
  const CxImage background = ConvertBackground(old, target, page);
  page.picture.emplace(metrics.across.scale * width * metrics.across.pixels_a_millimetre,
                       metrics.down.scale * height * metrics.down.pixels_a_millimetre,
                       background.MakeBitmap(), FitOf(old));
  int left_out = 0;
  for (int layer = 1; layer <= kTopLayer; ++layer) {
    for (const XmlNode* element : old.Childs()) {
      for (const Kind& kind : kKinds) {
        if (kind.layer != layer || element->Tag() != kind.old_tag) continue;
        if (!kind.convert(*element, target, page)) ++left_out;
      }
    }
  }
  return left_out;
}

QDWString WithNewFilters(QDWString formula) {
  for (int i = 0; i < formula.GetLength(); ++i) {
    if (formula[i] == L'#') formula.SetAt(i, L':');
  }
  return formula;
}

}  // namespace migration
