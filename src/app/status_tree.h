#pragma once

#include <map>
#include <vector>

#include "platform/ui/drawing.h"
#include "tools/string.h"

// What the program's web server tells of its devices (statusTree.xml): a tree with the state of
// each as a picture, and what is known of them, in the language of the program's windows.
struct StatusTree {
  struct Device {
    QDWString type;  // the word of its driver
    QDWString name;
    QDWString text;     // paragraphs
    QDWString picture;  // in `pictures`
  };
  struct Node {
    QDWString id;     // in `devices`, unless it is of some other kind
    QDWString label;  // "?" of an unknown one
    QDWString state;  // in `pictures`
    std::vector<Node> nodes;
  };
  // One way to arrange the devices.
  struct View {
    QDWString id;
    QDWString text;
  };

  QDWString id;             // another one once there are other devices
  QDWString view;           // how these are arranged
  std::vector<Node> nodes;  // those beside each other in the order of their labels
  // These three only when they were asked for.
  std::map<QDWString, Device> devices;
  std::map<QDWString, CBitmap> pictures;
  std::vector<View> views;
};

// False when the text is no such document; `tree` is then of no use. Any thread.
bool ReadStatusTree(const QDString& xml, StatusTree& tree);
