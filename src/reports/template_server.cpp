#include "reports/template_server.h"

#include <shared_mutex>

#include "documentsupport/document.h"
#include "platform/system/threads.h"
#include "remote/http_response.h"
#include "support/meridane_setup.h"
#include "tools/guid.h"
#include "tools/xml/xml_elements.h"

namespace {

constexpr size_t kUsualRest = 64;  // what an answer holds after its values

bool IsMeant(const TemplatePage& page, const QDWString& wanted) {
  return wanted.IsEmpty() || wanted == page.properties.id || wanted == page.properties.name;
}

// The text of what `write` puts below a node.
std::string Written(const std::function<void(XmlNode&)>& write) {
  XmlDocument document;
  document.Create(L"parts");
  write(*document.Root());
  QDString text(kGrowBy65535);
  for (const XmlNode* child : document.Root()->Childs()) child->CreateXmlCode(text);
  return std::string(text.View());
}

void AppendControl(std::string& out, const QDCardControl& element, ElementValues& values) {
  const size_t before = out.size();
  out += "<control>";
  AppendElement(out, "id", element.id);
  const size_t without_value = out.size();
  element.AppendValue(out, values);
  if (out.size() == without_value) {
    out.resize(before);
  } else {
    out += "</control>";
  }
}

}  // namespace

std::shared_ptr<const ServedTemplate> ServedTemplate::Load(const TemplateKind& kind,
                                                           const QDWString& name) {
  const std::shared_ptr<ServedTemplate> served(new ServedTemplate(kind));
  served->change_id_ = (QDMeridaneSetup::Get().*kind.change_id)();
  XmlDocument file;
  if (!served->document_.Load(name, file)) return nullptr;
  served->scale_ = Written([&](XmlNode& root) { served->document_.WriteScale(root); });
  served->pages_ = ReadPages(kind, file);
  for (TemplatePage& page : served->pages_) {
    page.ApplyStyles();
    served->layouts_.push_back(
        Written([&page](XmlNode& root) { page.Write(root, ElementFields::kForViewer); }));
  }
  return served;
}

bool ServedTemplate::IsCurrent() const {
  return change_id_ == (QDMeridaneSetup::Get().*document_.kind->change_id)();
}

void ServedTemplate::AppendId(std::string& out) const {
  AppendElement(out, "id", guidtoc(change_id_).View());
}

void ServedTemplate::AppendLayout(std::string& out, const QDWString& page) const {
  for (size_t i = 0; i < pages_.size(); ++i) {
    if (IsMeant(pages_[i], page)) out += layouts_[i];
  }
}

std::unique_ptr<AnalysedFormulas> ServedTemplate::TakeFormulas() const {
  const std::lock_guard lock(idle_lock_);
  if (idle_formulas_.empty()) return std::make_unique<AnalysedFormulas>(document_.Rules());
  std::unique_ptr<AnalysedFormulas> taken = std::move(idle_formulas_.back());
  idle_formulas_.pop_back();
  return taken;
}

void ServedTemplate::AppendValues(std::string& out, const QDWString& page,
                                  const TimeRange& period) const {
  std::vector<const QDCardControl*> elements;
  for (const TemplatePage& one : pages_) {
    if (!IsMeant(one, page)) continue;
    for (const auto& element : one.elements) elements.push_back(element.get());
  }
  std::unique_ptr<AnalysedFormulas> formulas = TakeFormulas();
  ElementValues values(*formulas, period);
  if (period.begin.Valid() && period.end.Valid()) {
    std::vector<QDWString> texts;
    for (const QDCardControl* element : elements) element->CollectFormulas(texts);
    values.UseStored(formulas->VariablesOf(std::move(texts)));
  }
  for (const QDCardControl* element : elements) AppendControl(out, *element, values);
  const std::lock_guard lock(idle_lock_);
  idle_formulas_.push_back(std::move(formulas));
}

std::string ServedTemplate::ComputePresentValues() const {
  const std::lock_guard alone(present_lock_);
  std::unique_lock lock(next_lock_);
  next_ = {};  // who asks from now on needs later values
  lock.unlock();
  std::string values;
  AppendValues(values, {});
  return values;
}

// The first viewer to wait computes; the others go on all at once when he is done.
void ServedTemplate::AppendPresentValues(std::string& out) const {
  std::unique_lock lock(next_lock_);
  if (!next_.valid()) {
    next_ = std::async(std::launch::deferred, &ServedTemplate::ComputePresentValues, this);
  }
  const std::shared_future<std::string> values = next_;
  lock.unlock();
  out.reserve(out.size() + values.get().size() + kUsualRest);
  out += values.get();
}

bool TemplateServer::Start() {
  const std::lock_guard alone(computing_);
  const std::lock_guard lock(lock_);
  if (running_) return true;
  try {
    worker_ = std::thread(&TemplateServer::Work, this);
  } catch (const std::system_error&) {
    return false;
  }
  running_ = true;
  return true;
}

void TemplateServer::Stop() {
  {
    const std::lock_guard alone(computing_);
    const std::lock_guard lock(lock_);
    running_ = false;
    kept_.clear();
  }
  stopped_.notify_all();
  if (worker_.joinable()) worker_.join();
}

bool TemplateServer::IsRunning() {
  const std::lock_guard lock(lock_);
  return running_;
}

void TemplateServer::Work() {
  for (;; DropUnused()) {
    std::unique_lock lock(lock_);
    if (stopped_.wait_for(lock, std::chrono::minutes(1), [this] { return !running_; })) return;
  }
}

size_t TemplateServer::DropUnused() {
  const std::lock_guard lock(lock_);
  const DWORD now = GetTickCount();
  std::erase_if(kept_, [now](const auto& entry) { return now - entry.second.used > kKeptFor; });
  return kept_.size();
}

std::shared_ptr<const ServedTemplate> TemplateServer::Find(const QDWString& name) {
  QDWString key = name;
  key.MakeLower();  // all spellings mean one file
  const std::lock_guard lock(lock_);
  Kept& kept = kept_[key];
  if (!kept.document || !kept.document->IsCurrent()) {
    kept.document = ServedTemplate::Load(kind_, name);
  }
  kept.used = GetTickCount();
  std::shared_ptr<const ServedTemplate> document = kept.document;
  if (!document) kept_.erase(key);
  return document;
}

int TemplateServer::Compute(const QDWString& name, const Writer& write, std::string& out) {
  const std::shared_lock computing(computing_);
  if (!running_) return 503;
  const std::shared_ptr<const ServedTemplate> document = Find(name);
  return document ? write(*document, out) : 404;
}

bool TemplateServer::Answer(const QDWString& name, const QDHttpRequest& request,
                            QDHttpResponse& response, const Writer& write) {
  std::string xml(kXmlDeclaration);
  if (const int status = Compute(name, write, xml); status != 200) {
    response.Setup(status, 0);
  } else {
    response.Setup(status, QDHttpResponse::kNoCache | BodyForm(request));
    response.Send(std::string_view(xml));
  }
  return response.End();
}
