#include "driversupport/outside/opc_client.h"

#include <cmath>

#include "support/driver_types.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr int kMostItemsPerBlock = 100;

// Cut off towards zero; what exceeds 32 bits becomes their highest or lowest number.
int32_t Whole(double value) {
  return static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

// A number of that type, read as one with a sign.
double Signed(const OpcVariant& raw) {
  if (!std::isfinite(raw.number)) return raw.number;
  if (raw.type == OpcVariant::kDouble) return Whole(raw.number);
  if (raw.type == OpcVariant::kSingle) return static_cast<int16_t>(Whole(raw.number));
  return static_cast<int16_t>(static_cast<uint32_t>(raw.number));
}

}  // namespace

OpcVariable::OpcVariable(const XmlNode& node)
    : UserVariable(node),
      numeric(node.Value(L"type") == L"NUMERIC"),
      group(node.Value(L"group")),
      item(node.Value(L"item")),
      scaled(node.Value(L"format") != L"ORIGINAL"),
      has_sign(IsTrue(node, L"sign")),
      analog(node),
      bits(ReadInt(node.Value(L"nbits"))) {
  if (!scaled || analog.used) shown_decimals = kDecimalsOfReals;
}

std::wstring OpcVariable::ItemId() const { return Format(L"%s.%s", group.View(), item.View()); }

double OpcVariable::Decode(const OpcVariant& raw) const {
  const bool is_number = raw.type == OpcVariant::kSingle || raw.type == OpcVariant::kDouble ||
                         raw.type == OpcVariant::kUnsigned32;
  double value = is_number ? raw.number : ReadDouble(raw.text.c_str());
  if (scaled && has_sign && is_number) value = Signed(raw);
  if (scaled) value /= std::pow(10.0, decimals);
  return analog.Scale(value);
}

double OpcVariable::Encode(double shown) const {
  const double raw = analog.Unscale(shown);
  return scaled ? std::round(raw * std::pow(10.0, decimals)) : raw;
}

const wchar_t* QDDriverOPCClient::Class() const { return driver_type::kOpcClient; }

void QDDriverOPCClient::Setup::calculateOPCBlocks(int items_per_block) {
  const size_t size = std::clamp(items_per_block, 1, kMostItemsPerBlock);
  for (unsigned i = 0; i < variables.size(); ++i) {
    if (i % size == 0) blocks.emplace_back();
    if (variables[i].IsRead()) blocks.back().push_back(kFirst + i);
  }
}

void QDDriverOPCClient::LoadSetup(const XmlNode& node) {
  auto setup = std::make_unique<Setup>();
  setup->address = node.Value(L"Address");
  for (const XmlNode* variable : ChildrenAt(&node, L"variables", L"variable")) {
    setup->variables.emplace_back(*variable);
  }
  setup->calculateOPCBlocks(ReadInt(node.Value(L"maxRegisters", L"100")));
  TakeSetup(setup_, std::move(setup));
}

const OpcVariable* QDDriverOPCClient::Definition(unsigned index) const {
  return setup_.Definition(index);
}

bool QDDriverOPCClient::isNumeric(unsigned index) const {
  const OpcVariable* variable = Definition(index);
  return variable && variable->numeric;
}

CounterRange QDDriverOPCClient::CounterOf(const UserVariable& variable) const {
  return CounterOfBits(static_cast<const OpcVariable&>(variable).bits, variable.decimals);
}

std::wstring QDDriverOPCClient::HowRead(const UserVariable& user_variable) const {
  const auto& variable = static_cast<const OpcVariable&>(user_variable);
  const int decimals = variable.scaled ? variable.decimals : 0;
  return Format(L"%s%s/%d*%s", variable.ItemId(), variable.scaled && variable.has_sign ? L"S" : L"",
                decimals, variable.analog.HowScaled());
}

bool QDDriverOPCClient::GetDeviceCfg(CDeviceCfg& cfg, bool) {
  CSingleLock lock(&mutex_, TRUE);
  cfg.Fill(Name(), setup_->variables);
  cfg.address_ = setup_->address;
  return true;
}

