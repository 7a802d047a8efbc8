#include "core/main_cfg.h"

#include <atomic>
#include <future>

#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"

namespace {

QDMainCfg* instance = nullptr;
QDMainCfg::Post post_to_window_thread;

std::mutex loan_mutex;
std::optional<QDWString> lent_for;  // the device; guarded by loan_mutex

// A change on its way to the window thread. Whoever claims it first decides: that thread runs it,
// or the caller gives up.
struct PendingChange {
  std::packaged_task<bool()> task;
  std::atomic<bool> claimed = false;
};

}  // namespace

QDMainCfg::QDMainCfg() {
  instance = this;
  Publish();
}

QDMainCfg& QDMainCfg::operator=(const QDMainCfg& other) {
  XmlDocument::operator=(other);
  return *this;
}

QDMainCfg::~QDMainCfg() {
  if (instance == this) instance = nullptr;
}

QDMainCfg& QDMainCfg::Get() { return *instance; }

void QDMainCfg::Reset(const QDWString& file_name) {
  XmlDocument::Reset();
  SetFileName(file_name);
  Publish();
}

const XmlNode* QDMainCfg::DeviceNode(const XmlDocument& document, const wchar_t* name) {
  const XmlNode* system = document.Node(L"CommSystem");
  if (!system) return nullptr;
  for (const XmlNode* connection : system->Childs()) {
    if (connection->Value(L"Id") == name || connection->Value(L"Name") == name) return connection;
    const XmlNode* devices = connection->Node(L"ChildDevices");
    if (!devices) continue;
    if (const XmlNode* device = ChildWith(devices, L"ChildDevice", L"Id", name)) return device;
    if (const XmlNode* device = ChildWith(devices, L"ChildDevice", L"Name", name)) return device;
  }
  return nullptr;
}

XmlNode* QDMainCfg::DeviceNode(const wchar_t* name) {
  return const_cast<XmlNode*>(DeviceNode(*this, name));
}

bool QDMainCfg::Save() {
  const bool saved = XmlDocument::Save();
  Publish();
  return saved;
}

void QDMainCfg::SetDirty(bool dirty) {
  XmlDocument::SetDirty(dirty);
  if (dirty) Publish();
}

void QDMainCfg::Publish() {
  auto copy = std::make_shared<const XmlDocument>(*this);
  const std::lock_guard lock(snapshot_mutex_);
  snapshot_.swap(copy);
}

std::shared_ptr<const XmlDocument> QDMainCfg::Snapshot() const {
  const std::lock_guard lock(snapshot_mutex_);
  return snapshot_;
}

QDMainCfg::Loan::Loan(const wchar_t* device) {
  const std::lock_guard lock(loan_mutex);
  lent_for = device;
}

QDMainCfg::Loan::~Loan() {
  const std::lock_guard lock(loan_mutex);
  lent_for.reset();
}

bool QDMainCfg::Change(const std::function<bool(QDMainCfg&)>& change, const wchar_t* device) {
  constexpr std::chrono::seconds kPatience(10);
  const auto pending = std::make_shared<PendingChange>();
  pending->task = std::packaged_task<bool()>([this, change] {
    const bool changed = change(*this);
    if (changed) Publish();
    return changed;
  });
  const auto run = [pending] {
    if (!pending->claimed.exchange(true)) pending->task();
  };
  std::future<bool> result = pending->task.get_future();
  if (const std::lock_guard lock(loan_mutex); device && lent_for && *lent_for == device) {
    lent_for.reset();
    run();
    return result.get();
  }
  if (post_to_window_thread) {
    post_to_window_thread(run);
  } else {
    static std::mutex one_at_a_time;
    const std::lock_guard lock(one_at_a_time);
    run();
  }
  if (result.wait_for(kPatience) == std::future_status::timeout &&
      !pending->claimed.exchange(true)) {
    throw Busy();
  }
  return result.get();
}

bool QDMainCfg::ChangeDevice(const wchar_t* id, const wchar_t* name, const UseOfNode& change,
                             const UseOfNode& apply) {
  const auto change_node = [&](QDMainCfg& document) {
    XmlNode* device = document.DeviceNode(id);
    if (!device) return false;
    const XmlDocument before(*device);
    change(*device);
    if (!document.XmlDocument::Save()) {
      *device = *before.Root();
      LogLine(L"The changed set-up of %s cannot be stored\n", name);
      throw NotStored();
    }
    apply(*device);
    return true;
  };
  return Change(change_node, name);
}

void QDMainCfg::SetWindowThread(Post post) { post_to_window_thread = std::move(post); }

QDDeviceNodes::QDDeviceNodes(std::shared_ptr<const XmlDocument> document)
    : document_(std::move(document)) {
  const XmlNode* system = document_->Node(L"CommSystem");
  if (!system) return;
  // What is found first stays.
  const auto add = [this](const XmlNode* node, const wchar_t* value) {
    nodes_.try_emplace(node->Value(value).Text(), node);
  };
  for (const XmlNode* connection : system->Childs()) {
    add(connection, L"Id");
    add(connection, L"Name");
    const XmlNode* devices = connection->Node(L"ChildDevices");
    if (!devices) continue;
    for (const wchar_t* value : {L"Id", L"Name"}) {
      for (const XmlNode* device : devices->Childs()) {
        if (device->Tag() == L"ChildDevice") add(device, value);
      }
    }
  }
}

const XmlNode* QDDeviceNodes::Find(const wchar_t* name) const {
  const auto found = nodes_.find(name);
  return found == nodes_.end() ? nullptr : found->second;
}
