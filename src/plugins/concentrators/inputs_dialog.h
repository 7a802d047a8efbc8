#pragma once

#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"

// One setting that all channels of a family have.
struct InputSetting {
  enum Kind { kText, kFactor, kWhole };

  const wchar_t* element;
  int heading;  // a text
  int share;
  int limit;  // characters
  Kind kind = kText;
  const wchar_t* usual = L"";  // as stored
  // Of a whole number: it is typed from 1 to `most`, in steps of so many stored units.
  int most = 0;
  int step = 1;
  const wchar_t* unit = L"";  // behind the heading
};

// Channels of one kind: the element "<tag>s" of the device, with a child "<tag>" for each.
struct InputFamily {
  Words caption;  // of its tab; a dialog's only family needs none
  const wchar_t* tag;
  int count;
  int per_tab;                         // divides the count
  std::vector<InputSetting> settings;  // in the order in which they are shown and stored
  std::function<void(const XmlNode* list)> apply;  // tells the running driver
  std::vector<int> checks = {};                    // the settings that are checked, in their order
  int channel_text = 0;                            // names a channel by its number in messages
  // Each channel is on or off. One that is off is not checked, and keeps its settings.
  bool switched = false;
  int blocks = 1;  // of channels, side by side
};

// What the user calls a device's channels, and how they count. OK rewrites the families that were
// changed; without a change it ends as Cancel. It does not open for a device without a node.
class ConcentratorInputsDialog : public FormDialog {
 public:
  ConcentratorInputsDialog(const OptionsCall& call, std::vector<InputFamily> families);

  int DoModal() override { return node_ ? FormDialog::DoModal() : IDCANCEL; }
  bool OnInitDialog() override;
  void OnOK() override;
  bool OnCommand(int id) override;
  LRESULT OnNotify(const ui::Notice& notice) override;

  // Brings a channel (from 1) to the front, and gives the id of the field of its first setting. The
  // others follow it; its switch, if any, comes just before.
  int ShowChannel(const wchar_t* tag, int number);

 private:
  struct Channel {
    bool on = true;
    std::vector<QDWString> texts = {};  // by setting, as shown
    bool operator==(const Channel&) const = default;
  };
  // The controls that show one channel of the present tab.
  struct Line {
    int number = 0, on = 0, first_field = 0;
  };
  struct Page {
    InputFamily family;
    std::vector<Channel> loaded = {}, edited = {};
    std::vector<Line> lines = {};
    int tabs = 0;   // their id; 0 when all channels show at once
    int first = 0;  // the channel in the first line, from 0
  };

  void Load(Page& page) const;
  ui::Cell AddHeadings(const InputFamily& family);
  ui::Cell AddLine(Page& page);
  void AddPage(Page& page);
  void EndTabbedPage(const Page& page, const ui::Arrangement& content, int width);

  void ShowLines(const Page& page);
  void KeepLines(Page& page) const;
  void TurnTo(Page& page, int tab);

  bool IsValid(const Page& page);
  static bool IsModified(const Page& page);
  void Save(const Page& page) const;

  XmlNode* const node_;
  std::vector<Page> pages_;
};
