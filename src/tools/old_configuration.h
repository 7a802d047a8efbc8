#pragma once

#include <list>

#include "platform/system/text/text.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

// The configuration files of older releases: groups in braces and quoted options. They are only
// read, to turn them into XML.
//
//    ASCII<CR><LF>                          the first 7 bytes of every such file
//    Alarms { Alarm { Name = "Pump \"1\"" } }
class QDCfgFile {
 public:
  struct QDOption {
    QDWString name;
    QDWString value;
  };

  class QDGroup {
   public:
    explicit QDGroup(const wchar_t* name = L"") : name_(name) {}

    const QDWString& Name() const { return name_; }
    int Size() const { return static_cast<int>(groups_.size()); }
    std::list<QDGroup>& Groups() { return groups_; }
    const std::list<QDGroup>& Groups() const { return groups_; }
    std::list<QDOption>& Options() { return options_; }
    const std::list<QDOption>& Options() const { return options_; }

    // The group at a path such as "CommSystem/Line:Name='COM1'/Device", or null. Only the first
    // match of a segment is followed.
    const QDGroup* Group(const wchar_t* path) const;
    QDGroup* Group(const wchar_t* path);
    template <typename... Values>
    requires(sizeof...(Values) > 0) const QDGroup* Group(const wchar_t* format,
                                                         const Values&... values) const {
      return Group(Format(format, values...).c_str());
    }

    // Appends an empty group and returns it.
    QDGroup* AddGroup(const wchar_t* name);
    void RemoveGroup(const QDGroup* group);
    // The first option of that name.
    QDWString OptionValue(const wchar_t* name, const wchar_t* fallback) const;
    void RemoveOption(const wchar_t* name);
    // Deletes the groups and the options; the name stays.
    void Reset();

   private:
    QDWString name_;
    std::list<QDOption> options_;
    std::list<QDGroup> groups_;
  };

  // False when the file cannot be read, is of another kind or is damaged outside its groups. What
  // was read completely before the damage stays; a damaged group is left out whole.
  bool Load(const wchar_t* path);
  // Empties the root and takes the file name.
  void Reset(const wchar_t* path);

  const QDWString& FileName() const { return file_name_; }
  void SetFileName(const wchar_t* path) { file_name_ = path; }
  // Without a name; it holds the groups of the file.
  QDGroup& Root() { return root_; }
  const QDGroup& Root() const { return root_; }

 private:
  QDWString file_name_;
  QDGroup root_;
};

// Turns an old file into a document: its root "main" holds the groups as elements, each with its
// options first and its groups behind them. The document takes the name `xml_path` and is not
// saved. False when the old file cannot be read.
bool QDCfgFile2XmlDocument(const wchar_t* old_path, const wchar_t* xml_path, XmlDocument& document);

// `out` becomes the condition text of an old alarm's expression tree: "([a]==1)&&([b]>2)". What the
// tree does not know gives an empty text.
void Expression2Condition(QDWString& out, const XmlNode& node);
