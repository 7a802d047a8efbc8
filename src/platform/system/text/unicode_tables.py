#!/usr/bin/env python3
"""Writes unicode_tables.h: classes and simple case pairs of the 16-bit units, from Python's own
Unicode data and the C library's simple case mapping. Run it by hand when the tables should follow
a newer Unicode version: ./unicode_tables.py > unicode_tables.h"""
import ctypes
import unicodedata

libc = ctypes.CDLL(None)
libc.setlocale.restype = ctypes.c_char_p
assert libc.setlocale(0, b"C.UTF-8")

UNITS = [u for u in range(0x80, 0x10000) if not 0xD800 <= u < 0xE000]


def case_rows(function, back):
    """Runs of units with one distance to their partner, each unit or every second one. Only true
    pairs count: the micro sign keeps its shape, though its capital would be a Greek one."""
    rows = []
    for unit in UNITS:
        partner = function(unit)
        if partner == unit or partner > 0xFFFF or back(partner) != unit:
            continue
        delta = (partner - unit) & 0xFFFF
        if rows and rows[-1][3] == delta:
            first, last, step, _ = rows[-1]
            distance = unit - last
            if distance in (1, 2) and (first == last or distance == step):
                rows[-1] = (first, unit, distance, delta)
                continue
        rows.append((unit, unit, 1, delta))
    return rows


def ranges(belongs):
    found = []
    for unit in UNITS:
        if not belongs(unit):
            continue
        if found and found[-1][1] == unit - 1:
            found[-1] = (found[-1][0], unit)
        else:
            found.append((unit, unit))
    return found


def table(kind, name, rows):
    cells = ["{" + ", ".join(f"0x{v:04X}" if v > 9 else str(v) for v in row) + "}" for row in rows]
    print(f"constexpr {kind} {name}[] = {{")
    line = "   "
    for cell in cells:
        if len(line) + len(cell) + 2 > 100:
            print(line)
            line = "   "
        line += f" {cell},"
    print(line)
    print("};\n")


print(f"""// Written by unicode_tables.py from Unicode {unicodedata.unidata_version}; not meant to be edited.
#pragma once

#include <cstdint>

// clang-format off
// Units first, first + step ... last, whose partner lies delta further (modulo 0x10000).
struct CaseRow {{ uint16_t first, last, step, delta; }};
struct UnitRange {{ uint16_t first, last; }};
""")
table("CaseRow", "kToUpper", case_rows(libc.towupper, libc.towlower))
table("CaseRow", "kToLower", case_rows(libc.towlower, libc.towupper))
table("UnitRange", "kLetters", ranges(lambda u: unicodedata.category(chr(u))[0] == "L"))
print("// clang-format on")
