#include "events/smtp.h"

#include <algorithm>

#include "events/mail_text.h"
#include "platform/system/threads.h"
#include "remote/md5.h"
#include "tools/base64.h"
#include "tools/format.h"

namespace {

constexpr int kReplyWindowMs = 5000;
constexpr int kLeastPatienceMs = 20000;
constexpr uint32_t kMostBeforeTextMs = 60000;
constexpr size_t kLongestLine = 512;
constexpr size_t kLongestReply = 1 << 16;
constexpr int kCodeLength = 3;

bool IsAddress(std::string_view text) { return text.find_first_of("\r\n") == text.npos; }

std::string Generate_SMTP_CRAM_MD5(const std::string& password, const std::string& challenge) {
  return HmacMd5(password, challenge);
}

}  // namespace

QDSmtp::QDSmtp(const char* server, int port, int extra_timeout_ms)
    : server_(server),
      port_(port),
      text_limit_ms_(std::max(kLeastPatienceMs, kReplyWindowMs + extra_timeout_ms)) {}

void QDSmtp::SetUserPassword(const char* user, const char* password) {
  logs_in_ = true;
  user_ = user ? std::optional<std::string>(user) : std::nullopt;
  password_ = password ? std::optional<std::string>(password) : std::nullopt;
}

void QDSmtp::SetFrom(const char* address) { from_ = address; }

bool QDSmtp::Send(const char* subject, const char* body, const QDWString& id) {
  ClearError();
  left_ = recipients_;
  reply_limit_ms_ = std::min(text_limit_ms_, kMostBeforeTextMs);
  socket_.Attach(OpenTcpSocket());
  bool sent;
  {
    std::vector<QDString> deferred;
    const WakeSignal::SocketScope scope(cancelled_, socket_);
    sent = Connect() && SendInit() && (!logs_in_ || SendAuthentification()) &&
           SendFromTo(deferred) && SendData(subject, body, id);
    if (sent) {
      left_ = std::move(deferred);
      SendEnd();
    }
  }
  socket_.Close();
  return sent;
}

bool QDSmtp::Connect() {
  SocketAddress peer{0, static_cast<uint16_t>(port_)};
  return (ResolveHost(server_, peer.address) && ConnectSocket(socket_, peer)) ||
         Fail("Unable open connection to smtp server");
}

// The server speaks first: some take a client that does not wait for a sender of spam. Strict ones
// want to be greeted with a full name or an address.
bool QDSmtp::SendInit() {
  SocketAddress own;
  GetLocalAddress(socket_, own);
  BeginReply();
  if (!ReadResponse(kDone) || !Ask("EHLO [" + DottedAddress(own.address) + "]", kDone)) {
    return false;
  }
  offers_ = reply_;
  return true;
}

bool QDSmtp::SendAuthentification() {
  static constexpr struct {
    const char* word;
    bool (QDSmtp::*log_in)();
  } kMechanisms[] = {{"MD5", &QDSmtp::LogInByCramMd5},
                     {"LOGIN", &QDSmtp::LogInByLogin},
                     {"PLAIN", &QDSmtp::LogInByPlain}};
  if (!user_) return Fail("Invalid user");
  if (!password_) return Fail("Invalid password");
  Fail("Unknown SMTP authentication mode");  // unless one is tried
  for (const auto& mechanism : kMechanisms) {
    if (!Offers("AUTH") || !Offers(mechanism.word)) continue;
    ClearError();
    if ((this->*mechanism.log_in)()) return true;
    if (error_code_ == kOwnError) break;
  }
  return false;
}

bool QDSmtp::LogInByCramMd5() {
  if (!Ask("AUTH CRAM-MD5", kGoOn)) return false;
  const std::string encoded = reply_.substr(std::min<size_t>(kCodeLength + 1, reply_.size()));
  std::string challenge(DecodedBase64Size(encoded.c_str()) + 1, '\0');
  DecodeBase64(challenge.data(), encoded.c_str());
  return Ask(Base64Of(*user_ + ' ' + Generate_SMTP_CRAM_MD5(*password_, challenge.c_str())), kDone);
}

bool QDSmtp::LogInByLogin() {
  return Ask("AUTH LOGIN", kGoOn) && Ask(Base64Of(*user_), kGoOn) &&
         Ask(Base64Of(*password_), kDone);
}

