#include "tools/xml/xml_document.h"

#include <utility>

#include "platform/system/storage/files.h"
#include "tools/paths.h"
#include "tools/xml/xml_elements.h"
#include "tools/xml/xml_parser.h"
#include "tools/xml/xml_path.h"
#include "tools/xml/xml_store.h"
#include "tools/xml/xml_text.h"
#include "tools/xml/xml_writer.h"

namespace {

QDWString ToWide(std::string_view utf8) {
  QDWString wide;
  if (utf8.empty()) return wide;
  // Nearly all texts are ASCII.
  wchar_t* units = wide.GetBuffer(static_cast<int>(utf8.size()));
  char all = 0;
  for (size_t i = 0; i < utf8.size(); ++i) {
    units[i] = utf8[i];
    all |= utf8[i];
  }
  if (all < 0) {
    wide.Assign(Utf8ToWide(utf8));
  }
  return wide;
}

}  // namespace

XmlDocument::XmlDocument() = default;
XmlDocument::~XmlDocument() = default;

XmlDocument::XmlDocument(const XmlNode& node) : file_name_(node.Document().FileName()) {
  Create(node.Tag());
  *root_ = node;
}

XmlDocument::XmlDocument(const XmlDocument& other) { *this = other; }

XmlDocument& XmlDocument::operator=(const XmlDocument& other) {
  if (this == &other) return *this;
  Reset();
  if (other.root_) {
    Create(other.root_->Tag());
    *root_ = *other.root_;
  }
  file_name_ = other.file_name_;
  dirty_ = other.dirty_;
  return *this;
}

XmlStore& XmlDocument::Store() {
  if (!store_) store_ = std::make_unique<XmlStore>(this);
  return *store_;
}

void XmlDocument::Reset() {
  root_ = nullptr;
  store_.reset();
  dirty_ = false;
}

void XmlDocument::Create(const wchar_t* tag) {
  // The tag may be one of this document's own.
  auto store = std::make_unique<XmlStore>(this);
  XmlNode* root = store->NewNode(store->Tag(WideToUtf8(tag)));
  Reset();
  store_ = std::move(store);
  root_ = root;
}

bool XmlDocument::Load(const wchar_t* path) {
  Reset();
  SetFileName(path);
  std::string bytes;
  return ReadFileBytes(file_name_, bytes) && Parse(std::move(bytes));
}

bool XmlDocument::Parse(const char* text) { return Parse(std::string(text)); }

bool XmlDocument::Parse(std::string bytes) {
  Reset();
  if (bytes.size() > INT32_MAX) return false;
  XmlStore& store = Store();
  root_ = ParseXml(store, store.KeepSource(std::move(bytes)));
  if (!root_) Reset();
  return root_ != nullptr;
}

bool XmlDocument::Save() {
  if (!root_) return false;
  XmlWriter code;
  code.Write(kXmlDeclaration);
  code.Write(*root_);
  if (!ReplaceFile(file_name_, code.Bytes())) {
    CreateDirectoryW(file_name_);
    if (!ReplaceFile(file_name_, code.Bytes())) return false;
  }
  dirty_ = false;
  return true;
}

bool XmlDocument::SaveAs(const wchar_t* path) {
  SetFileName(path);
  return Save();
}

void XmlDocument::CreateXmlCode(QDString& out, bool with_header) const {
  out.Empty();
  if (with_header) out.Assign(kXmlDeclaration);
  if (root_) root_->CreateXmlCode(out);
}

bool XmlDocument::SaveXmlCode(FILE* stream, bool with_header) const {
  if (with_header &&
      fwrite(kXmlDeclaration.data(), 1, kXmlDeclaration.size(), stream) != kXmlDeclaration.size()) {
    return false;
  }
  return !root_ || root_->SaveXmlCode(stream);
}

XmlDocument::XmlNode* XmlDocument::Node(const wchar_t* path) {
  return root_ ? root_->Node(path) : nullptr;
}
const XmlDocument::XmlNode* XmlDocument::Node(const wchar_t* path) const {
  return root_ ? root_->Node(path) : nullptr;
}
QDWString XmlDocument::Value(const wchar_t* path, const wchar_t* fallback) const {
  return root_ ? root_->Value(path, fallback) : QDWString(fallback);
}
bool XmlDocument::Erase(const wchar_t* path) { return root_ && root_->Erase(path); }

const QDWString& XmlDocument::Tag(const wchar_t* text, int length) {
  return Store().Tag(WideToUtf8({text, static_cast<size_t>(length)}))->wide;
}

XmlDocument::XmlNode::XmlNode(XmlDocument* document, const wchar_t* tag, int length)
    : XmlNode(document->Store().Tag(
          WideToUtf8(length < 0 ? std::wstring_view(tag)
                                : std::wstring_view(tag, static_cast<size_t>(length))))) {}

XmlDocument::XmlNode::~XmlNode() {
  tag_->store->DeleteChildren(this);
  tag_->store->DropText(this);
}

