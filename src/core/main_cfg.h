#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <unordered_map>

#include "tools/xml/xml_document.h"

// The main configuration of the installation: one document for the whole program.
//
// It belongs to the window thread, whose dialogs change its nodes in place, mark it dirty and save
// it. Every other thread reads a Snapshot, and changes nodes through Change only.
class QDMainCfg : public XmlDocument {
 public:
  // The program owns the one object, from before its start to the end of the process.
  QDMainCfg();
  // A copy of the document; it does not become the program's.
  QDMainCfg(const QDMainCfg& other) : XmlDocument(other) {}
  QDMainCfg& operator=(const QDMainCfg& other);
  // Saves nothing.
  ~QDMainCfg() override;

  static QDMainCfg& Get();

  // Empties the document, which from now on has that file name.
  void Reset(const QDWString& file_name);

  // The node of the connection or device of that id or name, or null. A connection comes before its
  // devices, and these before the next connection.
  XmlNode* DeviceNode(const wchar_t* name);
  // That node of a snapshot.
  static const XmlNode* DeviceNode(const XmlDocument& document, const wchar_t* name);

  // As those of the document. What other threads read is renewed.
  bool Save();
  void SetDirty(bool dirty);
  // Shows other threads the document as it is now; once after it was loaded.
  void Publish();

  // Any thread

  // The document as it was last published. It never changes.
  std::shared_ptr<const XmlDocument> Snapshot() const;

  // Runs `change` on the document, in the window thread while no dialog edits it, and publishes the
  // result. False when `change` answers false. Throws a Busy when the window thread had no time for
  // it within ten seconds; it then never runs.
  // A change of one device's set-up gives that device's name, and runs at once during its Loan.
  struct Busy : std::runtime_error {
    Busy() : std::runtime_error("the configuration is being edited") {}
  };
  bool Change(const std::function<bool(QDMainCfg&)>& change, const wchar_t* device = nullptr);

  // Changes the node of the device of that id and name in this way, and stores the document; then
  // `apply` takes the changed node over. False without such a node. Throws a NotStored, with the
  // node as it was, when the document cannot be stored.
  struct NotStored : std::runtime_error {
    NotStored() : std::runtime_error("the configuration cannot be stored") {}
  };
  using UseOfNode = std::function<void(XmlNode& device)>;
  bool ChangeDevice(const wchar_t* id, const wchar_t* name, const UseOfNode& change,
                    const UseOfNode& apply);

  // For a dialog that writes a device's set-up through the web server and waits for the answer:
  // while this lives, the window thread leaves the document to the one change of that device.
  class Loan {
   public:
    explicit Loan(const wchar_t* device);
    ~Loan();  // waits for the change, if it runs
    Loan(const Loan&) = delete;
    Loan& operator=(const Loan&) = delete;
  };

  // How Change reaches the window thread: hands it a job, which runs once no dialog edits the
  // document. A program without windows sets none; changes then run where they are asked for.
  using Post = std::function<void(std::function<void()>)>;
  static void SetWindowThread(Post post);

 private:
  mutable std::mutex snapshot_mutex_;
  std::shared_ptr<const XmlDocument> snapshot_;
};

// The devices of a snapshot, for who looks up many of them: answers as QDMainCfg::DeviceNode does.
class QDDeviceNodes {
 public:
  explicit QDDeviceNodes(std::shared_ptr<const XmlDocument> document);
  // Good as long as this object.
  const XmlNode* Find(const wchar_t* name) const;

 private:
  std::shared_ptr<const XmlDocument> document_;
  std::unordered_map<std::wstring, const XmlNode*> nodes_;
};
