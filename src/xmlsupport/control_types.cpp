// The controls that a layout makes itself, by their type.
#include "xmlsupport/button_controls.h"
#include "xmlsupport/input_controls.h"

namespace {

template <typename Control>
std::shared_ptr<QDDriverControl> Make() {
  return std::make_shared<Control>();
}

// From type 1 on.
constexpr std::shared_ptr<QDDriverControl> (*kMakers[])() = {
    Make<QDDriverControlLabel>,       Make<QDDriverControlValue>, Make<QDDriverControlBar>,
    Make<QDDriverControlResetMaxMin>, Make<QDDriverControlBox>,   Make<QDDriverControlTab>,
    Make<QDDriverControlStatus>,      Make<QDDriverControlCheck>,
};

}  // namespace

QDDriverControl* QDDriverLayout::AddControl(int type, int size) {
  if (type < 1 || type > std::ssize(kMakers)) return nullptr;
  const std::shared_ptr<QDDriverControl> control = kMakers[type - 1]();
  Add({{size, screen::Piece(control)}});
  return control.get();
}
