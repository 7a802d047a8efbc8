#pragma once

#include "tools/string.h"

// The program reads and writes its own data through its web server, in the name of the user at the
// screen. Type (of QDSecurityManager) and name tell the right that the request needs: when the
// server refuses, a login for it is asked for. One such request runs at a time. While the server
// does not listen none does: another program may have its port.

// True, and `out` the answer's body, when the server answered 200. Type kSystem asks as the
// built-in system user, for whom nobody has to log in.
bool HttpGet(int type, const wchar_t* name, const QDString& uri, QDString& out);
// True when the server answered 204.
bool HttpPut(int type, const wchar_t* name, const QDString& uri, const void* body, int length);

// Asks another installation, with its user, who is not asked. One request to each of them
// runs at a time.
bool HttpGet(const QDString& host, int port, const QDString& uri, const char* user,
             const char* password, QDString& out);
bool HttpPut(const QDString& host, int port, const QDString& uri, const char* user,
             const char* password, const void* body, int length);

// Before the next request, the connections to that host are closed; all for null.
void CancelClientManager(const char* host);
