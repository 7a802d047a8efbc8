#pragma once

// The program's version, as users, files and peers are told.
constexpr wchar_t kProgramVersion[] = L"2.7.2a";
