#pragma once

#include <atomic>
#include <chrono>
#include <list>
#include <memory>
#include <optional>
#include <string>
#include <thread>

#include "testing/simulated_unit.h"

// How requests and replies of a protocol are told apart on the line.
class SimulatedFraming {
 public:
  // A request without its frame, and what its reply's frame must repeat.
  struct Request {
    int station;
    Bytes body;
    Bytes header;
  };

  virtual ~SimulatedFraming() = default;
  // Takes the first whole request off `received`, and drops bytes that belong to none.
  virtual std::optional<Request> Take(Bytes& received) const = 0;
  virtual Bytes Wrap(const Request& request, int station, const Bytes& answer) const = 0;
};

extern const SimulatedFraming& kModbusRtu;
extern const SimulatedFraming& kModbusTcp;
// The body is the command with its data; the answer what follows the station.
extern const SimulatedFraming& kKorvex;
// All that has come is one request to station 0, and the answer goes out as it is: for datagrams.
extern const SimulatedFraming& kUnframed;

// A line with simulated devices on it, served by a thread of its own until it is destroyed: a TCP
// port that takes any number of clients, a UDP port, or a pseudo-terminal.
class SimulatedLine {
 public:
  explicit SimulatedLine(const SimulatedFraming& framing);
  SimulatedLine(const SimulatedLine&) = delete;
  SimulatedLine& operator=(const SimulatedLine&) = delete;
  ~SimulatedLine();

  // Units are added before the line opens, and outlive it. One answers each request to its station.
  void Add(SimulatedUnit& unit) { units_.push_back(&unit); }

  // One of these opens the line; false when the system refuses. Port 0 takes a free one. After
  // Close it may open again, at the same port.
  bool OpenTcp(int port = 0);
  bool OpenUdp(int port = 0);
  // Makes `link` a symbolic link to the terminal that a program opens as its serial port.
  bool OpenTerminal(const std::string& link);
  int Port() const { return port_; }
  // The baud rate that the program has set on its terminal.
  int Speed() const;
  // Takes the line away from all clients, like a cut cable or a pulled adapter.
  void Close();

  // How many clients have connected since the line was made.
  int Connections() const { return connections_; }
  // How many replies, or pieces of them, have gone out since then.
  int Replies() const { return replies_; }

 private:
  using Clock = std::chrono::steady_clock;
  struct Client;
  struct Reply;

  bool Start();
  bool OpenSocket(int type, int port);
  void Serve();
  void Schedule(Client& client, const SimulatedFraming::Request& request, SimulatedUnit& unit);
  int SendWhatIsDue();
  void ReadFrom(Client& client);

  const SimulatedFraming& framing_;
  std::vector<SimulatedUnit*> units_;
  int port_ = 0;
  std::string link_;
  std::atomic<int> connections_{0};
  std::atomic<int> replies_{0};

  // The thread's own while it runs.
  int listener_ = -1;
  int terminal_end_ = -1;  // held open so that a terminal without a client does not end
  int stop_ = -1;
  std::list<Client> clients_;
  std::thread thread_;
};
