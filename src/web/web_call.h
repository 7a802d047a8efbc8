#pragma once

#include <string_view>
#include <vector>

#include "platform/system/storage/files.h"
#include "remote/http_request.h"
#include "remote/http_response.h"
#include "remote/tcp_socket.h"
#include "systemevents/system_events_server.h"
#include "tools/string.h"
#include "tools/xml/xml_elements.h"
#include "user/security_manager.h"

// One request on its way to the service that answers it.
struct WebCall {
  QDHttpRequest& request;
  QDHttpResponse& response;
  // What routing has left of the path: the service's name and its parameters.
  std::string_view path;
  // What the user has the right to, as the table of routes says.
  QDWString resource = {};
  // The viewer's own client asks for refusals in a form that its browser does not handle itself.
  bool is_applet = false;
  // Whether the diary notes the request also when the program's own windows ask.
  bool notes_own_windows = false;
  // Whether the request had to wait for room in memory, and begins again: the diary has it already.
  bool begins_again = false;
  // The body of a PUT or POST, ended by a zero that does not count. It is empty until MayAccess has
  // granted a right: parsed, a stranger's would take many times its size.
  const unsigned char* body = reinterpret_cast<const unsigned char*>("");
  uint32_t body_length = 0;

  // The value of the path's parameter of that name, "?begin=01012026?var=Meter1.VI1"; empty without
  // one. The last of several counts.
  std::string_view Value(std::string_view name, std::string_view missing = {}) const;
  QDWString Text(std::string_view name) const;
  QDWString XmlText(std::string_view name) const;  // with its entities replaced
  QDString Word(std::string_view name, std::string_view missing) const;
  int Number(std::string_view name) const;
  // Of a day alone, on demand its end.
  QDDateTime Time(std::string_view name, bool is_end = false) const;
  // Those of all parameters of that name, in their order.
  std::vector<std::string_view> Values(std::string_view name) const;
  std::vector<QDWString> Texts(std::string_view name) const;
  std::vector<QDWString> XmlTexts(std::string_view name) const;
};

// Answers a request; true when the connection can carry another one.
using WebService = bool (*)(WebCall& call);

// The parameters of a path, "?begin=01012026?var=Meter1.VI1": each begins with a question mark.
//   for (std::string_view parameter : WebParameters(call.path)) ...
class WebParameters {
 public:
  explicit WebParameters(std::string_view path) : path_(path) {}

  class Iterator {
   public:
    Iterator(std::string_view path, size_t mark) : path_(path), mark_(mark) {}
    std::string_view operator*() const { return path_.substr(mark_ + 1, Next() - mark_ - 1); }
    Iterator& operator++() {
      mark_ = Next();
      return *this;
    }
    bool operator!=(const Iterator& other) const { return mark_ != other.mark_; }

   private:
    size_t Next() const { return std::min(path_.find('?', mark_ + 1), path_.size()); }

    std::string_view path_;
    size_t mark_;
  };

  Iterator begin() const { return {path_, std::min(path_.find('?'), path_.size())}; }
  Iterator end() const { return {path_, path_.size()}; }

 private:
  std::string_view path_;
};

// Whether the parameter has that name; `value` is then what follows its equals sign.
inline bool IsParameter(std::string_view parameter, std::string_view name,
                        std::string_view& value) {
  if (!parameter.starts_with(name) || !parameter.substr(name.size()).starts_with('=')) return false;
  value = parameter.substr(name.size() + 1);
  return true;
}
// A value as wide text, with or without its XML entities replaced.
QDWString ParameterText(std::string_view value);
QDWString ParameterXmlText(std::string_view value);

// Each of the names once, in the order in which they first came.
std::vector<QDWString> EachOnce(std::vector<QDWString> names);

// Whether the request's user has the right to the resource, a type of QDSecurityManager. If not,
// the refusal is written: the service only ends the response. A device may be named as LockDriver
// finds it; the right must be to the very device that it finds.
bool MayAccess(WebCall& call, int resource_type, const wchar_t* resource_name);
// Whether he has the right to all of them, each asked once; the first refusal is written.
bool MayAccessAll(WebCall& call, int resource_type, const std::vector<QDWString>& names);
// Whether he has the right to the program as a whole.
inline bool MayAccessSystem(WebCall& call) {
  return MayAccess(call, QDSecurityManager::kSystem, L"SYSTEM");
}

// Notes in the program's diary who asked for what. Not while everybody may do everything, nor of
// the program's own windows; and of refusals without a valid login only some a minute.
bool SaveWebSystemEvent(int code, const wchar_t* resource_name, const WebCall& call);

// MayAccess, with its outcome in the diary.
bool MayAccessNoted(WebCall& call, int resource_type, const wchar_t* resource_name,
                    SystemEvent event, const wchar_t* noted_name);

// Answers with a whole XML document of present data.
bool AnswerDocument(WebCall& call, std::string_view xml);
// Answers with a document of that root element.
bool AnswerElement(WebCall& call, std::string_view root);
// An answer without a body.
bool AnswerEmpty(WebCall& call, int status);

// When the file was last written, in UTC.
QDDateTime LastWrite(const FileInfo& info);
