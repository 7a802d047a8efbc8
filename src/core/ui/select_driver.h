#pragma once

#include <list>
#include <vector>

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"
#include "toolsmfc/splitter.h"

// Lets the user name a device, and then variables of it. What is listed comes from the program's
// own web server, so that he sees what his rights allow. `flags` are kinds of use (QDDriverFlags).
//
// A chosen device reads "Meter 1", or with a tariff discriminator "Summer.XDCT:Meter 1". Every
// function answers true after OK.
class QDSelectDriver : public CDialog {
 public:
  using Names = std::vector<QDWString>;

  // One device of these types (none: of any); `result` is empty unless he chose one.
  static bool Select(CWnd* parent, QDWString& result, const Names& device_types,
                     bool include_virtuals);
  // One device that has variables of these kinds.
  static bool Select(CWnd* parent, QDWString& result, int flags);
  // Several. Both lists may be null.
  static bool SelectMultiDriver(CWnd* parent, Names& results, const Names* device_types,
                                const Names* excluded_ids);

  // At most `max_count` variables (0: any number) of a chosen device, in its model's dialog. With a
  // discriminator, those that can be split by tariff come back once for each hour type:
  // "Summer.XDCT@Peak:Meter 1.AE". `selection` names those chosen before, and becomes the new ones.
  static bool SelectVar(CWnd* parent, const QDWString& device, std::list<QDWString>& selection,
                        int flags, int max_count);
  // Both in turn; cancelling the second leads back to the first.
  static bool SelectDriverAndVar(CWnd* parent, std::list<QDWString>& selection, int flags,
                                 int max_count);

  // The parameters with which the web service is asked for devices of these kinds. Always true.
  static bool FlagToParam(int flags, QDString& parameters);

  enum { kGroups = 5437, kDevices = 5441, kDiscriminators = 5563 };

  // `info` is the web service's document; it and the excluded ids outlive the dialog.
  QDSelectDriver(CWnd* parent, const XmlDocument* info, int flags, bool multi,
                 const Names* excluded_ids);
  // What was chosen; empty after Cancel.
  QDWString Filter() const { return results_.empty() ? QDWString() : results_.front(); }
  void Filter(Names& results) const { results = results_; }

  bool OnInitDialog() override;
  void OnOK() override;
  void OnDestroy() override;

 private:
  static bool Run(CWnd* parent, const QDString& parameters, int flags, bool multi,
                  const Names* excluded_ids, Names& results);
  void ReadPictures();
  void FillDiscriminators();
  HTREEITEM AddGroup(const XmlNode& group, const QDWString& label, HTREEITEM parent);
  void ShowGroup();
  bool CanBeChosen(const XmlNode& device) const;
  const XmlNode& DeviceInRow(int row) const;
  void OnDeviceSelected();
  void OnDragSplitter(int x);
  void Layout();

  const XmlDocument& info_;
  const int flags_;
  const bool multi_;
  const Names* const excluded_ids_;
  Names image_ids_;  // in the order of the list's pictures
  Names results_;
  int split_percent_;  // the groups' share of the width
  Splitter splitter_;
};
