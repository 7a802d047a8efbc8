#include "web/process_http_request.h"

#include "driversupport/logged/loading_watch.h"
#include "tools/log_file.h"
#include "web/request_path.h"
#include "web/routes.h"
#include "web/services.h"
#include "web/value_room.h"

namespace {

// A target that was cut could ask for something else than it meant.
bool IsCut(const QDHttpRequest& request) {
  return request.Version() == 0 && request.URI().View().size() == QDHttpRequest::kLongestTarget;
}

bool Consume(std::string_view& path, std::string_view beginning) {
  if (!path.starts_with(beginning)) return false;
  path.remove_prefix(beginning.size());
  return true;
}

const WebRoute* FindRoute(int method, std::string_view path) {
  for (const WebRoute& route : WebRoutes()) {
    std::string_view rest = path;
    if (route.method == method && Consume(rest, route.group) && rest.starts_with(route.name)) {
      return &route;
    }
  }
  return nullptr;
}

bool Serve(WebCall& call, const WebRoute& route) {
  const WebRight& right = route.right;
  if (route.refusals == WebRoute::kForBrowsers) call.is_applet = false;
  if (right.type) {
    call.resource = right.find ? right.find(call) : QDWString(right.name);
    if (right.needs_resource && call.resource.IsEmpty()) return AnswerEmpty(call, 404);
    const bool may_ask = MayAccess(call, right.type, call.resource);
    if (right.event) {
      const QDWString& noted_name = right.find ? call.resource : QDWString();
      SaveWebSystemEvent(may_ask ? right.event : right.event + 1, noted_name, call);
    }
    if (!may_ask) return call.response.End();
  }
  return route.service(call);
}

bool RouteRequest(WebCall& call) {
  const int method = call.request.Method();
  if (method == QDHttpRequest::kGet) {
    if (call.path.empty()) {
      call.response.Setup(307, QDHttpResponse::kLocation, "/html/index.html");
      return call.response.End();
    }
    if (call.path.starts_with("html/")) return ServeStaticFile(call);
  }
  call.is_applet = call.path.find("?isApplet=true") != std::string_view::npos;
  if (Consume(call.path, "services/")) {
    if (const WebRoute* const route = FindRoute(method, call.path)) {
      call.path.remove_prefix(call.path.find('/') + 1);
      return Serve(call, *route);
    }
  }
  // "services/" in front of it does no harm.
  if (method == QDHttpRequest::kGet && Consume(call.path, "3.0/services/")) {
    return ServeConfiguration(call);
  }
  return AnswerEmpty(call, 404);
}

bool Process(QDTcpSocket& socket, QDHttpRequest& request) {
  QDHttpResponse response(&socket, request.Version() != 10);
  WebCall call{request, response, {}};
  const int method = request.Method();
  const bool has_body = method == QDHttpRequest::kPut || method == QDHttpRequest::kPost;

  QDString path;
  const bool is_path = NormalizeRequestPath(request.URI(), path);
  call.path = path.View();

  // Where a body is too long, or missing although the method has one, the next request's beginning
  // is unknown.
  const uint32_t length = request.ContentLength();
  const bool is_long = length > QDHttpRequest::kLongestBody;
  if (is_long || (has_body && length == 0 && is_path)) {
    AnswerEmpty(call, is_long ? 413 : 400);
    return false;
  }
  if (!has_body) request.DropBody();  // nobody asks for it

  if (IsCut(request)) return AnswerEmpty(call, 414);
  if (!is_path) return AnswerEmpty(call, 404);
  if (method != QDHttpRequest::kGet && !has_body) return AnswerEmpty(call, 501);
  ValueRoom room(socket);
  bool may_ask = request.Version() >= 11;
  const auto is_wanted = [&] {
    if (may_ask && !response.HasBegun() && PeerHasEnded(socket)) {
      // The viewer may have ended only its sending, and still wait for the answer: it then skips
      // this line. When the viewer has gone, the line breaks the connection.
      constexpr std::string_view kContinue = "HTTP/1.1 100 Continue\r\n\r\n";
      socket.Send(kContinue.data(), kContinue.size());
      may_ask = false;
    }
    // The server closes the connections when it stops.
    return socket.Connected();
  };
  const LoadingWatch watch(is_wanted, [&room](int64_t values) { room.Take(values); });
  for (;;) {
    try {
      WebCall attempt = call;
      return RouteRequest(attempt);
    } catch (const ValueRoom::Full&) {
      if (!response.Forget()) return false;  // closing tells that it is cut
      if (!room.Await()) return AnswerEmpty(call, 503);
      call.begins_again = true;
    }
  }
}

}  // namespace

bool ProcessHttpRequest(QDTcpSocket& socket, QDHttpRequest& request) {
  // What was sent cannot be taken back. Closing the connection tells the viewer that the answer is
  // cut.
  try {
    return Process(socket, request);
  } catch (const std::exception& problem) {
    const std::string_view uri = request.URI().View();
    LogLine("The request %s was not answered: %s\n", uri.substr(0, uri.find('?')), problem.what());
  } catch (...) {
    LogLine("A request was not answered: an exception of unknown kind\n");
  }
  return false;
}
