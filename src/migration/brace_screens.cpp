#include "migration/brace_screens.h"

#include "imagesupport/image.h"
#include "migration/layout_parts.h"
#include "migration/steps.h"
#include "tools/guid.h"
#include "tools/hex.h"
#include "tools/old_configuration.h"
#include "tools/paths.h"
#include "toolsmfc/bitmaps.h"

using namespace migration;

namespace {

constexpr wchar_t kOldFolder[] = L"..\\cfg\\scada\\";

// An old element of a screen, and what is needed to convert it.
struct Control {
  const XmlNode& node;
  double across, down;  // millimetres a pixel
  const std::map<QDWString, QDWString>& group_ids;
};

QDWString FullPath(const QDWString& folder, const QDWString& relative) {
  QDWString path;
  return RelativePathToFullPath(folder, relative, path);
}

bool ReadBraces(const wchar_t* path, XmlDocument& document) {
  if (QDCfgFile2XmlDocument(path, L"", document)) return true;
  LogUnreadable(path);
  return false;
}

XmlNode& BeginDesign(XmlDocument& document, const QDWString& name) {
  document.Create(L"design");
  document.Root()->SetValue(L"id", NewGuidText());
  document.Root()->SetValue(L"name", name);
  return *document.Root();
}

void ModifyFormatStyleXml(const QDWString& name, const XmlDocument& old) {
  const auto is = [&](const wchar_t* path) { return old.Value(path) == L"T"; };
  const auto part = [&](const wchar_t* path) { return uint32_t(ReadInt(old.Value(path))); };
  XmlDocument style;
  XmlNode& root = BeginDesign(style, name);
  root.SetValue(L"font", old.Value(L"Style/Font", L"Arial"));
  root.SetValue(L"style", (is(L"Style/Italic") ? 2 : 0) + (is(L"Style/Bold") ? 1 : 0));
  SetLength(root, L"size", ReadInt(old.Value(L"Style/Size", L"10")));
  SetColor(root, part(L"Style/Red") + (part(L"Style/Green") << 8) + (part(L"Style/Blue") << 16));
  SaveDocument(style, CfgFilePath(Joined(name, L".xsty")));
}

// The "File" of the node counted from the screen's folder; afterwards from the configuration's.
void RebasePicture(XmlNode* node, const QDWString& screen_folder) {
  if (!node || node->Value(L"File").IsEmpty()) return;
  const QDWString folder = AsFolder(FullPath(QDMeridaneSetup::Get().CfgPath(), L"."));
  QDWString path;
  PathRelative2PathTo(folder, FullPath(screen_folder, node->Value(L"File")), path);
  node->SetValue(L"File", path);
}

void RebasePictures(XmlDocument& screen, const QDWString& folder) {
  RebasePicture(screen.Node(L"Screen/Image"), folder);
  for (XmlNode* control : ChildrenAt(screen.Root(), L"Screen/Controls")) {
    if (control->Value(L"Type") != L"BITMAP") continue;
    for (XmlNode* bitmap : ChildrenAt(control, L"Bitmaps")) RebasePicture(bitmap, folder);
  }
}

void SetAlignment(XmlNode& node, int horizontal, int vertical) {
  node.SetValue(L"horizontalAlign", horizontal);
  node.SetValue(L"verticalAlign", vertical);
}

void SetKeepsSize(XmlNode& picture, bool keeps) {
  SetFlag(picture, L"maintainAspectRatio", keeps);
  SetFlag(picture, L"maintainRealSize", keeps);
}

void SetCondition(XmlNode& node, const XmlNode& old) {
  const XmlNode* tree = old.Node(L"Expression");
  if (!tree) return;
  QDWString condition;
  Expression2Condition(condition, *tree);
  node.SetValue(L"condition", condition);
}

void DimensionPixels2mm(XmlNode& element, const Control& old) {
  SetLength(element, L"x", NumberAt(old.node, L"Left") * old.across);
  SetLength(element, L"y", NumberAt(old.node, L"Top") * old.down);
  SetLength(element, L"width", NumberAt(old.node, L"Width") * old.across);
  SetLength(element, L"height", NumberAt(old.node, L"Height") * old.down);
}

void WriteStyleBlock(XmlNode& element, const QDWString& name) {
  XmlDocument style;
  const bool is_known = SafeName(name) && style.Load(CfgFilePath(Joined(name, L".xsty")));
  if (!is_known) style.Create(L"design");
  element.SetValue(L"styleFile", is_known ? name.Text() : L"");
  CopyTexts(element, *style.Root(),
            {{L"font", L"font", L"Arial"},
             {L"style", L"style", L"0"},
             {L"orientation", L"orientation", L"0.0"},
             {L"size", L"size", L"10.0"},
             {L"color", L"color", L"6060C0"}});
}

void WriteFormule(XmlNode& element, const Control& old) {
  const QDWString variable = old.node.Value(L"Var"), align = old.node.Value(L"Align");
  element.SetValue(L"value", variable.IsEmpty() ? variable : QDFormat(L"[%s]", variable.Text()));
  SetAlignment(element, align == L"LEFT" ? kLeft : align == L"RIGHT" ? kRight : kCenter, kCenter);
  element.SetValue(L"format", QDFormat(L".%d", ReadInt(old.node.Value(L"Decimal"))));
  SetFlag(element, L"thousandSeparator", false);
  WriteStyleBlock(element, old.node.Value(L"Style"));
}

void WriteScreen(XmlNode& element, const Control& old) {
  const QDWString name = old.node.Value(L"Action/ShowScreen/Name");
  element.SetValue(L"value", name.IsEmpty() ? name : Joined(name, L".xscn"));
}

void WriteForceVariables(XmlNode& element, const Control& old) {
  for (const XmlNode* variable : ChildrenAt(&old.node, L"Action/ForceVariables/Vars")) {
    CopyTexts(*element.NewChild(L"variable"), *variable,
              {{L"name", L"Name"}, {L"value", L"Value"}});
  }
}

void WriteShowDevice(XmlNode& element, const Control& old) {
  element.SetValue(L"device/value", old.node.Value(L"Action/ShowValues/Device"));
}

void WriteShowLogger(XmlNode& element, const Control& old) {
  const XmlNode& action = *old.node.Node(L"Action/ShowLogger");
  XmlNode& logger = *element.NewChild(L"logger");
  CopyTexts(logger, action, {{L"groupBy", L"GroupBy", L"WEEK"}, {L"period", L"Period", L"AUTO"}});
  for (const XmlNode* variable : ChildrenAt(&action, L"Vars")) {
    logger.NewChild(L"var")->SetValue(variable->Value(L"Name"));
  }
}

void WriteShowAlarms(XmlNode& element, const Control& old) {
  const XmlNode& action = *old.node.Node(L"Action/ShowAlarms");
  XmlNode& alarm = *element.NewChild(L"alarm");
  const QDWString group = action.Value(L"AlarmGroup", L"ALL");
  const auto converted = old.group_ids.find(group);
  alarm.SetValue(L"groupId", converted == old.group_ids.end() ? group : converted->second);
  CopyTexts(alarm, action, {{L"groupBy", L"GroupBy", L"WEEK"}, {L"totalize", L"Totalize", L"F"}});
}

void WriteConditioned(XmlNode& element, const Control& old) {
  for (const XmlNode* bitmap : ChildrenAt(&old.node, L"Bitmaps")) {
    XmlNode& control = *element.NewChild(L"control");
    SetCondition(control, *bitmap);
    XmlNode& image = *control.NewChild(L"image");
    image.SetValue(L"id", NewGuidText());
    DimensionPixels2mm(image, old);
    SetColor(image, 0xC06060);
    image.SetValue(L"valueFile", bitmap->Value(L"File"));
    SetAlignment(image, kCenter, kCenter);
    SetKeepsSize(image, true);
  }
}

// A fill has only a point; its box is a marker that stands on it.
void PlaceFillMarker(XmlNode& element, const Control& old) {
  constexpr double kMarkerPixels = 18, kOverlap = 0.5;
  const double x = NumberAt(old.node, L"X") * old.across, y = NumberAt(old.node, L"Y") * old.down;
  SetLength(element, L"x", x - kOverlap);
  SetLength(element, L"y", y - kMarkerPixels * old.down + kOverlap);
  SetLength(element, L"width", kMarkerPixels * old.across);
  SetLength(element, L"height", kMarkerPixels * old.down);
  SetLength(element, L"hotX", x);
  SetLength(element, L"hotY", y);
}

void WriteFloodfill(XmlNode& element, const Control& old) {
  SetFlag(element, L"simulate", false);
  for (const XmlNode* rule : ChildrenAt(&old.node, L"Colors")) {
    QDWString digits = rule->Value(L"RGB");
    digits.MakeUpper();
    const uint32_t rgb = HtoL(digits.Text(), digits.GetLength());
    XmlNode& control = *element.NewChild(L"control");
    SetColor(control, (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF));
    SetCondition(control, *rule);
  }
}

// The first that fits an old element holds.
constexpr struct Kind {
  const wchar_t* type;
  const wchar_t* needs;  // a node that the old element has
  const wchar_t* tag;
  std::optional<uint32_t> color;
  void (*write)(XmlNode& element, const Control& old);
  void (*place)(XmlNode& element, const Control& old) = DimensionPixels2mm;
} kKinds[] = {
    {L"LABEL", L"", L"formule", {}, WriteFormule},
    {L"ACTION", L"Action/ShowScreen", L"screen", 0xFF0000, WriteScreen},
    {L"ACTION", L"Action/ForceVariables", L"forceVariables", 0xFF7F00, WriteForceVariables},
    {L"ACTION", L"Action/ShowValues", L"show", 0x7F7F00, WriteShowDevice},
    {L"ACTION", L"Action/ShowLogger", L"show", 0x7F7F00, WriteShowLogger},
    {L"ACTION", L"Action/ShowAlarms", L"show", 0x7F7F00, WriteShowAlarms},
    {L"FLOODFILL", L"", L"floodfill", 0x7F3C00, WriteFloodfill, PlaceFillMarker},
    {L"BITMAP", L"", L"conditioned", 0x60C060, WriteConditioned},
};

bool AddElement(XmlNode& page, const Control& old) {
  const auto kind = std::ranges::find_if(kKinds, [&](const Kind& each) {
    return old.node.Value(L"Type") == each.type && old.node.Node(each.needs);
  });
  if (kind == std::end(kKinds)) return false;
  XmlNode& element = *page.NewChild(kind->tag);
  element.SetValue(L"id", NewGuidText());
  kind->place(element, old);
  if (kind->color) SetColor(element, *kind->color);
  kind->write(element, old);
  return true;
}

double MillimetresAPixel(const DisplayMetrics::Side& side) {
  return side.millimetres / side.pixels;
}

// A page that says nothing of its size has that of its picture, or else that of the display.
void WritePage(XmlNode& page, const XmlNode& old, const DisplayMetrics& display) {
  const QDWString file = old.Value(L"Screen/Image/File");
  const CxImage picture(FullPath(QDMeridaneSetup::Get().CfgPath(), file));
  double width = NumberAt(old, L"Screen/Image/Width");
  double height = NumberAt(old, L"Screen/Image/Height");
  if (width <= 0) width = picture.IsValid() ? picture.GetWidth() : display.across.pixels;
  if (height <= 0) height = picture.IsValid() ? picture.GetHeight() : display.down.pixels;
  SetLength(page, L"width", width * MillimetresAPixel(display.across));
  SetLength(page, L"height", height * MillimetresAPixel(display.down));
  page.SetValue(L"xgrid", L"0.0");
  page.SetValue(L"ygrid", L"0.0");
  page.SetValue(L"backgroundFile", file);
  const bool keeps_size = old.Value(L"Screen/Image/Scalable") != L"T";
  SetAlignment(page, keeps_size && picture.GetWidth() > width ? kLeft : kCenter,
               keeps_size && picture.GetHeight() > height ? kTop : kCenter);
  SetKeepsSize(page, keeps_size);
}

}  // namespace

