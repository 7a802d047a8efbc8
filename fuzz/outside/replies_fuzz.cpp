#include <cmath>

#include "driversupport/outside/camera_reply.h"
#include "driversupport/outside/merdan_replies.h"
#include "fuzz/fuzz.h"

TEST(Fuzz, CameraReplies) {
  // How the bytes are cut into pieces must not matter.
  const auto pictures_of = [](std::string_view bytes, bool streaming, size_t piece) {
    std::vector<std::string> pictures;
    CameraReply reply(streaming, [&](std::string_view found) { pictures.emplace_back(found); });
    for (size_t at = 0; at < bytes.size(); at += piece) {
      if (reply.UpdateReceived(bytes.substr(at, piece)) != CameraReply::kWaiting) break;
    }
    return pictures;
  };
  ThrowAt(
      [&](std::string_view bytes) {
        for (const bool streaming : {false, true}) {
          EXPECT_EQ(pictures_of(bytes, streaming, 1), pictures_of(bytes, streaming, 100000));
        }
      },
      {"HTTP/1.1 401 X\r\n\r\nHTTP/1.1 200 OK\r\nContent-type: image/png\r\n"
       "Content-length: 3\r\n\r\nabc",
       "HTTP/1.0 200 OK\r\nContent-type: multipart/x;boundary=--b\r\n\r\n--b\r\nContent-type: a\r\n"
       "\r\nx\r\n--b\r\nContent-type: image/gif\r\n\r\ny\r\n--b--"});
}

TEST(Fuzz, AnswersOfAnotherInstallation) {
  const QDWString names[] = {L"A.V", L"B.W"};
  const RecordRange range = {{2024, 3, 1, 0, 0, 0, 0, 0}, {2024, 3, 2, 0, 0, 0, 0, 0}};
  const auto expect_sound = [](const std::vector<RemoteValue>& values) {
    for (const RemoteValue& value : values)
      EXPECT_TRUE(value.place < 2 && std::isfinite(value.value));
  };
  ThrowAt(
      [&](std::string_view bytes) {
        std::vector<RemoteValue> values;
        RemoteDevices devices;
        EXPECT_TRUE(ReadRemoteValues(std::string(bytes), names, 0, values, devices) ||
                    values.empty());
        expect_sound(values);
        RemoteRecords records;
        EXPECT_TRUE(ReadRemoteRecords(std::string(bytes), names, 0, range, records) ||
                    records.empty());
        for (const auto& [date, fields] : records) {
          EXPECT_TRUE(date >= range.begin && date <= range.end);
          expect_sound(fields);
        }
      },
      {"<values><variable><id>A.STATUS</id><value>1</value></variable>"
       "<variable><id>A.V</id><value>1.5e30</value></variable><variable/></values>",
       "<g><record><dateTime>01032024101500</dateTime><field><id>B.W</id><value>-2</value></field>"
       "<field><id>A.V</id></field></record></g>"});
}
