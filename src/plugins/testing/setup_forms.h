#pragma once

#include <set>

#include "plugins/testing/documents.h"
#include "xmlsupport/creator_view.h"

// The bases' builders give no boxes. These note which ones a form asks for.

template <typename Form>
void WriteForm(QDDriver& driver, typename Form::Keys& keys) {
  QDDriverLayoutMetrics metrics;
  metrics.SetupMetrics(96, 96, 13);
  QDString xml;
  EXPECT_TRUE(Form(driver, metrics, keys).CreateXmlCode(xml, {}));
  EXPECT_TRUE(XmlDocument().Parse(xml.Text()));
}

// "A DA V50 ": the keys, and the orders of voltage and current, sorted as texts.
template <typename Creator>
std::string LimitBoxesOf(QDDriver& driver) {
  struct Form : Creator {
    using Keys = std::multiset<std::string>;
    Form(QDDriver& its, const QDDriverLayoutMetrics& metrics, Keys& asked)
        : Creator(its, metrics), keys(asked) {}
    screen::Piece CreateBandaBox(const QDText&, const wchar_t* key, const wchar_t*, double, double,
                                 bool) override {
      return Note(WideToUtf8(key));
    }
    screen::Piece CreateTopBox(const QDText&, const wchar_t* key, const wchar_t*, double,
                               double) override {
      return Note(WideToUtf8(key));
    }
    screen::Piece CreateArmonicLayout(int order, bool voltage, double, double) override {
      return Note((voltage ? "V" : "A") + std::to_string(order));
    }
    screen::Piece Note(const std::string& key) {
      keys.insert(key);
      return {};
    }
    Keys& keys;
  };
  typename Form::Keys keys;
  WriteForm<Form>(driver, keys);
  std::string text;
  for (const std::string& key : keys) text += key + " ";
  return text;
}

// "V HZ ", as they are laid out.
template <typename Creator>
std::string UnitBoxesOf(QDDriver& driver) {
  struct Form : Creator {
    using Keys = std::string;
    Form(QDDriver& its, const QDDriverLayoutMetrics& metrics, Keys& asked)
        : Creator(its, metrics), keys(asked) {}
    screen::Piece CreateBox(const QDText&, const wchar_t* key,
                            const std::vector<QDXmlCreatorUnits::Option>&, const wchar_t*, int,
                            const wchar_t*) override {
      keys += WideToUtf8(key) + " ";
      return {};
    }
    Keys& keys;
  };
  std::string keys;
  WriteForm<Form>(driver, keys);
  return keys;
}
