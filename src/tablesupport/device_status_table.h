#pragma once

#include <vector>

#include "remote/http_request.h"
#include "remote/http_response.h"
#include "tools/string.h"

// The table of all connections and devices with their states, as a viewer shows it. Serves one
// request: name devices, Setup, CreateXmlCode.
class QDXmlCreatorTableDeviceStatus {
 public:
  // Restricts the table to the devices added, by id or name; false when there is none of that name.
  bool AddDevice(const QDWString& name);
  // Which parts are wanted (TableParts). Always true.
  bool Setup(uint32_t parts);
  // Answers with the document; the caller ends the response. Always true.
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response);
  int Type() const { return 7; }

 private:
  void AppendHeaders(std::string& out) const;
  void AppendRows(std::string& out) const;
  bool IsWanted(const wchar_t* name) const;

  std::vector<QDWString> devices_;
  uint32_t parts_ = 7;
};
