#pragma once

#include <span>

// The fixed list of the driver types that the system knows. QDMeridaneSetup answers questions about
// it; the indexes are also those of the pictures in the device image list.

// How many children of one type a connection may hold.
struct CAllowedChild {
  static constexpr int kUnlimited = 0xFFFF;

  const wchar_t* type;
  int maximum = kUnlimited;
};

struct CDriverInfo {
  const wchar_t* type;
  const wchar_t* family;
  bool has_analog_view;
  bool has_text_view;
  // Picture resources.
  int small_image;
  int medium_image;
  int large_image;
  std::span<const CAllowedChild> allowed = {};
};

constexpr int kDriverTypes = 66;
constexpr int kNoOwnImage = 157;  // the picture of a type without pictures of its own

// The catalogue's word for a type as a configuration has it: two also stand there in capitals. Any
// other text comes back as it is.
const wchar_t* CatalogueWord(const wchar_t* type);

// The rows in order. In the car-park program one row has other pictures.
std::span<const CDriverInfo, kDriverTypes> DriverCatalogue(bool car_park);
