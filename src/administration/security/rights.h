#pragma once

#include <vector>

#include "tools/xml/xml_document.h"

// What a profile can have rights on.

// Where the devices and the groups of calculated variables are found; either may be null. Screens
// and reports are the files of the configuration folder.
struct GuardedThings {
  const XmlNode* comm_system;
  const XmlDocument* calculated_variables;
};

// One thing that a right can be granted on.
struct Guarded {
  QDWString id;  // as a right names it
  QDWString name;
  QDWString type = {};  // of a device: its word
};

// One kind of right.
struct RightKind {
  const wchar_t* type;  // as a profile's "Resource" names it
  int verb;             // texts: what it allows,
  int noun;             // and on what; 0: a device's type, or nothing
  int picture;          // 0: that of the device's type
  std::vector<Guarded> (*list)(const GuardedThings& things);  // on which it can be granted
};

// In the order in which a profile keeps its rights.
enum RightKinds {
  kDeviceRight,
  kDeviceForce,
  kDeviceSetup,
  kScreenRight,
  kScreenForce,
  kReportRight,
  kEventRight,
  kCalculatedRight,
  kSpecialRight,
  kRightKinds,
};
const RightKind& KindOfRight(int kind);

// The name of a device's type for people; its word when the product has none.
QDWString TypeName(const Guarded& device);
