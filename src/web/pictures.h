#pragma once

#include <string>

// Pictures as web answers carry them: the XML that describes one, or nothing. The services know no
// picture formats, so the program hands them the functions that do.
struct WebPictures {
  std::string (*from_file)(const wchar_t* path);
  std::string (*from_resource)(int id);
};
// Before the server starts.
void SetWebPictures(const WebPictures& pictures);

// Encoded at the first request and kept for the process, each with magenta as transparent colour.
// Empty for what is no picture.
const std::string& PictureFile(const wchar_t* path);
const std::string& PictureResource(int id);
