#include "driversupport/devices/quality/quality_testing.h"
#include "driversupport/logged/logger_data.h"
#include "fuzz/fuzz.h"
#include "support/data_bytes.h"

namespace {

using FuzzQuality = QualityTest;

TEST_F(FuzzQuality, SetupFile) {
  ThrowAt(
      [](std::string_view bytes) {
        for (const auto model : {QDJandorSetupFile::kJandor, QDJandorSetupFile::kKestrom}) {
          QDJandorSetupFile setup(model);
          const bool taken = setup.FromBytes(bytes);
          EXPECT_EQ(setup.Bytes(), taken ? bytes : "");
          const AnalyserOptions options = {
              .max_harmonic = 50, .currents = true, .multi_flicker = true};
          setup.CreateValidFile(options);
          EXPECT_EQ(setup.FromBytes(setup.Bytes()) && setup.CheckValidFile(options), taken);
        }
      },
      {SimulatedAnalyser::UnprogrammedSetup(kJandoral, 3) + "more",
       SimulatedAnalyser::UnprogrammedSetup(kKestrom, 0)});
}

// Whatever it answers to its commands, in sound frames.
TEST_F(FuzzQuality, Answers) {
  class Answering : public AnalyserBench {
   public:
    using AnalyserBench::AnalyserBench;
    void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) override {
      const std::string_view request(reinterpret_cast<char*>(transaction.Request()),
                                     transaction.RequestLength());
      const bool is_command = request.starts_with('$') && request.size() >= 10;
      if (!is_command || !answer.starts_with(request.substr(7, 3))) {
        return AnalyserBench::DoTransaction(transaction, wait_reply);
      }
      const Bytes frame = kKorvex.Wrap({}, 1, ToBytes(std::string(answer.substr(3))));
      transaction.Receive(frame.data(), static_cast<int>(frame.size()));
    }
    std::string_view answer;  // behind the three letters of the command
  };
  BenchedAnalyser<Answering> analyser(kJandoral);
  analyser.state.options = "0315280100";
  analyser.state.SetValue(467, 8, 0x14FFFFFF);
  ThrowAt(
      [&](std::string_view bytes) {
        analyser.bench.answer = bytes;
        analyser.state.commands.clear();
        analyser.device->Start();
        analyser.Pass();
      },
      {"PAS38 35 37 33 38 35 37 33", "TAR0315280100", "RCL31/12/24 23:59:59",
       "VPS" + analyser.state.values.substr(3),
       "DIFSTD-PROG.STD01/02/24 00:00:0002/02/24 10:00:00"});
}

// At first files are stored whole or not at all, and what is stored can be loaded.
TEST_F(FuzzQuality, Records) {
  AnalyserFile measurements({{0x5000 + 310, 600}, {426, 2}, {316, 9}, {377, 1}, {301, 1}, {367, 1}},
                            {56, 63, 800, 801, 0x802E, 0x4000 + 501, 0xE000});
  AnalyserFile voltages({{0x2000 + 489, 1}, {363, 4}}, {0x5000 + 342, 343, 344, 345, 0x5000 + 896});
  AnalyserFile waves({{0x2000 + 489, 2}, {302, 500}, {340, 900}, {367, 1}, {386, 230}},
                     {0x5000 + 342, 343, 362, 344, 0x5000 + 896});
  AnalyserFile diary;
  const std::string runs = AnalyserFile::VoltageBlock({1, 9, 0xC001, 8});
  const std::string samples = AnalyserFile::SampleBlock(2, 8, {std::vector(18, 5)});
  for (const int at : {10, 610}) {
    measurements.Add(Unix(at), {1, 2, 3, 4, 5, 6, 7, 8});
    voltages.Add(Unix(at), {2, 500, 3, 1, 1.0 * runs.size()}, runs);
    waves.Add(Unix(at), {1, 500, 3, 1, 1.0 * samples.size()}, samples);
    diary.Add(Unix(at), {1});
  }

  QDDriverDeviceJandor jandor;
  QDDriverTCPDeviceKestrom kestrom;
  jandor.SetName(L"J");
  kestrom.SetName(L"K");
  jandor.SetSTDPath(L"C:\\data\\");
  kestrom.SetSTDPath(L"C:\\data\\");
  QDLoggerInfo info;
  for (const wchar_t* name : {L"J.VPNOMI1", L"J.KDV", L"J.PLT1", L"J.AE", L"J.ARMV1", L"J.FOV1",
                              L"J.VEVQ1", L"K.HXEVQ", L"K.FOXV1"}) {
    info.AddVariable(name);
  }
  const std::string folder = root_.Path() + "/drive_c/data";
  const auto store_and_load = [&](std::string_view image) {
    std::filesystem::remove_all(folder);
    const auto file = [&](QDModelDevice& device, QDDriverDevice::FileType type) {
      return DownloadedFile(device, type, image, At(0));
    };
    if (file(jandor, QDDriverDevice::kFileStd).SaveStdFileDownloaded() ==
        DownloadedFile::kDamaged) {
      EXPECT_FALSE(std::filesystem::exists(folder));
    }
    file(jandor, QDDriverDevice::kFileEvq).SaveStdFileDownloaded();
    file(kestrom, QDDriverDevice::kFileEvq).SaveEvqFileDownloaded();
    file(kestrom, QDDriverDevice::kFileEve).SaveEveFileDownloaded();
    // As when the same damage has come too often.
    DownloadedFile(kestrom, QDDriverDevice::kFileEvq, image, At(0), true).SaveEvqFileDownloaded();
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(At(-3600), At(3600));
  };
  ThrowAt(
      [&](std::string_view bytes) {
        store_and_load(bytes);
        // Again with sound check bytes in its header and first record, which lets the damage in.
        std::vector<uint8_t> sealed(bytes.begin(), bytes.end());
        if (sealed.size() < 22) return;
        const size_t header = GetBig16(&sealed[18]), record = GetBig16(&sealed[20]);
        if (header < 22 || record == 0 || header + record > sealed.size()) return;
        SealBlock(sealed.data(), header);
        SealBlock(&sealed[header], record);
        store_and_load(std::string(sealed.begin(), sealed.end()));
      },
      {measurements.Image(), voltages.Image(), waves.Image(), diary.Image()});
}

}  // namespace
