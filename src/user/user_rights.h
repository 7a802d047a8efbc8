#pragma once

class CWnd;

// What the person at the screen may do. All of the window thread.

// Whether the user holds the right, with a type of QDSecurityManager. Without it a login is asked
// for over the given window, up to three times; without a window the answer is false.
bool CanAccessResources(int type, const wchar_t* name, CWnd* window);

// Logs the user out and switches the checks on, which reads the users anew, or off. Only while the
// web server is stopped. Returns `on`.
bool EnableSecurityManager(bool on);

// Always true.
bool UserLoginOut();
bool IsUserAuthentified();

// Asks for the login that a request of another thread waits for. Always true.
bool UserContextAuthorized(CWnd* window, int type, const wchar_t* name);
