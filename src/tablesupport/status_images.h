#pragma once

#include <string>

// Documents show a driver's status as the id of a picture, which viewers get once.

const char* StatusImageId(int status);
// Communicating, but the device or something below it needs attention.
constexpr char kStatusOkWarning[] = "STATUS_OK_WARNING";
constexpr char kStatusOkError[] = "STATUS_OK_ERROR";

// An <image> for each id.
void AppendStatusImages(std::string& out);