bool QDSmtp::LogInByPlain() {
  return Ask("AUTH PLAIN " + Base64Of('\0' + *user_ + '\0' + *password_), kDone);
}

bool QDSmtp::SendFromTo(std::vector<QDString>& deferred) {
  constexpr int kWantsLogin = 530;  // which says nothing about the recipient
  constexpr char kNoRecipient[] = "Invalidt to value";
  if (!from_ || !IsAddress(*from_)) return Fail("Invalid from value");
  if (recipients_.empty()) return Fail(kNoRecipient);
  if (!Ask("MAIL FROM: <" + *from_ + ">", kDone)) return false;
  bool has_one = false;
  for (const QDString& recipient : recipients_) {
    if (!IsAddress(recipient.View())) {
      Fail(kNoRecipient);
    } else if (Ask(Format("RCPT TO: <%s>", recipient.View()), kDone)) {
      has_one = true;
    } else if (error_code_ == kOwnError) {
      return false;
    } else if (error_code_ / 100 == 4 || error_code_ == kWantsLogin) {
      deferred.push_back(recipient);
    }
  }
  if (!has_one) left_ = deferred;
  return has_one;
}

bool QDSmtp::SendData(std::string_view subject, std::string_view body, const QDWString& id) {
  MailText mail{*from_, {}, subject, body, QDDateTime::UTC(), WideToUtf8(id.View())};
  for (const QDString& recipient : recipients_) {
    if (IsAddress(recipient.View())) mail.to.push_back(recipient.View());
  }
  if (!Ask("DATA", kGoOn)) return false;
  reply_limit_ms_ = text_limit_ms_;
  return Ask(mail.AsData(Offers("8BITMIME")) + ".", kDone);
}

// Ends the dialogue. The mail is on its way whatever the server answers.
void QDSmtp::SendEnd() {
  constexpr std::string_view kQuit = "QUIT\r\n";
  socket_.Send(kQuit.data(), static_cast<int>(kQuit.size()));
  socket_.LimitReceiving(kLeastPatienceMs);
  char reply[kLongestLine];
  socket_.Receive(reply, sizeof reply);
}

bool QDSmtp::Ask(const std::string& line, ReplyClass expected) {
  const std::string bytes = line + "\r\n";
  BeginReply();
  // Reads the reply even if the line could not be sent: a server that has hung up may have said
  // why.
  socket_.Send(bytes.data(), static_cast<int>(bytes.size()));
  return ReadResponse(expected);
}

// From now on the server's time runs.
void QDSmtp::BeginReply() {
  socket_.LimitReceiving(reply_limit_ms_);
  reply_begin_ = GetTickCount();
}

// Reads all lines of a reply, of a refusal too, as the dialogue may go on after it.
bool QDSmtp::ReadResponse(ReplyClass expected) {
  reply_.clear();
  bool accepted = true;
  std::string line;
  do {
    if (!ReadLine(line)) return Fail("Communication timeout");
    reply_ += line;
    const int code = ReadInt(line.substr(0, kCodeLength).c_str());
    if (code < 100 || reply_.size() > kLongestReply) return Fail("Bad return syntax");
    if (accepted && code / 100 != expected / 100) {
      accepted = false;
      error_code_ = code;
      error_message_.Assign(line);
    }
  } while (line.size() > kCodeLength && line[kCodeLength] == '-');
  return accepted;
}

// Of a line that is too long only the beginning is kept.
bool QDSmtp::ReadLine(std::string& line) {
  line.clear();
  for (char byte = 0; byte != '\n';) {
    if (!ReceiveByte(byte)) return false;
    if (byte != '\r' && byte != '\n' && line.size() < kLongestLine) line += byte;
  }
  return true;
}

// The socket gives up after 20 s. A server may think for longer, but it takes meanwhile what it is
// sent: else the line to it is cut.
bool QDSmtp::ReceiveByte(char& byte) {
  constexpr int kNothingCame = -2;
  int got;
  do {
    got = socket_.Receive(&byte, 1);
  } while (got == kNothingCame && UntakenBytes(socket_) == 0 &&
           GetTickCount() - reply_begin_ < reply_limit_ms_);
  return got == 1;
}

bool QDSmtp::Fail(const char* why) {
  error_code_ = kOwnError;
  error_message_ = QDFormat("%d %s", kOwnError, why);
  return false;
}

void QDSmtp::ClearError() {
  error_code_ = 0;
  error_message_.Empty();
}
