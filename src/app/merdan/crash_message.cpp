// Shows the message of a program that has crashed, and waits until the user has read it.
#include "platform/system/text/text.h"
#include "platform/ui/application.h"
#include "platform/ui/message_box.h"

int main(int count, char** arguments) {
  ui::Application toolkit(count, arguments);
  if (count != 2 || ui::Application::IsOffscreen()) return 1;
  ui::SetProgramName(L"Meridane");
  AfxMessageBox(Utf8ToWide(arguments[1]).c_str());
}
