#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/network/wake_signal.h"
#include "remote/tcp_socket.h"
#include "tools/guid.h"
#include "tools/string.h"

constexpr int kSmtpPort = 25;

// Hands mails to a mail server, over a connection of its own for each. All texts are UTF-8.
// One thread uses it; any other may Cancel().
class QDSmtp {
 public:
  // The error code of all that is not a server's refusal.
  static constexpr int kOwnError = 999;

  // `server` is a name or a dotted address. Connecting may take 20 s, and so may each reply, or 5 s
  // and the extra time where that is more, up to a minute. The server may think for longer only
  // about the mail's text: once it has that, it may have taken the mail. One that does not even
  // take what is sent is always given up after 20 s.
  QDSmtp(const char* server, int port, int extra_timeout_ms);
  virtual ~QDSmtp() = default;

  // From now on it logs in: by CRAM-MD5, which does not show the password, and by LOGIN or PLAIN
  // where that is not offered or refused.
  void SetUserPassword(const char* user, const char* password);
  void SetFrom(const char* address);
  void AddTo(const char* address) { recipients_.emplace_back(address); }
  void ResetTo() { recipients_.clear(); }

  // True once the server has taken the mail for at least one recipient. An address that holds a
  // line break is never sent. By its id, a GUID's text, readers know the copies of one mail.
  bool Send(const char* subject, const char* body, const QDWString& id = NewGuidText());
  // What went wrong last in the last Send, be it only a recipient that was refused: the server's
  // code and line, or kOwnError and a text. 0 and empty when nothing did.
  int ErrorCode() const { return error_code_; }
  const QDString& ErrorMsg() const { return error_message_; }
  // Whom another Send may still reach: neither those for whom the server has taken the mail, nor
  // those whom it refuses for good.
  const std::vector<QDString>& Left() const { return left_; }

  // Makes the present Send and all later ones fail at once.
  void Cancel() { cancelled_.Raise(); }

 private:
  // What the first digit of a reply must be.
  enum ReplyClass { kDone = 200, kGoOn = 300 };

  bool Connect();
  bool SendInit();
  bool SendAuthentification();
  bool LogInByCramMd5();
  bool LogInByLogin();
  bool LogInByPlain();
  bool SendFromTo(std::vector<QDString>& deferred);
  bool SendData(std::string_view subject, std::string_view body, const QDWString& id);
  void SendEnd();

  // Sends a line and reads its reply.
  bool Ask(const std::string& line, ReplyClass expected);
  void BeginReply();
  bool ReadResponse(ReplyClass expected);
  bool ReadLine(std::string& line);
  bool ReceiveByte(char& byte);
  bool Fail(const char* why);
  bool Offers(std::string_view word) const { return offers_.find(word) != offers_.npos; }
  void ClearError();

  const QDString server_;
  const int port_;
  const uint32_t text_limit_ms_;  // for the reply to the mail's text
  bool logs_in_ = false;
  std::optional<std::string> user_, password_, from_;
  std::vector<QDString> recipients_;
  WakeSignal cancelled_;

  // Of the present dialogue.
  QDTcpSocket socket_;
  uint32_t reply_limit_ms_ = 0;
  uint32_t reply_begin_ = 0;  // ticks, of waiting for it
  std::string reply_;         // the lines of the last one, with nothing between them
  std::string offers_;        // the reply to EHLO
  std::vector<QDString> left_;
  int error_code_ = 0;
  QDString error_message_;
};
