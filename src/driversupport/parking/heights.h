#pragma once

// How high a sensor hangs: in centimetres, and as the code that it is told.

constexpr int kLowestHeight = 150;

// The code of the nearest height that is possible for a sensor that reaches `highest`.
int HeightCode(int height, int highest);
// The least height that a code stands for, and the one that users are shown. What is no code
// counts as the lowest.
int LeastHeight(int code);
int ShownHeight(int code, int highest);
