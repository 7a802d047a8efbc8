#pragma once

#include "tools/string.h"

// Every number that people see or type goes through here. Texts use the separators of the user's
// regional settings.

// The nearest whole number, an exact half toward zero.
int roundi(double x);
// The nearest whole number, of any size; the C library's round() moves halves away from zero.
double RoundHalfToZero(double x);

// Rounded to so many decimals, an exact half toward zero; -1 gives x as it is, -2 rounds to
// hundreds.
double FormatNumber(double x, int decimals);
// Rounded away from zero; -1 gives a whole number.
double DCeil(double x, int decimals);

// The text of x, twelve significant digits at most; returns its length. A negative count of
// decimals is a maximum: zeros at the end are left out. What does not fit becomes "*.**".
int FormatNumber(QDWString& out, double x, int decimals, bool thousands);
int FormatNumber(QDString& out, double x, int decimals, bool thousands);
QDWString NumberText(double x, int decimals, bool thousands = true);

// x with zeros before it up to so many digits; returns the length, or -1 with `out` untouched when
// digits is negative.
int FormatInteger(QDWString& out, int x, int digits);
int FormatInteger(QDString& out, int x, int digits);

// Whether the text is a number as the user writes them, with so many decimals at most (negative:
// any). An empty text is one.
bool IsValidNumber(const wchar_t* text, int max_decimals);
bool IsValidNumber(const char* text, int max_decimals);
// The text without its thousands separators.
QDWString& UnformatNumber(const wchar_t* text, QDWString& out);

// The value of what the user typed, with his separators; 0 when it is no number.
double ReadUserNumber(const wchar_t* text);

// The format of numbers in reports, screens and annotations: "3.2" is three digits and up to two
// decimals, "03.02" the same filled with zeros on both sides. -1 stands for any count.
void ParseFormat(const QDWString& format, int& integers, int& decimals, bool& left_padding,
                 bool& right_padding);
// The text of x in that format; "#" when x is no finite number, stars when it does not fit.
void FormatDouble(QDWString& out, double x, int integers, int decimals, bool thousands,
                  bool left_padding, bool right_padding);
