#include "platform/system/serial.h"

#include <asm/ioctls.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>

#include "platform/system/storage/files.h"

namespace {

constexpr int kWriteStall = 5000;  // milliseconds without progress

struct Speed {
  int baud_rate;
  speed_t code;
};
constexpr Speed kSpeeds[] = {{300, B300},     {600, B600},       {1200, B1200},    {2400, B2400},
                             {4800, B4800},   {9600, B9600},     {19200, B19200},  {38400, B38400},
                             {57600, B57600}, {115200, B115200}, {230400, B230400}};

speed_t SpeedCode(int baud_rate) {
  for (const Speed& speed : kSpeeds) {
    if (speed.baud_rate == baud_rate) return speed.code;
  }
  return B0;
}

tcflag_t SizeFlag(int byte_size) {
  constexpr tcflag_t kSizes[] = {CS5, CS6, CS7, CS8};
  return kSizes[std::clamp(byte_size, 5, 8) - 5];
}

tcflag_t ParityFlags(int parity) {
  switch (parity) {
    case LineSettings::kOdd:
      return PARENB | PARODD;
    case LineSettings::kEven:
      return PARENB;
    case LineSettings::kMark:
      return PARENB | PARODD | CMSPAR;
    case LineSettings::kSpace:
      return PARENB | CMSPAR;
    default:
      return 0;
  }
}

int OpenDevice(int number) {
  constexpr int kFlags = O_RDWR | O_NOCTTY | O_CLOEXEC | O_NONBLOCK;
  const std::string link = RootFolder() + "/serial/COM" + std::to_string(number);
  const int linked = open(link.c_str(), kFlags);
  if (linked >= 0 || errno != ENOENT || number < 1) return linked;
  // A link whose target has gone stands for a missing device, not for another one.
  if (char target; readlink(link.c_str(), &target, 1) >= 0) return -1;
  return open(("/dev/ttyS" + std::to_string(number - 1)).c_str(), kFlags);
}

}  // namespace

bool SerialPort::Open(int number, const LineSettings& settings) {
  if (IsOpen()) return true;
  descriptor_ = OpenDevice(number);
  // Also a second open within this program fails, and one by root.
  if (!IsOpen() || flock(descriptor_, LOCK_EX | LOCK_NB) != 0 || !SetSettings(settings)) {
    Close();
    return false;
  }
  int on = TIOCM_RTS;
  int off = TIOCM_DTR;
  ioctl(descriptor_, TIOCMBIS, &on);  // a pseudo-terminal has neither
  ioctl(descriptor_, TIOCMBIC, &off);
  DiscardInput();
  return IsOpen();
}

void SerialPort::Close() {
  if (IsOpen()) close(std::exchange(descriptor_, -1));
}

bool SerialPort::SetSettings(const LineSettings& settings) {
  settings_ = settings;
  termios line{};
  const speed_t speed = SpeedCode(settings.baud_rate);
  if (tcgetattr(descriptor_, &line) != 0 || speed == B0) return false;
  cfmakeraw(&line);
  line.c_cflag &= ~(CSIZE | CSTOPB | PARENB | PARODD | CMSPAR | CRTSCTS);
  line.c_cflag |= CLOCAL | CREAD | SizeFlag(settings.byte_size) | ParityFlags(settings.parity);
  if (settings.stop_bits != LineSettings::kOneStopBit) line.c_cflag |= CSTOPB;
  line.c_cc[VMIN] = 1;
  line.c_cc[VTIME] = 0;
  cfsetspeed(&line, speed);
  return tcsetattr(descriptor_, TCSANOW, &line) == 0;
}

bool SerialPort::Write(const BYTE* bytes, int n) {
  int written = 0;
  while (IsOpen() && written < n) {
    const ssize_t taken = write(descriptor_, bytes + written, n - written);
    if (taken > 0) {
      written += static_cast<int>(taken);
    } else if (errno == EAGAIN) {
      pollfd room{descriptor_, POLLOUT, 0};
      if (poll(&room, 1, kWriteStall) == 0) return false;
    } else if (errno != EINTR) {
      Close();
    }
  }
  return IsOpen() && tcdrain(descriptor_) == 0;
}

int SerialPort::Read(BYTE* buffer, int size, WakeSignal::Clock::time_point deadline,
                     const WakeSignal& signal) {
  if (!IsOpen()) return -1;
  if (size <= 0) {
    signal.SleepUntil(deadline);
    return 0;
  }
  if (signal.WaitReadable(descriptor_, deadline) != WakeSignal::kReady) return 0;
  const ssize_t n = read(descriptor_, buffer, size);
  if (n > 0) return static_cast<int>(n);
  if (n < 0 && (errno == EAGAIN || errno == EINTR)) return 0;
  Close();
  return -1;
}

void SerialPort::DiscardInput() {
  // Input only: clearing the output could take back a request that the device has not read yet.
  if (IsOpen() && tcflush(descriptor_, TCIFLUSH) != 0) Close();
}
