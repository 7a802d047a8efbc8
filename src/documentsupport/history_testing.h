#pragma once

#include "documentsupport/document.h"
#include "documentsupport/row_period.h"
#include "platform/system/time/time.h"
#include "support/meridane_setup.h"
#include "testing/recorded_device.h"
#include "testing/temporary_root.h"
#include "testing/unheld_response.h"
#include "tools/xml/xml_testing.h"

// What the tests of tables and of graphs share: the device "A&B <1>", with variables of every kind.
class StoredHistory : public testing::Test {
 protected:
  StoredHistory() { SetLocalTimeZone("UTC"); }

  static QDDateTime At(int month, int day, int hour = 0, int minute = 0, int millisecond = 0) {
    return {2009, month, day, hour, minute, 0, millisecond, 0};
  }

  // A sag.
  static QDValueComplexEVQ Event(double value, double duration) {
    QDValueComplexEVQ event;
    event.SetEventType(1);
    event.SetValue(value);
    event.SetDuration(duration);
    return event;
  }

  // What the creator writes of these variables of the device, with the members below.
  template <typename Creator>
  XmlDocument Ask(Creator& creator, std::initializer_list<const wchar_t*> codes) const {
    for (const wchar_t* code : codes)
      creator.AddVariable((L"A&B <1>." + std::wstring(code)).c_str());
    creator.Setup(begin_, end_, period_, parts_, group_by_);
    UnheldResponse response(device_);
    EXPECT_TRUE(creator.CreateXmlCode(QDHttpRequest(), response));
    XmlDocument document;
    EXPECT_TRUE(document.Parse(response.text)) << response.text.Text();
    return document;
  }

  // Of each element with that tag, a line of its texts; of those with the given tags only, if any.
  // Shortened: without the device's name, and numbers without zeros at their end.
  static std::string Lines(const XmlNode* node, const wchar_t* tag,
                           const std::vector<QDWString>& only = {}) {
    if (!node) return "";
    if (node->Tag() == tag) return Line(*node, only) + "\n";
    std::string out;
    for (const XmlNode* child : node->Childs()) out += Lines(child, tag, only);
    return out;
  }
  static std::string Lines(const XmlDocument& document, const wchar_t* tag,
                           const std::vector<QDWString>& only = {}) {
    return Lines(document.Root(), tag, only);
  }

  QDDateTime begin_ = At(3, 1), end_ = At(4, 1);
  int period_ = RowPeriod::kAsStored;
  uint32_t parts_ = kPartsAll;
  QDString group_by_ = "MONTH";

  const TemporaryRoot root_;
  const QDMeridaneSetup setup_;
  RecordedDevice device_{L"A&B <1>",
                         {{L"V1"},
                          {L"V2"},
                          {L"AE", kFlagDiscriminable, kSampleDifferential, kUnitsWattHour, 3, 6},
                          {L"A", 0, kSampleAverage, kUnitsAmpere},
                          {L"MA", 0, kSampleAverage, kUnitsAmpere, 0, -3},
                          {L"PF", 0, kSamplePfAverage, kUnitsPowerFactor},
                          {L"HEVQ1", kFlagHalfCycleEvents, kSampleDiscrete, kUnitsPercent},
                          {L"HXEVQ", kFlagExtendedEvents, kSampleDiscrete},
                          {L"DEVQ1", kFlagDurationEvents, kSampleDiscrete, kUnitsPercent},
                          {L"DEVQ2", kFlagDurationEvents, kSampleDiscrete, kUnitsVolt},
                          {L"VEVQ1", kFlagVoltageEvents, kSampleDiscrete},
                          {L"VEVQ2", kFlagVoltageEvents, kSampleDiscrete},
                          {L"BOTH", kFlagVoltageEvents | kFlagDurationEvents, kSampleDiscrete},
                          {L"ARMV1", kFlagHarmonics},
                          {L"ARMVN", kFlagHarmonics},
                          {L"ARMX", kFlagHarmonics},
                          {L"ARM2V1"},
                          {L"ARM2VN"},
                          {L"ARM3VN"},
                          {L"FOV1", kFlagWaveform, kSampleSamples, kUnitsVolt, 0, 3},
                          {L"FOV2", kFlagWaveform, kSampleSamples},
                          {L"FOAN", kFlagWaveform, kSampleSamples, kUnitsAmpere},
                          {L"FOXV1", kFlagExtendedWaveform, kSampleSamples},
                          {L"FOXA1", kFlagExtendedWaveform, kSampleSamples, kUnitsAmpere},
                          {L"TMOV", kFlagMovements, kSampleDiscrete},
                          {L"KVT", kFlagClosures, kSampleDiscrete}}};

 private:
  static std::string Line(const XmlNode& node, const std::vector<QDWString>& only) {
    std::string out = WideToUtf8(node.Value().View());
    if (node.Tag() == L"image64" || (!only.empty() && !std::ranges::count(only, node.Tag()))) {
      out.clear();
    }
    if (out.starts_with("A&B <1>.")) out.erase(0, out.find('.') + 1);
    if (out.size() > 7 && out[out.size() - 7] == '.') {
      out.erase(out.find_last_not_of('0') + 1);
      if (out.ends_with('.')) out.pop_back();
    }
    for (const XmlNode* child : node.Childs()) {
      const std::string more = Line(*child, only);
      out += out.empty() || more.empty() ? more : "|" + more;
    }
    return out;
  }
};
