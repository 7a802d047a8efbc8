#pragma once

#include <compare>
#include <cstdint>
#include <new>
#include <string_view>
#include <utility>

#include "platform/system/text/text.h"

// What a string needs to know of wide text: one UTF-16 code unit a wchar_t.
struct QDWideChar {
  static int Length(const wchar_t* text);
  // -1, 0 or 1; units compared as unsigned 16-bit values, without locale or case folding.
  static int Compare(const wchar_t* a, const wchar_t* b);
  static int Compare(const wchar_t* a, const wchar_t* b, int n);
  static bool IsSpace(int ch) { return IsSpaceUnit(ch); }
  static uint16_t ToUpper(int ch) { return ToUpperUnit(ch); }
  static uint16_t ToLower(int ch) { return ToLowerUnit(ch); }
  static const wchar_t* EmptyString() { return L""; }
};

// What strings of narrow text need, which carries UTF-8 or plain bytes.
struct QDChar {
  static int Length(const char* text);
  static int Compare(const char* a, const char* b);
  static int Compare(const char* a, const char* b, int n);
  static bool IsSpace(int ch) { return IsSpaceUnit(ch); }
  static uint16_t ToUpper(int ch) { return ToUpperUnit(ch); }
  static uint16_t ToLower(int ch) { return ToLowerUnit(ch); }
  static const char* EmptyString() { return ""; }
};

template <typename Ch>
struct QDDefaultTraits;
template <>
struct QDDefaultTraits<wchar_t> {
  using Type = QDWideChar;
};
template <>
struct QDDefaultTraits<char> {
  using Type = QDChar;
};

// How a string makes room beyond what it holds.
enum QDGrowPolicy : uint8_t {
  kGrowExact = 0,       // every allocation is exact
  kGrowKeep = 0x01,     // as much spare room again as there is
  kGrowBy255 = 0x20,    // for texts built in a loop
  kGrowBy65535 = 0x21,  // for whole documents
};

// The string of every interface. It owns its text, or borrows one that its owner keeps alive and
// unchanged; a borrowed text is copied before the first change. Not guarded against use by several
// threads. When memory runs out, an operation throws and the string keeps its state.
template <typename Ch, typename Traits = typename QDDefaultTraits<Ch>::Type>
class QDBasicString {
 public:
  QDBasicString() : buffer_(Shared(Traits::EmptyString())) {}
  explicit QDBasicString(QDGrowPolicy policy) : QDBasicString() { SetGrowPolicy(policy); }
  QDBasicString(const Ch* text, bool copy = true) : QDBasicString() {
    copy ? void(Assign(text, Traits::Length(text))) : Borrow(text);
  }
  QDBasicString(const Ch* text, int length) : QDBasicString() { Assign(text, length); }
  explicit QDBasicString(std::basic_string_view<Ch> text) : QDBasicString() { Assign(text); }
  QDBasicString(const QDBasicString& other) : QDBasicString() {
    Assign(other.buffer_, other.length_);
  }
  QDBasicString(QDBasicString&& other) noexcept : QDBasicString() { Swap(other); }
  ~QDBasicString() { Release(); }

  // The text may lie inside this very string.
  QDBasicString& Assign(const Ch* text, int length) {
    Replace(Copy(text, length, length + 1), length);
    return *this;
  }
  QDBasicString& Assign(std::basic_string_view<Ch> text) {
    return Assign(text.data(), static_cast<int>(text.size()));
  }
  QDBasicString& operator=(const Ch* text) { return Assign(text, Traits::Length(text)); }
  QDBasicString& operator=(const QDBasicString& other) {
    return Assign(other.buffer_, other.length_);
  }
  // Takes the other's text; each side keeps its own grow policy.
  QDBasicString& operator=(QDBasicString&& other) noexcept {
    if (this != &other) {
      const uint8_t mine = flags_ & kPolicyBits;
      const uint8_t theirs = other.flags_ & kPolicyBits;
      Swap(other);
      other.Empty();
      flags_ = (flags_ & ~kPolicyBits) | mine;
      other.flags_ = (other.flags_ & ~kPolicyBits) | theirs;
    }
    return *this;
  }

