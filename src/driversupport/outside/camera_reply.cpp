#include "driversupport/outside/camera_reply.h"

#include <cstring>

#include "platform/system/text/text.h"

namespace {

constexpr std::string_view kLineEnd = "\r\n";
constexpr std::string_view kHeadEnd = "\r\n\r\n";

bool BeginsWith(std::string_view text, std::string_view begin) {
  return text.size() >= begin.size() && CompareNoCase(text.data(), begin.data(), begin.size()) == 0;
}

// The value of the head's first line of that name; empty without one.
std::string_view Header(std::string_view head, std::string_view name) {
  for (;;) {
    const size_t end = head.find(kLineEnd);
    if (BeginsWith(head, name)) return head.substr(0, end).substr(name.size());
    if (end == head.npos) return {};
    head.remove_prefix(end + kLineEnd.size());
  }
}

std::string_view ContentType(std::string_view head) {
  const std::string_view type = Header(head, "Content-type:");
  return type.substr(std::min(type.find_first_not_of(" \t"), type.size()));
}

bool IsPicture(std::string_view head) {
  const std::string_view type = ContentType(head);
  return BeginsWith(type, "image/jpeg") || BeginsWith(type, "image/gif") ||
         BeginsWith(type, "image/png");
}

bool IsSuccess(const std::string& head) {
  constexpr size_t kStatusAt = 9;  // HTTP/1.1 200 OK
  return head.starts_with("HTTP/") && head.size() > kStatusAt &&
         ReadDouble(head.c_str() + kStatusAt) == 200;
}

}  // namespace

CameraReply::Result CameraReply::UpdateReceived(std::string_view bytes) {
  received_.append(bytes);
  while (result_ == kWaiting && Advance()) continue;
  searched_ = received_.size();
  if (result_ == kWaiting && received_.size() > kLongest) result_ = kFailed;
  return result_;
}

void CameraReply::End() {
  if (state_ == kBody && content_length_ == kToTheEnd && !received_.empty()) picture_(received_);
}

// False when the present state needs more bytes.
bool CameraReply::Advance() {
  std::string text;
  switch (state_) {
    case kHead:
      if (!TakeUpTo(kHeadEnd, text)) return false;
      if (IsSuccess(text)) streaming_ ? TakeStreamHead(text) : TakeHead(text);
      return true;
    case kBody:
      if (received_.size() < content_length_) return false;
      picture_(std::string_view(received_).substr(0, content_length_));
      result_ = kComplete;
      return true;
    case kBetweenParts:
      if (!TakeUpTo(boundary_line_, text)) return false;
      state_ = kPartHead;
      return true;
    case kPartHead:
      if (!TakeUpTo(kHeadEnd, text)) return false;
      state_ = IsPicture(text) ? kPart : kBetweenParts;
      return true;
    case kPart:
      return TakePart();
  }
  return false;
}

void CameraReply::TakeHead(const std::string& head) {
  const std::string text(Header(head, "Content-length:"));
  const double length = ReadDouble(text.c_str());
  const bool is_told = !text.empty();
  if (!IsPicture(head) || (is_told && (length < 1 || length > kLongest))) {
    result_ = kFailed;
    return;
  }
  content_length_ = is_told ? static_cast<size_t>(length) : kToTheEnd;
  state_ = kBody;
}

void CameraReply::TakeStreamHead(const std::string& head) {
  constexpr std::string_view kParameter = "boundary=";
  const std::string_view type = ContentType(head);
  const size_t parameter = type.find(kParameter);
  if (!BeginsWith(type, "multipart") || parameter == type.npos) return;
  // Cameras name their boundary in quotes or plain, with or without the dashes that begin its line.
  std::string_view token = type.substr(parameter + kParameter.size());
  if (token.starts_with('"')) token = token.substr(1, token.find('"', 1) - 1);
  token.remove_prefix(std::min(token.find_first_not_of('-'), token.size()));
  boundary_line_ = Format("\r\n--%s\r\n", token);
  closing_line_ = Format("\r\n--%s--", token);
  // The first boundary may follow the head at once.
  received_.insert(0, kLineEnd);
  state_ = kBetweenParts;
}

// A picture ends at the next boundary, whatever length its head has told.
bool CameraReply::TakePart() {
  const size_t boundary = Find(boundary_line_);
  const size_t end = std::min(boundary, Find(closing_line_));
  if (end == std::string::npos) return false;
  if (end > 0) picture_(std::string_view(received_).substr(0, end));
  Drop(end + boundary_line_.size());  // both lines are of one length
  state_ = end == boundary ? kPartHead : kHead;
  return true;
}

// `text` becomes what stands before the mark; both are taken off what was received.
bool CameraReply::TakeUpTo(std::string_view mark, std::string& text) {
  const size_t at = Find(mark);
  if (at == std::string::npos) return false;
  text = received_.substr(0, at);
  Drop(at + mark.size());
  return true;
}

size_t CameraReply::Find(std::string_view mark) const {
  const size_t from = searched_ - std::min(searched_, mark.size());
  const void* found =
      memmem(received_.data() + from, received_.size() - from, mark.data(), mark.size());
  return found ? static_cast<const char*>(found) - received_.data() : std::string::npos;
}

void CameraReply::Drop(size_t count) {
  received_.erase(0, count);
  searched_ = 0;
}
