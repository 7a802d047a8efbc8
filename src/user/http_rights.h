#pragma once

#include <span>

#include "remote/http_request.h"
#include "remote/http_response.h"
#include "user/security_manager.h"

// Whether the request's user holds the right to a resource, with a type of QDSecurityManager. Every
// web service asks before it answers. Who has no valid login loses the body of his request.
//
// When it returns false it has written the whole refusal, with a challenge to log in, and only
// End() is left to call. While rights are not checked it returns true and touches nothing. Refusing
// takes 200 ms, and longer who tries passwords: see WrongLogins. A login serves one PUT or POST; a
// second with it is refused as stale.
bool CanAccessResourcesFromHttp(int type, const wchar_t* name, QDHttpRequest& request,
                                QDHttpResponse& response, bool is_applet);
// Asks for several rights, all of which the user must hold; a refusal names the first.
bool CanAccessResourcesFromHttp(std::span<const QDSecurityManager::QDResource> resources,
                                QDHttpRequest& request, QDHttpResponse& response, bool is_applet);

// Whether the request has the valid login of a user, whatever the user's rights.
bool IsLoggedIn(const QDHttpRequest& request);

bool QDSecurityManagerEnabled();
