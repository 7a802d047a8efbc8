#pragma once

#include "tools/string.h"

// Names of variables: <device>.<variable>, split at the first point. A filter restricts one to the
// hours of a tariff: <discriminator file>[@<hour type>]:<device>.<variable>.
// Names of virtual drivers: <reserved prefix>_<the user's name>.

// Without a point the whole name is the variable.
void SplitDriverVariable(const wchar_t* name, QDWString& device, QDWString& variable);
QDWString JoinDriverVariable(const wchar_t* device, const wchar_t* variable);

// Splits the filter from the name at the last ":", and its parameter at the last "@" before it.
void SplitFilterDriverVariable(const wchar_t* name, QDWString& filter, QDWString& parameter,
                               QDWString& device, QDWString& variable);
// The name of a variable that may stand in square brackets, as formulas write it.
QDWString WithoutBrackets(const wchar_t* name);
// The device whose variable a name means, whatever filter stands in front: the one to ask rights
// for.
QDWString DeviceOfVariable(const wchar_t* name);
QDWString JoinFilterDriverVariable(const wchar_t* filter, const wchar_t* parameter,
                                   const wchar_t* device, const wchar_t* variable);

// A name without "R$" has no prefix. One with an unknown prefix leaves both empty.
void SplitDriverName(const wchar_t* name, QDWString& prefix, QDWString& rest);
QDWString JoinDriverName(const wchar_t* prefix, const wchar_t* rest);
