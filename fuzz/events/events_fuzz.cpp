#include <arpa/inet.h>

#include <thread>

#include "events/event_feed.h"
#include "events/events_testing.h"
#include "fuzz/fuzz.h"

TEST(Fuzz, EventLog) {
  EventsPlant plant;
  plant.Load(EventXml(1, "A", "<notify>T</notify>"));
  const QDEventLog log(TestGuid(1), L"A", true);
  const auto day = [](int number) { return QDDateTime(2009, 3, number, 0, 0, 0, 0, 0); };
  log.Append(TestGuid(5), day(2), kEventActivated, "P&lt;1");
  log.Append(TestGuid(5), day(3), kEventAcknowledged, "");
  log.Append(TestGuid(6), day(9), kEventActivated, "Presión");
  for (const wchar_t* path :
       {L"C:\\Data\\2009\\03\\A 03-2009.dat", L"C:\\Data\\2009\\03\\A 03-2009.suc"}) {
    const std::string sound = plant.root.Read(path);
    ThrowAt(
        [&](std::string_view bytes) {
          plant.root.Write(path, bytes);
          QDHttpResponseText answer;
          plant.server.ProcessHttpServiceEventsLogger({}, answer, day(1), day(5));
          EXPECT_TRUE(XmlDocument().Parse(answer.text));
          EXPECT_EQ(answer.text.Find("Delay>-"), -1);
        },
        {sound});
    plant.root.Write(path, sound);
  }
}

TEST(Fuzz, EventsAndTimeTables) {
  EventsPlant plant;
  const std::string event = EventXml(
      1, "A",
      "<notify>T</notify><annotation>%a1%g1%d%</annotation><timeTable>w</timeTable><arguments><a>"
      "<value>1/3</value><format>03.2</format></a></arguments><actions><while><force><variable>"
      "[Plc.Level]</variable><value>9^99</value></force></while></actions><clientActions><while>"
      "<shellExecute><command>c</command><parameter>\"%n\\\" %c</parameter></shellExecute></while>"
      "</clientActions>");
  const std::string tables =
      "<days><d><id>d</id><name>D</name><slot><from>08:00</from><to>24:00</to></slot></d></days>"
      "<weeks><w><id>w</id><name>W</name><day2>c</day2></w></weeks><calendars><c><id>c</id><name>C"
      "</name><year><year>2024</year><month1><day1>d</day1><day8>w</day8></month1></year></c>"
      "</calendars>";
  ThrowAt(
      [&](std::string_view bytes) {
        XmlDocument document;
        if (!document.Parse(std::string(bytes).c_str())) return;
        QDEventSystem& system = QDEventSystem::Get();
        system.Reset();
        system.LoadTimeTableXml(document);
        system.LoadXml(document);
        for (const int day : {1, 1, 8}) plant.Check(1, QDDateTime(2024, 1, day, 7, 0, 0, 0, 0));
        EXPECT_TRUE(XmlDocument().Parse(plant.Notified().c_str()));
        EXPECT_TRUE(XmlDocument().Parse(
            plant.Ask(&QDEventServer::ProcessHttpServiceEventsActions).c_str()));
      },
      {"<main>" + tables + "<events>" + event + "</events></main>"});
}

// A mail server that says all at once, and no more.
TEST(Fuzz, MailServer) {
  QDTcpSocket listener;
  SocketAddress local;
  ASSERT_TRUE(listener.Listen(0, inet_addr("127.0.0.1")) && GetLocalAddress(listener, local));
  ThrowAt(
      [&](std::string_view bytes) {
        const std::jthread server([&] {
          QDTcpSocket socket;
          if (!socket.AcceptFrom(listener, 5000)) return;
          socket.Send(bytes.data(), static_cast<int>(bytes.size()));
          ShutdownSending(socket);
          socket.ReceiveDrop(1 << 16);
        });
        QDSmtp client("127.0.0.1", local.port, 0);
        client.SetUserPassword("u", "p");
        client.SetFrom("f");
        client.AddTo("a");
        client.AddTo("b");
        EXPECT_TRUE(client.Send("s", "b") || client.ErrorCode() >= 100);
      },
      {"220 m\r\n250-m\r\n250-8BITMIME\r\n250 AUTH CRAM-MD5 LOGIN\r\n334 PDE4OT4=\r\n535 No\r\n"
       "334 u\r\n334 p\r\n235 In\r\n250 f\r\n451 a\r\n250 b\r\n354 Go\r\n250 Sent\r\n221 Bye\r\n"});
}

// Whatever the file of earlier items holds, readers get the newest.
TEST(Fuzz, NewsFeed) {
  EventsPlant plant;
  XmlDocument settings;
  ASSERT_TRUE(settings.Parse("<RSS><active>T</active><items>2</items></RSS>"));
  ThrowAt(
      [&](std::string_view bytes) {
        plant.root.Write(L"..\\html\\channelevents.rss", bytes);
        QDEventFeed feed;
        feed.LoadRssCfg(settings.Root());
        feed.PublishRSS(L"Newest", L"", QDDateTime(2024, 1, 1, 0, 0, 0, 0, 0), kEventActivated);
        QDEventFeed::Save(feed.TakeNews().value());
        const std::string served = plant.root.Read(L"..\\html\\events.rss");
        EXPECT_NE(served.find("Newest"), served.npos) << bytes;
      },
      {"<channel><title>T</title><link>l</link><image><link>l</link></image><item><title>1</title>"
       "<link>l</link></item><item><title>2</title></item></channel>"});
}
