#pragma once

#include "driversupport/devices/fennick.h"
#include "driversupport/devices/hadrel.h"
#include "tools/format.h"
#include "tools/text_id.h"

// The channels of the I/O modules, as their documents and dialogs know them.
namespace iomodule {

// Channels of one kind, numbered from 1.
struct Family {
  const wchar_t* prefix;  // of the variables' codes
  int count;
  int title, unnamed;  // texts: of them all, and of one by its number
  bool outputs;

  QDWString Code(int number) const { return QDFormat(L"%s%d", prefix, number); }
  // The element of the device's node that holds what the user said of them, and its children.
  const wchar_t* ListTag() const { return outputs ? L"Outputs" : L"Inputs"; }
  const wchar_t* EntryTag() const { return outputs ? L"Output" : L"Input"; }
  QDWString PathOf(int number) const {
    return QDFormat(L"%s/%s?Num=%d?", ListTag(), EntryTag(), number);
  }
  // Null when the user said nothing of that channel, or when the device has no node.
  const XmlNode* Entry(const XmlNode* device, int number) const {
    return device ? device->Node(PathOf(number)) : nullptr;
  }
};

inline constexpr Family kAnalogInputs{L"AII", kHadrelAnalogInputs, 540_text, 565_text, false};
inline constexpr Family kAnalogOutputs{L"AOI", kHadrelAnalogOutputs, 541_text, 661_text, true};
inline constexpr Family kHadrelInputs{L"DI", kHadrelDigitals, 570_text, 572_text, false};
inline constexpr Family kHadrelOutputs{L"DO", kHadrelDigitals, 571_text, 573_text, true};
inline constexpr Family kFennickInputs{L"DI", QDDriverDeviceFennick::kInputs, 570_text, 572_text,
                                       false};
inline constexpr Family kFennickOutputs{L"DO", QDDriverDeviceFennick::kOutputs, 571_text, 573_text,
                                        true};

// The channels of a family that lie in one housing: the module's own, or its expansion's.
struct Bank {
  const Family& family;
  int first, last;
  int columns;
  bool in_expansion = false;

  // The name that users know the housing by.
  QDWString Housing(const QDDriver& driver) const;
};

inline constexpr Bank kAnalogInputBank{kAnalogInputs, 1, kAnalogInputs.count, 4};
inline constexpr Bank kAnalogOutputBank{kAnalogOutputs, 1, kAnalogOutputs.count, 2};
inline constexpr Bank kOwnInputs{kHadrelInputs, 1, 6, 3};
inline constexpr Bank kExpansionInputs{kHadrelInputs, 7, kHadrelDigitals, 6, true};
inline constexpr Bank kOwnOutputs{kHadrelOutputs, 1, 8, 4};
inline constexpr Bank kExpansionOutputs{kHadrelOutputs, 9, kHadrelDigitals, 5, true};

// By their codes in posted forms; stored and shown as they stand.
inline constexpr const wchar_t* kSignalTypes[] = {L"0-20 mA", L"4-20 mA", L"0-? V"};
constexpr int kLargestScale = 65535;

// What an analog channel shows at the two ends of its signal.
struct Scale {
  QDWString unit = {};
  double zero = 0, full_scale = 100;
  int type = 0;  // in kSignalTypes

  // An output needs a span: a forced value is divided by it.
  bool IsInOrder(const Family& family) const {
    return family.outputs ? zero < full_scale : zero <= full_scale;
  }
  bool operator==(const Scale&) const = default;
};

// What the user says of one channel.
struct ChannelSetup {
  int number;
  QDWString description = {};
  std::optional<Scale> scale = {};

  // Into the device's node; what else its entry holds stays.
  void Store(XmlNode& device, const Family& family) const;
  bool operator==(const ChannelSetup&) const = default;
};

// What the user can set up of a model.
struct Module {
  const Family &inputs, &outputs;
  bool scaled;
  // Hands the two lists to the running driver; either may be null.
  void (*update)(QDDriver& driver, const XmlNode* inputs, const XmlNode* outputs);
};

template <typename Driver>
void UpdateChannels(QDDriver& driver, const XmlNode* inputs, const XmlNode* outputs) {
  static_cast<Driver&>(driver).UpdateUserInputsOutputs(inputs, outputs);
}
inline constexpr Module kHadrel{kAnalogInputs, kAnalogOutputs, true,
                                UpdateChannels<QDDriverDeviceHadrel>};
inline constexpr Module kFennick{kFennickInputs, kFennickOutputs, false,
                                 UpdateChannels<QDDriverDeviceFennick>};

// Merges the channels of a posted form into the device's node, and passes over those that are not
// valid. False without a node. For web threads.
bool WriteInputsOutputsSetup(const Module& module, QDDriver& driver, const XmlNode& form);

}  // namespace iomodule
