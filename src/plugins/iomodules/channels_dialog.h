#pragma once

#include "plugins/iomodules/channels.h"
#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"

// Describes the channels of an I/O module, and scales its analog ones; those that the device lacks
// are grey. OK rewrites the device's lists and tells its driver; without a change it ends as
// Cancel. It does not open for a device without a node.
class ModuleChannelsDialog : public FormDialog {
 public:
  enum Field { kDescription, kUnit, kZero, kFullScale, kType, kFields };

  ModuleChannelsDialog(const OptionsCall& call, const iomodule::Module& module);

  int DoModal() override { return node_ ? FormDialog::DoModal() : IDCANCEL; }
  bool OnInitDialog() override;
  void OnOK() override;

  // The id of a field of the channel with that code; 0 when there is none.
  int FieldOf(const wchar_t* code, Field field) const;

 private:
  struct Line {
    const iomodule::Family* family;
    bool present;
    iomodule::ChannelSetup loaded;
    std::array<int, kFields> ids = {};
  };

  int Fields() const { return module_.scaled ? kFields : 1; }
  ui::Cell AddFamily(const iomodule::Family& family);
  ui::Cell AddLine(Line& line);
  iomodule::ChannelSetup Load(const iomodule::Family& family, int number) const;
  iomodule::ChannelSetup Typed(const Line& line) const;
  bool IsValid(const Line& line);
  // The family's new list; null, and the old one left alone, when the device has none of it.
  const XmlNode* Store(const iomodule::Family& family);

  const iomodule::Module& module_;
  QDDriverDevice& device_;
  XmlNode* const node_;
  std::vector<Line> lines_;
};
