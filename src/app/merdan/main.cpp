#include <unistd.h>

#include <cstring>

#include "app/meridane_app.h"
#include "platform/system/memory.h"
#include "platform/system/storage/files.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"
#include "tools/paths.h"

int main(int count, char** arguments) {
  AllowManyOpenFiles();
  ShareHeapsAmongThreads();
  ui::Application toolkit(count, arguments);  // takes the arguments that are its own
  if (ui::Application::IsOffscreen()) ui::WriteMessages();
  QDWString folder;
  CMeridaneApp program(GetAppPath(folder));
  const int code = program.Main(count == 2 && std::strcmp(arguments[1], "RELOAD") == 0);
  // Threads that are still at work after this time would use what is destroyed next.
  constexpr DWORD kPatience = 5000;
  if (!WaitForThreads(kPatience)) _exit(code);
  return code;
}
