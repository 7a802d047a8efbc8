#include "toolsmfc/xml_clipboard.h"

#include "platform/ui/clipboard.h"

bool PutXmlToClipboard(const XmlNode& root) {
  QDString text(kGrowBy65535);
  root.CreateXmlCode(text);
  const auto* bytes = reinterpret_cast<const unsigned char*>(text.Text());
  return PutToClipboard(bytes, text.GetLength() + 1);
}

bool GetXmlFromClipboard(const wchar_t* root_tag, XmlDocument& document) {
  std::unique_ptr<unsigned char[]> bytes;
  const int size = GetFromClipboard(bytes);
  if (size < 0) return false;
  const std::string text(bytes.get(), bytes.get() + size);
  return document.Parse(text.c_str()) && document.Root()->Tag() == root_tag;
}
