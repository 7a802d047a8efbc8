#pragma once

#include <cstdint>

// Numbers of the sizes the engine is designed for, on every machine.
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;

// The answer of system calls: 0 is false, anything else true.
using BOOL = int32_t;
constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;

// A wait without a limit, wherever a call takes milliseconds.
constexpr DWORD INFINITE = 0xFFFFFFFF;
