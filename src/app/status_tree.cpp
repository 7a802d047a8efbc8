#include "app/status_tree.h"

#include "imagesupport/image_text.h"
#include "support/text_block.h"
#include "tools/xml/xml_document.h"

namespace {

// The rendered text of a node, or the fallback when it has none.
QDWString TextOf(const XmlNode& node, const wchar_t* path, const QDWString& fallback) {
  const XmlNode* text = node.Node(path);
  QDWString rendered;
  return text ? ParseXMLText(*text, rendered) : fallback;
}

StatusTree::Device ReadDevice(const XmlNode& node) {
  StatusTree::Device device;
  device.type = node.Value(L"type");
  device.name = TextOf(node, L"complexName/text", node.Value(L"name"));
  const XmlNode* info = node.Node(L"info");
  if (!info) return device;
  device.picture = info->Value(L"imageId");
  for (const XmlNode* paragraph : info->Childs()) {
    if (paragraph->Tag() != L"text") continue;
    QDWString rendered;
    if (!device.text.IsEmpty()) device.text += L"\r\n\r\n";
    device.text += ParseXMLText(*paragraph, rendered);
  }
  return device;
}

CBitmap ReadPicture(const XmlNode& image) {
  CBitmap picture;
  COLORREF behind = kMagenta;
  DecodeBase64Image(image.Value(L"image64"), picture, behind);
  return picture.WithKey(behind);
}

std::vector<StatusTree::Node> ReadNodes(const XmlNode& parent, const StatusTree& tree) {
  std::vector<StatusTree::Node> nodes;
  for (const XmlNode* child : parent.Childs()) {
    if (child->Tag() != L"device") continue;
    StatusTree::Node& node = nodes.emplace_back();
    node.id = child->Value(L"id");
    node.state = child->Value(L"imageId");
    const auto device = tree.devices.find(node.id);
    node.label = device == tree.devices.end() ? TextOf(*child, L"text", L"?") : device->second.name;
    node.nodes = ReadNodes(*child, tree);
  }
  return nodes;
}

}  // namespace

bool ReadStatusTree(const QDString& xml, StatusTree& tree) {
  XmlDocument document;
  if (!document.Parse(xml) || !document.IsOK()) return false;
  tree.id = document.Value(L"id");
  tree.view = document.Value(L"type");
  for (const XmlNode* child : document.Root()->Childs()) {
    if (child->Tag() == L"image") tree.pictures[child->Value(L"imageId")] = ReadPicture(*child);
  }
  if (const XmlNode* devices = document.Node(L"devices")) {
    for (const XmlNode* device : devices->Childs()) {
      tree.devices[device->Value(L"id")] = ReadDevice(*device);
    }
  }
  if (const XmlNode* views = document.Node(L"views")) {
    for (const XmlNode* view : views->Childs()) {
      tree.views.push_back({view->Value(L"id"), TextOf(*view, L"text", L"?")});
    }
  }
  if (const XmlNode* root = document.Node(L"root")) tree.nodes = ReadNodes(*root, tree);
  return true;
}
