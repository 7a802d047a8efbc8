#pragma once

#include <condition_variable>
#include <future>
#include <map>
#include <mutex>
#include <thread>

#include "platform/system/locks.h"
#include "reports/element_values.h"
#include "reports/template_document.h"

class QDHttpRequest;
class QDHttpResponse;

// A report or screen as it is kept for viewers. Any number of threads may use it. A `page` is the
// id or the name of one; empty means all.
class ServedTemplate {
 public:
  // Null when there is no such document, or it is damaged.
  static std::shared_ptr<const ServedTemplate> Load(const TemplateKind& kind,
                                                    const QDWString& name);

  const TemplateDocument& Document() const { return document_; }
  const std::vector<TemplatePage>& Pages() const { return pages_; }
  bool IsCurrent() const;  // no document of its kind has changed since it was loaded

  void AppendId(std::string& out) const;  // of that state of the documents
  void AppendScale(std::string& out) const { out += scale_; }
  // The pages as stored, with the fonts of their styles and without formulas.
  void AppendLayout(std::string& out, const QDWString& page) const;
  // A "control" for each element that has a value: from what is stored for the period, or without
  // one from the present values.
  void AppendValues(std::string& out, const QDWString& page, const TimeRange& period = {}) const;
  // Appends those of all pages by the present values. Viewers who ask at once share one
  // computation, which has begun after they asked: side by side they would compute the same.
  void AppendPresentValues(std::string& out) const;

 private:
  explicit ServedTemplate(const TemplateKind& kind) : document_(kind) {}
  std::unique_ptr<AnalysedFormulas> TakeFormulas() const;
  std::string ComputePresentValues() const;

  TemplateDocument document_;
  GUID change_id_{};
  std::vector<TemplatePage> pages_;
  std::vector<std::string> layouts_;  // of the pages
  std::string scale_;
  // A set for each viewer that is served at the same time, kept for the next.
  mutable std::mutex idle_lock_;
  mutable std::vector<std::unique_ptr<AnalysedFormulas>> idle_formulas_;
  mutable std::mutex present_lock_;  // held while they are computed; taken before the other two
  // The computation of the present values that has not begun yet, if a viewer waits for one.
  mutable std::mutex next_lock_;
  mutable std::shared_future<std::string> next_;
};

// What the servers of reports and screens share: they run in run mode, and keep the documents that
// viewers ask for. Any thread may ask; Start and Stop belong to one.
class TemplateServer {
 public:
  static constexpr DWORD kKeptFor = 899999;  // milliseconds since its last use

  TemplateServer(const TemplateServer&) = delete;
  TemplateServer& operator=(const TemplateServer&) = delete;

  bool Start();  // true when it runs
  // Waits for the answers that are being computed, and forgets the documents. Also when stopped.
  void Stop();
  bool IsRunning();
  // What the worker does once a minute; returns how many documents are still kept.
  size_t DropUnused();

 protected:
  // Writes the root element of an answer, and returns the status.
  using Writer = std::function<int(const ServedTemplate& document, std::string& out)>;

  explicit TemplateServer(const TemplateKind& kind) : kind_(kind) {}
  ~TemplateServer() { Stop(); }

  // 503 while stopped, 404 without such a document, else what the writer says. Ends the response
  // and returns the result of that.
  bool Answer(const QDWString& name, const QDHttpRequest& request, QDHttpResponse& response,
              const Writer& write);

 private:
  struct Kept {
    std::shared_ptr<const ServedTemplate> document;
    DWORD used;  // ticks
  };

  int Compute(const QDWString& name, const Writer& write, std::string& out);
  std::shared_ptr<const ServedTemplate> Find(const QDWString& name);
  void Work();

  const TemplateKind& kind_;
  SharedMutex computing_;  // shared by the answers, but not while they are sent; taken before lock_
  std::mutex lock_;        // guards what follows
  std::condition_variable stopped_;
  bool running_ = false;  // changed with both locks
  std::map<QDWString, Kept> kept_;
  std::thread worker_;
};