bool QDTransformScadaCfgToXml::ScadaQDCfgFile2Xml(XmlNode& preferences) const {
  const QDWString list_path = Joined(kOldFolder, L"default.apl");
  XmlDocument list;
  if (!Exists(list_path) || !ReadBraces(list_path, list)) return false;
  preferences.SetValue(L"StartScreen", list.Value(L"Screens/StartScreen"));

  const auto for_each_file = [&](const wchar_t* part, const auto& convert) {
    for (const XmlNode* entry : ChildrenAt(list.Root(), part)) {
      if (entry->Value(L"File").IsEmpty()) continue;
      const QDWString path = FullPath(kOldFolder, entry->Value(L"File"));
      QDWString name, folder;
      ExtractNameFromPath(path, name, folder);
      if (XmlDocument old; ReadBraces(path, old)) convert(name, folder, old);
    }
  };
  for_each_file(L"Styles", [](const QDWString& name, const QDWString&, XmlDocument& old) {
    ModifyFormatStyleXml(name, old);
  });
  for_each_file(L"Screens", [&](const QDWString& name, const QDWString& folder, XmlDocument& old) {
    RebasePictures(old, folder);
    ModifyFormatScadaXml(name, old);
  });
  return true;
}

void QDTransformScadaCfgToXml::ModifyFormatScadaXml(const QDWString& name,
                                                    const XmlDocument& old) const {
  XmlDocument screen;
  XmlNode& page = *BeginDesign(screen, name).NewChild(L"page");
  WritePage(page, *old.Root(), display_);
  for (const XmlNode* control : ChildrenAt(old.Root(), L"Screen/Controls")) {
    if (!AddElement(page, {*control, MillimetresAPixel(display_.across),
                           MillimetresAPixel(display_.down), group_ids_})) {
      Log(L"an element \"%s\" of the screen \"%s\" is left out", control->Value(L"Type"), name);
    }
  }
  SaveDocument(screen, CfgFilePath(Joined(name, L".xscn")));
}
