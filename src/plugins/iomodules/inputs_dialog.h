#pragma once

#include "plugins/common/channels_dialog.h"

// What the user says of the modules' channels.
ChannelsTable HadrelInputs(QDDriverDevice& device);
ChannelsTable FennickInputs(QDDriverDevice& device);

// A Galdor's channels are read and written through the program's web server, which checks the
// user's right. When they cannot be read, a message says so and no dialog opens.
class CDlgInputsGaldor : public ChannelsDialog {
 public:
  // True when they were written.
  static bool Edit(const OptionsCall& call);

 private:
  CDlgInputsGaldor(const OptionsCall& call, XmlDocument& read);

  bool IsModified() const override;
  bool Store() override;

  const QDWString name_;
  const XmlDocument& read_;
};
