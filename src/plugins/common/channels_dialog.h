#pragma once

#include "tools/texts/text_id.h"
#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"

// One setting that all channels of a family have: a column of the dialog.
struct ChannelSetting {
  struct Choice {
    const wchar_t* value;
    Words caption;
  };

  const wchar_t* element;
  Words heading;
  int share;
  ui::Traits traits = {};
  const wchar_t* usual = L"";  // as stored
  // Between the element's text and the field's, where they differ. `before` is what was stored.
  QDWString (*show)(const QDWString& stored) = nullptr;
  QDWString (*store)(const QDWString& shown, const QDWString& before) = nullptr;
  // With these, the field is a list. A value that is none of them shows as the first.
  std::vector<Choice> choices = {};
};

// What a family's check is given of one channel. The texts go by setting.
struct ChannelTexts {
  int number;
  std::vector<QDWString> shown, stored;
};
struct ChannelFault {
  int setting;
  Words message;
};

// Channels of one kind: the element "<tag>s" of the device, with a child "<tag>" for each.
struct ChannelFamily {
  Words caption;  // of its tab or frame; a dialog's only tab needs none
  const wchar_t* tag;
  int count;
  std::vector<ChannelSetting> settings;  // in the order in which they are shown and stored
  std::function<void(const XmlNode* list)> apply = {};  // tells the running driver
  std::function<std::optional<ChannelFault>(const ChannelTexts&)> check = {};
  // A channel that the device lacks is grey, and gets no child. Without any, the list stays.
  std::function<bool(int number)> exists = {};
  int per_tab = 0;  // divides the count; 0: all show at once, as they must in a frame
  int blocks = 1;   // of channels, side by side
  // Each channel is on or off. One that is off is not checked, and keeps its settings.
  bool switched = false;
  // Empty texts are left out, and so is a channel without any. Children beyond the count stay.
  bool sparse = false;
};

struct ChannelsTable {
  std::vector<ChannelFamily> families;
  int title = 665_text;
  // The families' tags as FormDialog::InLines takes them. They then stand in frames on one page,
  // and are written together. Without it each has a tab, and is written only if it was changed.
  const wchar_t* lines = nullptr;
};

// What the user calls a device's channels, and how they count. OK rewrites their lists in the
// call's node; without a change it ends as Cancel. It does not open without a node.
class ChannelsDialog : public FormDialog {
 public:
  ChannelsDialog(const OptionsCall& call, ChannelsTable table);

  int DoModal() override { return node_ ? FormDialog::DoModal() : IDCANCEL; }
  bool OnInitDialog() override;
  void OnOK() override;
  bool OnCommand(int id) override;
  LRESULT OnNotify(const ui::Notice& notice) override;

  // Brings a channel (from 1) to the front, and gives the id of the field of its first setting. The
  // others follow it; its switch, if any, comes just before. 0 when there is no such channel.
  int ShowChannel(const wchar_t* tag, int number);

 protected:
  virtual bool IsModified() const;
  // The last step of OK, for a node of the main configuration. False keeps the dialog open.
  virtual bool Store();
  // Rewrites the lists of a node, and hands each to its family's `apply`.
  void WriteLists(XmlNode& node) const;

 private:
  struct Channel {
    bool exists = true, on = true;
    std::vector<QDWString> before = {}, shown = {};  // by setting
    bool operator==(const Channel&) const = default;
  };
  // The controls that show one channel of the present tab.
  struct Line {
    int number = 0, on = 0, first_field = 0;
  };
  struct Sheet {
    ChannelFamily family;
    std::vector<Channel> loaded = {}, edited = {};
    std::vector<Line> lines = {};
    int tabs = 0;   // their id; 0 when all channels show at once
    int first = 0;  // the channel in the first line, from 0

    bool HasChannels() const;
    bool IsModified() const;
    ChannelTexts TextsOf(int number) const;
  };

  void Load(Sheet& sheet) const;
  ui::Cell AddHeadings(const Sheet& sheet);
  ui::Cell AddLine(Sheet& sheet);
  Group AddBlocks(Sheet& sheet);
  void AddFrames();
  void AddPage(Sheet& sheet);
  void EndTabbedPage(const Sheet& sheet, const ui::Arrangement& content, int width);

  void ShowLines(const Sheet& sheet);
  void KeepLines(Sheet& sheet) const;
  void TurnTo(Sheet& sheet, int tab);

  bool IsValid(const Sheet& sheet);
  static const XmlNode& WriteList(const Sheet& sheet, XmlNode& node);

  XmlNode* const node_;
  const int title_;
  const wchar_t* const frames_;
  std::vector<Sheet> sheets_;
};