void QDDriverOPCClient::OneHzCall(const QDDateTime& now) {
  const std::lock_guard lock(history_mutex_);
  if (cycle_read_.exchange(false)) fresh_values_ = true;
  DoOneHzCall(now);
}

void QDDriverOPCClient::Prepare() {
  cycle_read_ = false;
  given_.clear();
  read_session_.emplace(setup_->address.Text());
  write_session_.emplace(setup_->address.Text());
}

void QDDriverOPCClient::Close() {
  read_subscription_.reset();
  read_session_.reset();
  write_session_.reset();
}

void QDDriverOPCClient::DoWork() {
  if (!(link_ == kReached ? ServerRuns() : Connect())) return LoseServer();
  if (RetryLimitReached()) return void(SetStatus(kStatusNoCommunication));
  WorkForceVariables();
  if (Pause()) ReadNextBlock();
}

bool QDDriverOPCClient::Connect() {
  if (read_session_->connect(false) < 0) return false;
  if (const int spoken = read_session_->getSupportedOpcSpecification(); spoken != kOpcDa3) {
    read_session_->disconnect();
    read_session_->setForcedOpcSpecification(spoken);
    if (read_session_->connect(false) < 0) return false;
  }
  NoteReached();
  return true;
}

bool QDDriverOPCClient::ServerRuns() {
  int state = 0;
  return read_session_->getStatus(state) >= 0 && state == kOpcRunning;
}

void QDDriverOPCClient::LoseServer() {
  NoteLost();
  read_subscription_.reset();
  read_session_->disconnect();
  Pause();
}

void QDDriverOPCClient::ReadNextBlock() {
  const std::vector<COPCBlock>& blocks = setup_->blocks;
  if (blocks.empty()) return;
  if (const COPCBlock& block = blocks[step_]; !block.empty()) {
    if (!read_subscription_ && !Subscribe(block)) return LoseServer();
    if (!Read(block)) return void(++failures_);
    failures_ = 0;
    if (blocks.size() > 1) read_subscription_.reset();
  }
  if (static_cast<size_t>(++step_) < blocks.size()) return;
  step_ = 0;
  cycle_read_ = true;
  NoteCycle();
}

bool QDDriverOPCClient::Subscribe(const COPCBlock& block) {
  std::vector<std::wstring> item_ids;
  for (const unsigned index : block) item_ids.push_back(Definition(index)->ItemId());
  read_subscription_.emplace(*read_session_, std::move(item_ids));
  read_session_->disconnect();
  return read_session_->connect(true) >= 0;
}

bool QDDriverOPCClient::Read(const COPCBlock& block) {
  std::vector<OpcVariant> values;
  std::vector<int> results;
  if (read_subscription_->read(values, results) < 0) return false;
  CSingleLock lock(&mutex_, TRUE);
  for (size_t i = 0; i < block.size(); ++i) {
    const OpcVariable& variable = *Definition(block[i]);
    if (results[i] < 0) {
      if (const auto given = given_.find(block[i]); given != given_.end()) given->second = false;
      continue;
    }
    given_[block[i]] = true;
    if (variable.numeric) TakeValue(block[i], variable.Decode(values[i]));
  }
  return true;
}

// An item that the server never had does not count as away: it will not come back.
bool QDDriverOPCClient::IsAway(unsigned index) const {
  const auto given = given_.find(index);
  return given != given_.end() && !given->second;
}

std::optional<double> QDDriverOPCClient::RawNumber(unsigned index, double shown) const {
  const double raw = Definition(index)->Encode(shown);
  return std::isfinite(raw) ? std::optional(raw) : std::nullopt;
}

bool QDDriverOPCClient::Write(unsigned index, double value) {
  if (IsForcedAsShown()) {
    const std::optional<double> raw = RawNumber(index, value);
    if (!raw) return true;  // no number of the item shows that value
    value = *raw;
  }
  const DaSubscription subscription(*write_session_, {Definition(index)->ItemId()});
  write_session_->disconnect();
  return write_session_->connect(false) >= 0 && subscription.write(value) >= 0;
}
