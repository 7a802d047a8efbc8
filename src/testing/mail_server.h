#pragma once

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "testing/free_port.h"
#include "testing/processes.h"
#include "testing/temporary_folder.h"
#include "testing/wait_for.h"

// A mail server that shares no code with us (aiosmtpd), on a free port. It knows the user "plant"
// with the password "secret", refuses recipients that begin with "unknown", and puts off those that
// begin with "busy" the first time. It wants to be greeted with an address, and mails with an id.
class MailServer {
 public:
  ~MailServer() { EndProcess(process_); }

  // Words: "CRAM-MD5", "LOGIN" and "PLAIN" are offered; with "no-CRAM" the first always fails; with
  // "7bit" it takes no other mail. False when it does not come up.
  bool Start(const std::string& words = "") {
    process_ = StartProcess(
        {"/usr/bin/python3", "-c", kProgram, folder_.Path(), std::to_string(port), words});
    const auto is_up = [&] { return std::ifstream(folder_.Path() + "/up").is_open(); };
    return WaitFor(is_up) || WaitFor(is_up) || WaitFor(is_up);
  }

  // A line for each login, and for each mail that it took, as a mail reader makes sense of it:
  //   recipients|addresses of To|subject|'body'
  std::string Received() const { return Read("received"); }
  // The Message-ID of each, a line each.
  std::string Ids() const { return Read("ids"); }
  // The bytes of the last mail.
  std::string Raw() const { return Read("raw"); }

  const int port = FreePort();

 private:
  std::string Read(const char* name) const {
    std::ifstream file(folder_.Path() + '/' + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  static constexpr char kProgram[] = R"(
import asyncio, email, email.policy, hmac, logging, sys, warnings
from aiosmtpd.smtp import SMTP, AuthResult
folder, port, words = sys.argv[1], int(sys.argv[2]), sys.argv[3].split()
logging.disable(); warnings.simplefilter('ignore')
seen = set()
def note(line):
    with open(folder + '/received', 'ab') as file: file.write((line + '\n').encode())
def judge(mechanism, good):
    note(mechanism + (' accepted' if good else ' refused'))
    return AuthResult(success=good, handled=False)
class Handler:
    async def auth_CRAM__MD5(self, server, arguments):
        answer = await server.challenge_auth(b'<1896.697@plant>')
        right = b'plant ' + hmac.new(b'secret', b'<1896.697@plant>', 'md5').hexdigest().encode()
        return judge('CRAM-MD5', answer == right and 'no-CRAM' not in words)
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith('unknown'): return '550-No such\r\n550 user'
        if address.startswith('busy') and address not in seen:
            seen.add(address)
            return '451 Later'
        envelope.rcpt_tos.append(address)
        return '250 OK'
    async def handle_DATA(self, server, session, envelope):
        with open(folder + '/raw', 'wb') as file: file.write(envelope.original_content)
        mail = email.message_from_bytes(envelope.original_content, policy=email.policy.strict)
        assert mail['Date'].datetime and session.host_name == '[127.0.0.1]'
        with open(folder + '/ids', 'a') as file: file.write(mail['Message-ID'] + '\n')
        note('|'.join([' '.join(envelope.rcpt_tos), ' '.join(a.addr_spec for a in mail['To'].addresses),
                       mail['Subject'], repr(mail.get_content())]))
        return '250 OK'
def serve():
    return SMTP(Handler(), hostname='mail', decode_data='7bit' in words, auth_require_tls=False,
        auth_exclude_mechanism=[m for m in ('CRAM-MD5', 'LOGIN', 'PLAIN') if m not in words],
        authenticator=lambda s, n, e, mechanism, data: judge(mechanism, data == (b'plant', b'secret')))
loop = asyncio.new_event_loop()
asyncio.set_event_loop(loop)
loop.run_until_complete(loop.create_server(serve, '127.0.0.1', port))
open(folder + '/up', 'w').close()
loop.run_forever()
)";

  const TemporaryFolder folder_;
  pid_t process_ = -1;
};
