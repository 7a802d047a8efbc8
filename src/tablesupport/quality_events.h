#pragma once

#include <string>

// How tables name a power-quality event.

struct QualityEventType {
  const char* image_id;
  int picture;
  int text;
};
// 0 is an interruption, 1 a sag, any other an overvoltage.
const QualityEventType& QualityEventTypeOf(int type);
// An <image> for each of them.
void AppendQualityEventImages(std::string& out);

// Pieces of a text block: how long it lasted, or more than that when its end was forced. Nothing
// for no time.
void AppendEventDuration(std::string& out, double milliseconds, bool end_forced);
