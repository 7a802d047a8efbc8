#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// IPv4 sockets, called by any thread.
//
// A handle is this layer's own number, not a descriptor. Once closed it stays refused, also to a
// thread that still holds it, while descriptors are given to other files. A call that waits ends
// with failure when another thread closes its socket. Programs that are started inherit none.
// Failures leave their reason in errno; EBADF stands for a closed socket.
using SOCKET = uint32_t;
constexpr SOCKET INVALID_SOCKET = 0xFFFFFFFF;

struct SocketAddress {
  uint32_t address = 0;  // in network byte order; 0 means every interface
  uint16_t port = 0;     // in the machine's byte order; 0 lets the system choose

  bool operator==(const SocketAddress&) const = default;
};

// What is sent goes out at once, however short; a listener's port is free again after a restart.
SOCKET OpenTcpSocket();
// Another socket may share its port; broadcasts are allowed.
SOCKET OpenUdpSocket();
// Both ends of a connection within the program.
bool OpenSocketPair(SOCKET ends[2]);
// False when it is closed already. The peer still gets all that was sent.
bool closesocket(SOCKET socket);

bool BindSocket(SOCKET socket, const SocketAddress& local);
bool ListenSocket(SOCKET socket);
// Waits for a connection.
SOCKET AcceptSocket(SOCKET listener);
// Gives up on a silent host after the limit.
bool ConnectSocket(SOCKET socket, const SocketAddress& peer, int limit_ms = 20000);
// Ends the sending direction: the peer reads to the end of what was sent.
bool ShutdownSending(SOCKET socket);

// Whether there is something to receive or accept, or the peer has ended: 1 yes, 0 not within
// `milliseconds` (-1: no limit), -1 failure.
int WaitReadable(SOCKET socket, int milliseconds);
// Waits for several, until one of them is readable: which ones are readable, broken or closed.
std::vector<bool> WaitAnyReadable(std::span<const SOCKET> sockets, int milliseconds);
// Bytes that can be received without waiting; -1 on failure. Of datagrams the length of the first.
int PendingBytes(SOCKET socket);
// Bytes sent that the peer has not taken yet; -1 on failure.
int UntakenBytes(SOCKET socket);
// Whether nothing can come any more: the peer has ended and all that it sent is read, or the
// connection is broken.
bool PeerHasEnded(SOCKET socket);

// Wait for at least one byte, and return how many came: 0 when the peer has ended, -1 on failure.
int ReceiveBytes(SOCKET socket, void* buffer, int size);
// Look at the bytes only: they stay to be received.
int PeekBytes(SOCKET socket, void* buffer, int size);
// One datagram, cut to `size`; `sender` may be null.
int ReceiveDatagram(SOCKET socket, void* buffer, int size, SocketAddress* sender);

// Wait until the system has taken all bytes, and return how many it took: fewer when the connection
// broke meanwhile, -1 when it took none.
int SendBytes(SOCKET socket, const void* bytes, int length);
int SendDatagram(SOCKET socket, const void* bytes, int length, const SocketAddress& peer);
// How much the system takes off a sender's hands before the peer reads.
bool SetSendBuffer(SOCKET socket, int bytes);

bool GetLocalAddress(SOCKET socket, SocketAddress& local);
// False when the socket is not connected.
bool GetPeerAddress(SOCKET socket, SocketAddress& peer);

// A dotted address, or the first one of a host name, which may take the time of a network request.
bool ResolveHost(const char* host, uint32_t& address);
std::string DottedAddress(uint32_t address);
