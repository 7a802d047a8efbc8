#pragma once

#include <map>
#include <string>

// The pictures of driver types in one answer: devices name them by an id, which is good for that
// answer only, and each picture comes once.
class TypePictures {
 public:
  // An <image> that names the type's picture.
  void AppendReference(std::string& out, const wchar_t* type);
  // The pictures named so far, in order of their types.
  void AppendPictures(std::string& out) const;

 private:
  std::map<std::wstring, std::string> ids_;
};

std::string NewPictureId();