XmlDocument::XmlNode& XmlDocument::XmlNode::operator=(const XmlNode& other) {
  XmlStore& store = *tag_->store;
  // Complete before the old content goes: the other may be part of it.
  XmlNode copy(store.Tag(other.tag_->utf8));
  store.CopyInto(&copy, other);
  SwapContent(copy);
  return *this;
}

XmlDocument& XmlDocument::XmlNode::Document() const { return tag_->store->Document(); }
const QDWString& XmlDocument::XmlNode::Tag() const { return tag_->wide; }

QDWString XmlDocument::XmlNode::Value() const { return ToWide({text_, text_length_}); }
void XmlDocument::XmlNode::SetValue(const wchar_t* text) {
  tag_->store->SetText(this, WideToUtf8(text));
}

int XmlDocument::XmlNode::Size() const {
  return static_cast<int>(std::distance(ChildsBegin(), ChildsEnd()));
}

XmlDocument::XmlNode* XmlDocument::XmlNode::AddChild(std::unique_ptr<XmlNode> node) {
  XmlNode* child = tag_->store->NewNode(node->tag_);
  child->SwapContent(*node);
  XmlStore::Append(this, child);
  return child;
}

XmlDocument::XmlNode* XmlDocument::XmlNode::NewChild(const wchar_t* tag) {
  XmlNode* child = tag_->store->NewNode(tag_->store->Tag(WideToUtf8(tag)));
  XmlStore::Append(this, child);
  return child;
}

void XmlDocument::XmlNode::RemoveChild(XmlNode* node) {
  for (XmlNode* child : Childs()) {
    if (child == node) return tag_->store->DeleteChild(this, child);
  }
}

void XmlDocument::XmlNode::Reset() { tag_->store->DeleteChildren(this); }

XmlDocument::XmlNode* XmlDocument::XmlNode::Node(const wchar_t* path) {
  return XmlPath::Find(this, path).node;
}
const XmlDocument::XmlNode* XmlDocument::XmlNode::Node(const wchar_t* path) const {
  return XmlPath::Find(const_cast<XmlNode*>(this), path).node;
}

QDWString XmlDocument::XmlNode::Value(const wchar_t* path, const wchar_t* fallback) const {
  const XmlNode* node = Node(path);
  return node ? node->Value() : QDWString(fallback);
}

void XmlDocument::XmlNode::SetValue(const wchar_t* path, const wchar_t* value) {
  tag_->store->SetText(XmlPath::FindOrMake(this, path), WideToUtf8(value));
}
void XmlDocument::XmlNode::SetValue(const wchar_t* path, const char* utf8) {
  tag_->store->SetText(XmlPath::FindOrMake(this, path),
                       IsCleanUtf8(utf8) ? std::string_view(utf8) : CleanUtf8(utf8));
}
void XmlDocument::XmlNode::SetValue(const wchar_t* path, int value) {
  SetValue(path, Format("%d", value).c_str());
}
void XmlDocument::XmlNode::SetValue(const wchar_t* path, double value) {
  SetValue(path, Format("%f", value).c_str());
}
void XmlDocument::XmlNode::SetValue(const wchar_t* path, uint32_t value) {
  SetValue(path, Format("%u", value).c_str());
}

bool XmlDocument::XmlNode::Erase(const wchar_t* path) {
  const XmlPath::Found found = XmlPath::Find(this, path);
  if (!found.node || !found.parent) return false;
  tag_->store->DeleteChild(found.parent, found.node);
  return true;
}

bool XmlDocument::XmlNode::EraseTag(const wchar_t* tag) {
  for (auto at = ChildsBegin(); at != ChildsEnd();) {
    XmlNode* child = *at++;
    if (child->Tag() == tag) tag_->store->DeleteChild(this, child);
  }
  return true;
}

bool XmlDocument::XmlNode::EraseTag(const wchar_t* tag, int index) {
  for (XmlNode* child : Childs()) {
    if (child->Tag() != tag || index-- > 0) continue;
    tag_->store->DeleteChild(this, child);
    return true;
  }
  return false;
}

void XmlDocument::XmlNode::CreateXmlCode(QDString& out) const {
  XmlWriter code;
  code.Write(*this);
  out.SetGrowPolicy(kGrowBy65535);
  out.Append(code.Bytes().data(), static_cast<int>(code.Bytes().size()));
}

bool XmlDocument::XmlNode::SaveXmlCode(FILE* stream) const {
  XmlWriter code;
  code.Write(*this);
  return fwrite(code.Bytes().data(), 1, code.Bytes().size(), stream) == code.Bytes().size();
}

void XmlDocument::XmlNode::SwapContent(XmlNode& other) {
  std::swap(tag_, other.tag_);
  std::swap(text_, other.text_);
  std::swap(text_length_, other.text_length_);
  std::swap(text_is_owned_, other.text_is_owned_);
  std::swap(text_is_plain_, other.text_is_plain_);
  std::swap(first_child_, other.first_child_);
}
