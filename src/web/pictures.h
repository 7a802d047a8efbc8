#pragma once

#include <string>

// Pictures of files as web answers carry them: the XML that describes one, or nothing. The services
// know no picture formats, so the program hands them the function that does, before the server
// starts.
void SetWebPictures(std::string (*from_file)(const wchar_t* path));

// Encoded at the first request and kept for the process, with magenta as transparent colour. Empty
// for what is no picture.
const std::string& PictureFile(const wchar_t* path);
