#include "fuzz/fuzz.h"
#include "plugins/iomodules/simulated.h"
#include "plugins/testing/posted.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr wchar_t kChannels[] = L"type=INPUTSOUTPUTS";

std::string Form(const char* kind) {
  return "<f>" +
         PostedChannel(kind, 2,
                       {{"description", "A &amp; B"},
                        {"unit", "m"},
                        {"zero", "0.000001"},
                        {"fullScale", "1e1"},
                        {"type", "1"}}) +
         "</f>";
}

TEST(Fuzz, HadrelForm) {
  HadrelPlant plant;
  ScreenOf(plant.Driver());  // registers the documents
  ThrowAt(
      [&](std::string_view bytes) {
        PostSetup(plant, kChannels, bytes);
        for (const XmlNode* output : ChildrenAt(plant.configuration.DeviceNode(L"2"), L"Outputs")) {
          EXPECT_LT(ReadDouble(output->Value(L"Zero")), ReadDouble(output->Value(L"FullScale")));
        }
      },
      {Form("analogInput"), Form("analogOutput")});
}

TEST(Fuzz, FennickForm) {
  FennickPlant plant;
  ScreenOf(plant.Driver());
  ThrowAt([&](std::string_view bytes) { PostSetup(plant, kChannels, bytes); },
          {Form("analogInput"), Form("analogOutput")});
}

TEST(Fuzz, GaldorLists) {
  GaldorPlant plant;
  ScreenOf(plant.Driver());
  ThrowAt(
      [&](std::string_view bytes) { PostSetup(plant, kChannels, bytes); },
      {"<m><Inputs><Input><Num>8</Num><Description>A &lt;%d</Description></Input></Inputs></m>",
       "<m><Outputs><Output><Num>4</Num><State>NORMALLY_CLOSE</State></Output></Outputs>"
       "<Counters><Counter><Num>5</Num><Description>In</Description></Counter></Counters></m>"});
}

}  // namespace
