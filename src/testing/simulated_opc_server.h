#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <set>

#include "platform/system/network/opc.h"

// An OPC server of this process. Its items make its address space: "Plant.Boiler.Temp" is the leaf
// "Temp" of the branch "Plant.Boiler".
class SimulatedOpcServer : public OpcServer {
 public:
  void Set(const std::wstring& item_id, OpcVariant value) {
    const std::lock_guard lock(mutex_);
    items_[item_id] = std::move(value);
  }
  void Remove(const std::wstring& item_id) {
    const std::lock_guard lock(mutex_);
    items_.erase(item_id);
  }
  double Number(const std::wstring& item_id) {
    const std::lock_guard lock(mutex_);
    return items_.at(item_id).number;
  }
  // How many items each read has asked for.
  std::vector<size_t> Reads() {
    const std::lock_guard lock(mutex_);
    return reads_;
  }

  int Specification() override { return specification; }
  int State() override { return state; }

  bool Read(const std::vector<std::wstring>& item_ids, std::vector<OpcVariant>& values,
            std::vector<int>& results) override {
    const std::lock_guard lock(mutex_);
    reads_.push_back(item_ids.size());
    for (size_t i = 0; i < item_ids.size(); ++i) {
      const auto item = items_.find(item_ids[i]);
      if (item == items_.end()) continue;
      values[i] = item->second;
      results[i] = kOpcOk;
    }
    return !fails_reads;
  }

  int Write(const std::wstring& item_id, double value) override {
    const std::lock_guard lock(mutex_);
    ++writes;
    if (refuses_writes || !items_.contains(item_id)) return kOpcFailed;
    items_[item_id] = {OpcVariant::kDouble, value};
    return kOpcOk;
  }

  std::vector<DaAddressSpaceElement> Browse(const std::wstring& item_id, int kind) override {
    const std::lock_guard lock(mutex_);
    const std::wstring prefix = item_id.empty() ? L"" : item_id + L'.';
    std::set<std::wstring> names;
    for (const auto& [id, value] : items_) {
      if (!id.starts_with(prefix)) continue;
      const size_t point = id.find(L'.', prefix.size());
      if ((point == id.npos) != (kind == DaAddressSpaceElement::kLeaf)) continue;
      names.insert(id.substr(prefix.size(), point - prefix.size()));
    }
    std::vector<DaAddressSpaceElement> elements;
    for (const std::wstring& name : names) elements.push_back({prefix + name, name});
    return elements;
  }

  std::atomic<int> specification = kOpcDa3;
  std::atomic<int> state = kOpcRunning;
  std::atomic<bool> fails_reads = false;
  std::atomic<bool> refuses_writes = false;
  std::atomic<int> writes = 0;

 private:
  std::mutex mutex_;
  std::map<std::wstring, OpcVariant> items_;
  std::vector<size_t> reads_;
};

// One on this computer, with the client's side ready, until the end of the scope.
struct LocalOpcServer {
  static constexpr wchar_t kUrl[] = L"opcda://localhost/Simulated.1";

  LocalOpcServer() { OpcApplication::initialize(); }
  ~LocalOpcServer() { OpcApplication::terminate(); }
  SimulatedOpcServer* operator->() const { return server.get(); }

  const std::shared_ptr<SimulatedOpcServer> server = std::make_shared<SimulatedOpcServer>();
  const OpcServerListing listing{L"localhost", {L"Simulated server", kUrl}, server};
};
