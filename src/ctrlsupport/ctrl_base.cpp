#include "ctrlsupport/ctrl_base.h"

#include <ranges>

#include "ctrlsupport/buttons.h"
#include "imagesupport/image_text.h"
#include "platform/ui/controls.h"
#include "support/text_block.h"
#include "tools/format.h"
#include "toolsmfc/layout.h"

namespace {

template <typename Map>
auto ValuesOf(const Map& map, const QDWString& key) {
  const auto [first, last] = map.equal_range(key);
  return std::ranges::subrange(first, last) | std::views::values;
}

}  // namespace

bool QDCtrlGenericSupport::AddImage(const XmlNode& image) {
  if (++pictures_ > kMostPictures) return false;
  const QDWString id = image.Value(L"imageId");
  const CBitmap picture = DecodeImage64(image.Value(L"image64"));
  if (id.IsEmpty() || picture.IsEmpty()) return false;
  images_.emplace(id, picture);
  return true;
}

CBitmap QDCtrlGenericSupport::GetImage(const XmlNode* image) {
  if (!image || ++pictures_ > kMostPictures) return {};
  if (!image->Node(L"imageId")) return DecodeImage64(image->Value(L"image64"));
  const auto found = images_.find(image->Value(L"imageId"));
  return found == images_.end() ? CBitmap() : found->second;
}

void QDCtrlGenericSupport::AddControl(QDCtrlCheck& check) {
  checks_.emplace(check.Id(), &check);
  if (ties_ >= kMostTies) return;
  for (QDCtrlMultiCheck* button : ValuesOf(buttons_, check.Id())) {
    button->AddCheck(check);
    ++ties_;
  }
}

void QDCtrlGenericSupport::AddControl(QDCtrlMultiCheck& button) {
  for (const QDWString& id : button.CheckIds()) {
    if (ties_ >= kMostTies) return;
    buttons_.emplace(id, &button);
    for (QDCtrlCheck* check : ValuesOf(checks_, id)) {
      button.AddCheck(*check);
      ++ties_;
    }
  }
}

void QDCtrlBase::Create(CWnd& parent, QDCtrlGenericSupport& support, const XmlNode& element,
                        QDCtrlBase* owner) {
  support_ = &support;
  size_ = ReadInt(element.Value(L"size"));
  id_ = element.Value(L"id");
  CreateChild(&parent, {0, ui::kPanel, {}, {.disabled = element.Value(L"enabled", L"T") != L"T"}},
              {});
  ParseXml(element, owner);
  SetLayout([this](const RECT& client) { Layout(client); });
}

void QDCtrlBase::Layout(const RECT& client) {
  if (CWnd* inner = GetDlgItem(kInner)) inner->MoveWindow(client);
}

SIZE QDCtrlBase::NeededSize() const {
  constexpr int kAroundText = 12;
  const CWnd* inner = GetDlgItem(kInner);
  if (!inner || inner->GetWindowText().IsEmpty()) return {};
  const SIZE text = inner->GetFont().TextSize(inner->GetWindowText());
  return {text.cx + kAroundText, text.cy};
}

void QDCtrlBase::CreateInner(CWnd& inner, const ui::Kind& kind, const XmlNode& element,
                             bool with_text, const ui::Traits& traits, int id) {
  const QDWString text = with_text ? XmlText(&element) : QDWString();
  if (const XmlNode* font = element.Node(L"font")) inner.SetFont(CreateXmlFont(*font));
  inner.CreateChild(this, {id, kind, text.Text(), traits}, {});
}

void QDCtrlBase::Join(QDCtrlBase* owner) {
  if (owner) owner->children_.push_back(this);
}

void QDCtrlBase::TellChoice() const {
  if (on_choice) on_choice();
}

QDWString XmlText(const XmlNode* element) {
  QDWString text;
  if (const XmlNode* block = element ? element->Node(L"text") : nullptr) ParseXMLText(*block, text);
  return text;
}

CFont CreateXmlFont(const XmlNode& font) {
  constexpr double kLargest = 2000;  // tenths of a point
  const QDWString name = font.Value(L"name"), style = font.Value(L"style");
  const double size = std::clamp(ReadDouble(font.Value(L"size", L"100.0")), 0.0, kLargest);
  const int attributes = style == L"BOLD"         ? CFont::kBold
                         : style == L"ITALIC"     ? CFont::kItalic
                         : style == L"ITALICBOLD" ? CFont::kBold | CFont::kItalic
                                                  : CFont::kPlain;
  return EzCreateFont(name.IsEmpty() ? L"MS Sans serif" : name.Text(), static_cast<int>(size), 0,
                      attributes, 0);
}

CBitmap DecodeImage64(const QDWString& text) {
  constexpr int kLongestSide = 128;
  CBitmap picture;
  DecodeBase64Image(text, picture);
  return std::max(picture.Width(), picture.Height()) > kLongestSide ? CBitmap() : picture;
}

const XmlNode* LayoutElement(const XmlNode& element) {
  const XmlNode* last = nullptr;
  for (const XmlNode* child : element.Childs()) {
    if (child->Tag() == L"horizontal" || child->Tag() == L"vertical") last = child;
  }
  return last;
}

XmlNode& AppendValue(XmlNode& result, const wchar_t* tag, const wchar_t* id, const wchar_t* value) {
  XmlNode& element = *result.NewChild(tag);
  element.SetValue(L"id", id);
  element.SetValue(L"value", value);
  return element;
}

QDWString ResultNumber(double number) { return QDFormat(L"%.3f", number); }
