#include <gtest/gtest.h>

#include "fuzz/fuzz.h"
#include "plugins/relays/posted_form.h"

// The first line is the request's parameter, the rest its body.
TEST(Fuzz, RelayForm) {
  const auto field = [](const char* id, const char* value) {
    return std::string("<variable><id>") + id + "</id><value>" + value + "</value></variable>";
  };
  ThrowAt(
      [](std::string_view bytes) {
        const size_t line = bytes.find('\n');
        XmlDocument posted;
        if (!posted.Parse(std::string(bytes.substr(line + 1)).c_str())) return;
        const relay::Parameters parameters{QDWString(Utf8ToWide(bytes.substr(0, line)))};
        const relay::PostedForm form(L"R", parameters, posted);
        for (const wchar_t* name : {relay::kThresholdField, relay::kDelayField}) {
          const std::optional<int> wide = form.Get(name), row = form.Get(name, UINT8_MAX);
          EXPECT_TRUE(!wide || (*wide >= 0 && *wide <= UINT16_MAX));
          // No row is what is left of a larger number.
          EXPECT_TRUE(!row || (row == wide && *row <= UINT8_MAX));
        }
      },
      {"ch=3\n<f>" + field("channel3:R.threshold", "256") + field("channel03:R.delay", "4e2") +
           "</f>",
       "ch=1\n<f>" + field("channel1@x:R.delay", " 65535.0 ") +
           field("channel1:R.threshold", "-0.9") + "</f>"});
}