  // Refers to the text without copying it; the caller keeps it alive and unchanged meanwhile.
  void Borrow(const Ch* text) {
    Release();
    buffer_ = Shared(text);
    flags_ = kNotOwned;
    spare_ = 0;
    length_ = Traits::Length(text);
  }
  void Empty() {
    Release();
    buffer_ = Shared(Traits::EmptyString());
    flags_ |= kNotOwned;
    spare_ = 0;
    length_ = 0;
  }

  // Each byte becomes a unit by its sign, without a code page: 0xE9 becomes 0xFFE9.
  void AssignWidened(const QDBasicString<char>& narrow) {
    GetBuffer(narrow.GetLength(), true);
    for (int i = 0; i < narrow.GetLength(); ++i) {
      *this += static_cast<Ch>(static_cast<uint16_t>(static_cast<signed char>(narrow[i])));
    }
  }
  // Keeps the low byte of each unit: the way back from AssignWidened.
  void AssignNarrow(const QDBasicString<wchar_t>& wide) {
    GetBuffer(wide.GetLength(), true);
    for (int i = 0; i < wide.GetLength(); ++i) *this += static_cast<Ch>(wide[i] & 0xFF);
  }

  // Throws the text away and gives room for n units: either the caller writes all n of them
  // (reserve false), or the string stays empty and later appends fit without an allocation.
  Ch* GetBuffer(int n, bool reserve = false) {
    Ch* fresh = Allocate(n + 1);
    Replace(fresh, reserve ? 0 : n);
    buffer_[length_] = 0;
    if (reserve) spare_ += n;
    return buffer_;
  }
  // Ends the grow policy and gives the spare room back. Does nothing without a policy.
  void FreeExtra() {
    if (GrowPolicy() == 0) return;
    flags_ &= ~kPolicyBits;
    if (spare_ > 0 && !(flags_ & kNotOwned)) Assign(buffer_, length_);
  }
  int GrowPolicy() const { return flags_ & kPolicyBits; }
  void SetGrowPolicy(int policy) {
    flags_ = static_cast<uint8_t>((flags_ & ~kPolicyBits) | (policy & kPolicyBits));
  }

  QDBasicString& operator+=(Ch ch) { return Append(&ch, 1); }
  QDBasicString& operator+=(const Ch* text) { return Append(text, Traits::Length(text)); }
  QDBasicString& operator+=(const QDBasicString& other) {
    return Append(other.buffer_, other.length_);
  }
  // The text may lie inside this very string.
  QDBasicString& Append(const Ch* text, int count) {
    if ((flags_ & kNotOwned) || spare_ < count) {
      Ch* fresh = Copy(buffer_, length_, length_ + count + 1);
      std::char_traits<Ch>::copy(fresh + length_, text, count);
      Replace(fresh, length_ + count);
    } else {
      std::char_traits<Ch>::move(buffer_ + length_, text, count);
      length_ += count;
      spare_ -= count;
    }
    buffer_[length_] = 0;
    return *this;
  }
  QDBasicString& Append(std::basic_string_view<Ch> text) {
    return Append(text.data(), static_cast<int>(text.size()));
  }

  int GetLength() const { return length_; }
  bool IsEmpty() const { return length_ == 0; }
  // Valid until the string changes.
  operator const Ch*() const { return buffer_; }
  const Ch* Text() const { return buffer_; }
  std::basic_string_view<Ch> View() const { return {buffer_, static_cast<size_t>(length_)}; }
  const Ch& operator[](int i) const { return buffer_[i]; }
  // Changes one unit in place; a borrowed text is copied first.
  void SetAt(int i, Ch ch) {
    Own();
    buffer_[i] = ch;
  }

