#pragma once

#include "remote/http_request.h"
#include "remote/http_response.h"

// All connections and devices as a tree, each with the picture of its state: by connection, or by
// driver type. On demand also what each is and where it is connected, and the pictures.
// Serves one request: Setup, CreateXmlCode.
class QDXmlCreatorDeviceStatusTree {
 public:
  enum TreeType : uint32_t { kByConnection = 0, kByDriver = 1 };

  // Which parts are wanted (TableParts; the tree itself always comes) and how it is arranged; any
  // other type means by connection. Always true.
  bool Setup(uint32_t parts, uint32_t tree_type);
  // Answers with the document; the caller ends the response. Always true.
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response);
  int Type() const { return 7; }

 private:
  uint32_t parts_ = 7;
  uint32_t tree_type_ = kByConnection;
};
