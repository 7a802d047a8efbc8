#pragma once

#include "remote/http_request.h"
#include "remote/tcp_socket.h"

// Answers every request of the program's web server: static files below "html/" and the XML
// services below "services/". True when the connection can carry another request. Called by all
// workers of the server at once.
bool ProcessHttpRequest(QDTcpSocket& socket, QDHttpRequest& request);