  QDBasicString Mid(int start, int count) const {
    if (start >= length_) return {};
    return QDBasicString(buffer_ + start, count < length_ - start ? count : length_ - start);
  }
  QDBasicString Mid(int start) const { return Mid(start, length_); }
  QDBasicString Left(int n) const { return Mid(0, n); }
  QDBasicString Right(int n) const { return n < length_ ? Mid(length_ - n) : *this; }

  void MakeUpper() { Change(&Traits::ToUpper); }
  void MakeLower() { Change(&Traits::ToLower); }

  int Find(Ch ch, int start = 0) const {
    for (int i = start; i < length_; ++i) {
      if (buffer_[i] == ch) return i;
    }
    return -1;
  }
  // -1 when absent; an empty text is never found.
  int Find(const Ch* text, int start = 0) const {
    const std::basic_string_view<Ch> wanted(text);
    if (wanted.empty()) return -1;
    const size_t at = View().find(wanted, start);
    return at == std::basic_string_view<Ch>::npos ? -1 : static_cast<int>(at);
  }
  bool StartsWith(const Ch* text) const { return View().starts_with(text); }
  bool EndsWith(const Ch* text) const { return View().ends_with(text); }

  bool operator==(const Ch* text) const { return Traits::Compare(buffer_, text) == 0; }
  bool operator==(const QDBasicString& other) const { return *this == other.buffer_; }
  // By code unit, so that strings can be keys of ordered containers.
  std::strong_ordering operator<=>(const QDBasicString& other) const {
    return Traits::Compare(buffer_, other.buffer_) <=> 0;
  }
  // Without these, std::ranges::less, std::less<> and std::greater<> would order strings by the
  // address of their text, to which they convert.
  bool operator<(const QDBasicString& other) const { return (*this <=> other) < 0; }
  bool operator>(const QDBasicString& other) const { return (*this <=> other) > 0; }

 private:
  static constexpr uint8_t kNotOwned = 0x10;
  static constexpr uint8_t kPolicyBits = 0x21;

  // A text that is not owned is never written, so it may come from a literal.
  static Ch* Shared(const Ch* text) { return const_cast<Ch*>(text); }

  // Room for n units, the terminator among them, and what the policy adds.
  Ch* Allocate(int n) {
    int spare = 0;
    switch (GrowPolicy()) {
      case kGrowBy255:
        spare = 255;
        break;
      case kGrowBy65535:
        spare = 65535;
        break;
      case kGrowKeep:
        spare = spare_;
        break;
    }
    const uint64_t bytes = (static_cast<uint64_t>(n) + spare) * sizeof(Ch);
    if (n < 0 || bytes > UINT32_MAX) throw std::bad_alloc();
    Ch* fresh = new Ch[static_cast<size_t>(n) + spare];
    spare_ = spare;
    return fresh;
  }
  Ch* Copy(const Ch* text, int length, int units) {
    Ch* fresh = Allocate(units);
    std::char_traits<Ch>::copy(fresh, text, length);
    fresh[length] = 0;
    return fresh;
  }
  void Release() {
    if (!(flags_ & kNotOwned)) delete[] buffer_;
  }
  void Replace(Ch* fresh, int length) {
    Release();
    flags_ &= ~kNotOwned;
    buffer_ = fresh;
    length_ = length;
  }
  void Own() {
    if (flags_ & kNotOwned) Assign(buffer_, length_);
  }
  void Change(uint16_t (*map)(int)) {
    Own();
    for (int i = 0; i < length_; ++i) buffer_[i] = static_cast<Ch>(map(buffer_[i]));
  }
  void Swap(QDBasicString& other) noexcept {
    std::swap(buffer_, other.buffer_);
    std::swap(flags_, other.flags_);
    std::swap(spare_, other.spare_);
    std::swap(length_, other.length_);
  }

  Ch* buffer_;
  uint8_t flags_ = kNotOwned;
  int spare_ = 0;
  int length_ = 0;
};

using QDWString = QDBasicString<wchar_t>;
using QDString = QDBasicString<char>;
