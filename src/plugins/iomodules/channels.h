#pragma once

#include "driversupport/devices/modules/fennick.h"
#include "driversupport/devices/modules/hadrel.h"
#include "driversupport/parking/galdor.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

// The channels of the I/O modules, as their documents and dialogs know them.
namespace iomodule {

// Channels of one kind, numbered from 1.
struct Family {
  const wchar_t* prefix;  // of the variables' codes
  int count;
  int title, unnamed;  // texts: of them all, and of one by its number
  const wchar_t* tag;  // of what the user said of one, below the element "<tag>s" of the device

  bool IsOutputs() const { return std::wstring_view(tag) == L"Output"; }
  QDWString Code(int number) const { return QDFormat(L"%s%d", prefix, number); }
  QDWString ListTag() const { return QDFormat(L"%ss", tag); }
  QDWString PathOf(int number) const { return QDFormat(L"%ss/%s?Num=%d?", tag, tag, number); }
  // Null when the user said nothing of that channel, or when the device has no node.
  const XmlNode* Entry(const XmlNode* device, int number) const {
    return device ? device->Node(PathOf(number)) : nullptr;
  }
};

constexpr Family Inputs(int count) { return {L"DI", count, 570_text, 572_text, L"Input"}; }
constexpr Family Outputs(int count) { return {L"DO", count, 571_text, 573_text, L"Output"}; }

inline constexpr Family kAnalogInputs{L"AII", kHadrelAnalogInputs, 540_text, 565_text, L"Input"};
inline constexpr Family kAnalogOutputs{L"AOI", kHadrelAnalogOutputs, 541_text, 661_text, L"Output"};
inline constexpr Family kHadrelInputs = Inputs(kHadrelDigitals);
inline constexpr Family kHadrelOutputs = Outputs(kHadrelDigitals);
inline constexpr Family kFennickInputs = Inputs(QDDriverDeviceFennick::kInputs);
inline constexpr Family kFennickOutputs = Outputs(QDDriverDeviceFennick::kOutputs);
inline constexpr Family kGaldorInputs = Inputs(QDDriverDeviceGaldor::kInputs);
inline constexpr Family kGaldorOutputs = Outputs(QDDriverDeviceGaldor::kOutputs);
inline constexpr Family kGaldorCounters{L"CDP", QDDriverDeviceGaldor::kCounters, 34011_text,
                                        34013_text, L"Counter"};

// A Galdor has the second half of its counters only while it counts both ways.
inline int CountersOf(QDDriver& galdor) {
  return kGaldorCounters.count /
         (static_cast<QDDriverDeviceGaldor&>(galdor).CountsBothWays() ? 1 : 2);
}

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

  // An output needs a span, also in the decimals that are stored: a forced value is divided by it.
  bool IsInOrder(const Family& family) const;
};

// A model whose channels are set up one by one, in its node.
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
// valid. False without a node, and for a scale that is no number. For web threads.
bool MergeChannels(const Module& module, QDDriver& driver, const XmlNode& form);

// A Galdor's lists of inputs, outputs and counters, as a document. Writing replaces all three, and
// removes one that is not posted. False without a node, and for lists of absurd depth. For web
// threads.
bool ReadInputsOutputsSetup(QDDriver& galdor, QDString& xml);
bool ReplaceLists(QDDriver& galdor, const XmlNode& posted);

}  // namespace iomodule
