#pragma once

#include "tools/string.h"

// The users that no configuration names.

// In whose name the program asks its own web server.
constexpr wchar_t kSystemUserName[] = L"MeridaneSystemUser";
// Made at random when the program starts; nobody else can log in as that user.
const QDWString& SystemUserPassword();

// Who may log in to an installation that allows access without an account. Other installations use
// the same pair.
constexpr wchar_t UnauthenticatedUserName[] = L"anonymous";
constexpr wchar_t UnauthenticatedUserPassword[] = L"quillmarb";
