#pragma once

#include "reports/element.h"

// Shows the child of its first condition that holds.
class QDCardConditioned : public ElementOf<QDCardConditioned> {
 public:
  static constexpr wchar_t kTag[] = L"conditioned";

  struct Case {
    Case() = default;
    Case(QDWString text, std::unique_ptr<QDCardControl> element)
        : condition(std::move(text)), child(std::move(element)) {}
    Case(const Case& other) : Case(other.condition, other.child ? other.child->Clone() : nullptr) {}
    Case(Case&&) = default;
    Case& operator=(Case other) {
      condition = std::move(other.condition);
      child = std::move(other.child);
      return *this;
    }

    QDWString condition;
    std::unique_ptr<QDCardControl> child;  // null only when a file had none
  };

  // What a child may be.
  static std::span<const ElementKind> ChildKinds();

  // False when there is no such condition.
  bool DeleteCondition(int index);
  QDCardControl* ShownChild() const;  // or null

  void InitializeId() override;
  void SetFlags(int kinds_of_variables) override;
  void Exchange(ElementFields& fields) override;
  void ApplyStyle(TextStyles& styles) override;
  void LoadPictures() override;
  void ForgetPeriod() override;
  void CollectFormulas(std::vector<QDWString>& formulas) const override;
  void AppendValue(std::string& out, ElementValues& values) const override;
  void Check(ElementCheck& check) const override;

  std::vector<Case> cases;
  int shown = -1;  // the case that the editor shows

 private:
  std::vector<QDCardControl*> Children() const;
};
