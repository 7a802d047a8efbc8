#pragma once

#include <span>
#include <string_view>

// The fixed list of the driver types that the system knows, and what is true of each before any
// driver of it exists. What holds for a few types only is asked where it matters. The indexes are
// also those of the pictures in the device image list.

struct CDriverInfo {
  enum Allowed : unsigned {
    kSelect = 1,  // may be chosen in the configuration
    kSetUp = 2,   // has a device set-up
    // What the web services ask of every type: the user's right
    kAskToForce = 4,      // ... to force outputs
    kAskToSetUp = 8,      // ... to write the set-up
    kChangeStation = 16,  // the user may change the station number
    kShareStation = 32,   // a device may have the station number of another one on its line
    kKeepValues = 64      // a lost instrument's last values go on being shown
  };
  // The lines below which a device may stand. A parent is one of them for its children.
  enum Line : unsigned {
    kNoLine = 0,
    kSerial = 1,  // also behind a gateway that passes all on
    kUdp = 2,
    kModbus = 4,  // over TCP
    kModule = 8,  // of an Xarel or a Zephan
    kBus = 16,    // of a car park
    kJandor = 32  // TCP, for the power-quality analysers
  };
  struct Stations {
    int lowest = 0, highest = 0;
    int hex_digits = 0;   // that people write them with; 0: they are decimal
    int most_on_bus = 0;  // devices of this type
  };
  static constexpr int kUnlimited = 0xFFFF;

  const wchar_t* type;
  const wchar_t* family;  // which is also its group where devices are added
  bool has_analog_view;
  bool has_text_view;
  // Picture resources.
  int small_image;
  int medium_image;
  int large_image;
  unsigned allowed = 0;  // of Allowed
  Stations stations = {};
  unsigned lines = kNoLine;        // below which it may stand
  const wchar_t* own_lines = L"";  // at the top: how it may be connected, such as "UDP ModbusTCP"
  Line carries = kNoLine;          // what it is to its children

  // Whether it is no device, but a line for devices.
  bool IsConnection() const { return *own_lines && !(allowed & kSetUp); }
  // How many may stand below one such parent; 0 for none.
  int MostBelow(const CDriverInfo& parent) const {
    if (!(lines & parent.carries)) return 0;
    return parent.carries == kBus ? stations.most_on_bus : kUnlimited;
  }
};

extern const int kDriverTypes;
constexpr int kNoOwnImage = 157;  // the picture of a type without pictures of its own

// The catalogue's word for a type as a configuration has it: two also stand there in capitals. Any
// other text comes back as it is.
const wchar_t* CatalogueWord(const wchar_t* type);

// The rows in order. In the car-park program one row has other pictures.
std::span<const CDriverInfo> DriverCatalogue(bool car_park);
// The row of exactly this word; one that allows nothing when there is none.
const CDriverInfo& DriverInfo(std::wstring_view type);
