// A year of 10 variables in quarter hours as a deflated table, in processor time: with a row a
// record beside a plain program that reads the same files and compresses the finished text, and
// with a row a day beside loading that year alone.
#include <zlib.h>

#include <cstdio>

#include "driversupport/logged/logger_data.h"
#include "measure.h"
#include "stored_year.h"
#include "testing/processes.h"

namespace {

constexpr struct {
  const char* name;
  uint16_t code;
} kVariables[] = {{"VI1", 4},  {"VI2", 5},   {"VI3", 6},   {"AI1", 8},   {"AI2", 9},
                  {"AI3", 10}, {"API1", 12}, {"API2", 14}, {"API3", 16}, {"AE", 2072}};

const QDDateTime kBegin(2023, 1, 1, 0, 0, 0, 0, 0), kEnd(2024, 1, 1, 0, 0, 0, 0, 0);

StoredYear Plant() {
  std::vector<uint16_t> codes;
  for (const auto& variable : kVariables) codes.push_back(variable.code);
  const auto number = [&](const QDDateTime& time, size_t place) -> uint32_t {
    const bool is_counter = place + 1 == codes.size();
    return is_counter ? time.Seconds() - kBegin.Seconds() : 2200 + std::rand() % 200;
  };
  return StoredYear(900, codes, number);
}

std::string TablePath(const char* period) {
  std::string path = "/services/logger/table.xml?begin=01012023?end=01012024?groupBy=YEAR?period=";
  path += period;
  for (const auto& variable : kVariables) AppendFormat(path, "?var=Line.%s", variable.name);
  return path;
}

// Asked from within: to start a client would count as our own time, and takes a millisecond.
void TakeDeflatedTable(int port, const char* period) {
  QDTcpSocket socket;
  const std::string request =
      "GET " + TablePath(period) + " HTTP/1.1\r\nAccept-Encoding: deflate\r\n\r\n";
  if (!socket.Connect("127.0.0.1", port)) std::abort();
  socket.Send(request.data(), static_cast<int>(request.size()));
  static char piece[256 << 10];
  int received = 0;
  while (const int got = std::max(socket.Receive(piece, sizeof piece), 0)) received += got;
  if (received < 10000) std::abort();
}

void ReadAndCompress(const QDDriverDevice& device, const std::string& text) {
  std::vector<char> block(64 << 10);
  for (int month = 1; month <= 12; ++month) {
    QDWString path;
    device.FileName(path, QDDateTime(2023, month, 1, 0, 0, 0, 0, 0), QDDriverDevice::kFileStd);
    std::ifstream file(NativePath(path), std::ios::binary);
    while (file.read(block.data(), static_cast<std::streamsize>(block.size()))) {
    }
  }
  static std::vector<Bytef> packed(compressBound(text.size()));
  uLongf size = packed.size();
  const auto* bytes = reinterpret_cast<const Bytef*>(text.data());
  if (compress2(packed.data(), &size, bytes, text.size(), 1) != Z_OK) std::abort();
}

void LoadYear() {
  QDLoggerInfo info;
  for (const auto& variable : kVariables) {
    info.AddVariable((L"Line." + Utf8ToWide(variable.name)).c_str());
  }
  QDLoggerData data;
  data.Setup(info);
  data.SelectData(kBegin, kEnd);
  const auto record = data.RecordGroup({}).Begin() + 1;
  for (size_t i = 0; i < std::size(kVariables); ++i) {
    if (!record->IsValid(static_cast<int>(i))) std::abort();
  }
}

// In turn for some seconds, as the machine's speed changes meanwhile: what counts is the middle of
// the ratios of two neighbours.
template <typename Ours, typename Peer>
void Compare(const char* what, Ours ours, const char* peer_name, Peer peer, double goal) {
  constexpr double kEnoughMs = 5000;
  const auto milliseconds = [](auto job) {
    const double before = ProcessorSeconds();
    job();
    return (ProcessorSeconds() - before) * 1000;
  };
  std::vector<double> our_times, peer_times, ratios;
  double all = 0;
  while (all < kEnoughMs) {
    our_times.push_back(milliseconds(ours));
    peer_times.push_back(milliseconds(peer));
    ratios.push_back(our_times.back() / peer_times.back());
    all += our_times.back() + peer_times.back();
  }
  std::printf("%s %.1f ms, %s %.1f ms: %.2f times (at most %g)\n", what, Median(our_times),
              peer_name, Median(peer_times), Median(ratios), goal);
}

}  // namespace

int main() {
  const StoredYear plant = Plant();
  const int port = plant.Port();

  // The first reading makes the files' indices.
  const std::string text =
      RunCommand(Format("curl -sg 'http://127.0.0.1:%d%s'", port, TablePath("FILE")));
  std::printf("%.1f MB of text\n", static_cast<double>(text.size()) / 1e6);
  const auto deflated = [port](const char* period) {
    return [=] { TakeDeflatedTable(port, period); };
  };
  Compare(
      "period FILE", deflated("FILE"), "reading and zlib at level 1",
      [&] { ReadAndCompress(plant.Device(), text); }, 1.5);
  Compare("period AUTO", deflated("AUTO"), "loading alone", LoadYear, 1.3);
}
