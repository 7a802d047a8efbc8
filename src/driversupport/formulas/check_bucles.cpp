#include <algorithm>

#include "driversupport/formulas/evaluator.h"

namespace {

enum Result { kSound = 0, kNeedsItself = 1, kUnknownName = 2, kSyntaxError = 3 };

// A formula, and the chain of those through which the search has come to it.
class QDTreeNode {
 public:
  QDTreeNode(const QDTreeNode* parent, const QDWString& name)
      : parent_(parent), name_(name), depth_(parent ? parent->depth_ + 1 : 0) {}

  const QDWString& GetValue() const { return name_; }
  size_t Depth() const { return depth_; }
  // Whether this formula or one that needs it has that name.
  bool IsInBranch(const QDWString& name) const {
    return name_ == name || (parent_ && parent_->IsInBranch(name));
  }

 private:
  const QDTreeNode* const parent_;
  const QDWString& name_;
  const size_t depth_;
};

// Follows the names from formula to formula. One that was found sound is not followed again.
class Search {
 public:
  Search(const std::vector<QDWString>& names, const std::vector<QDWString>& texts)
      : names_(names), texts_(texts), sound_(names.size()) {}

  Result Expand(const QDTreeNode& node) {
    const size_t place = std::find(names_.begin(), names_.end(), node.GetValue()) - names_.begin();
    if (place == names_.size()) return kUnknownName;
    if (sound_[place]) return kSound;
    std::vector<QDWString> needed;
    if (!Analize(texts_[place], needed)) return kSyntaxError;
    for (const QDWString& name : needed) {
      if (node.IsInBranch(name) || node.Depth() == kDeepestFormulas) return kNeedsItself;
      const Result result = Expand(QDTreeNode(&node, name));
      if (result != kSound) return result;
    }
    sound_[place] = true;
    return kSound;
  }

 private:
  // A function of its own, so that Expand, which calls itself, needs little stack.
  static bool Analize(const QDWString& text, std::vector<QDWString>& needed) {
    QDEvaluator formula(text);
    return formula.AnalizeExpression() >= 0 && formula.GetFormules(&needed);
  }

  const std::vector<QDWString>& names_;
  const std::vector<QDWString>& texts_;
  std::vector<bool> sound_;
};

}  // namespace

int QDEvaluator::CheckBucles(const std::vector<QDWString>& names,
                             const std::vector<QDWString>& texts, int count) {
  if (names.empty()) return kUnknownName;
  if (count < 0 || count > static_cast<int>(names.size())) count = static_cast<int>(names.size());
  Search search(names, texts);
  for (int i = 0; i < count; ++i) {
    const Result result = search.Expand(QDTreeNode(nullptr, names[i]));
    if (result != kSound) return result;
  }
  return kSound;
}
