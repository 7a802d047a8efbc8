#include "platform/ui/clipboard.h"

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>
#include <map>

#include "platform/ui/native.h"

namespace {

constexpr int kFirstRegistered = 0xC000;

std::map<int, QString>& Formats() {
  static std::map<int, QString> formats{{CF_TEXT, QStringLiteral("application/x-meridane-text")}};
  return formats;
}

}  // namespace

int RegisterClipboardFormat(const wchar_t* name) {
  const QString wanted = "application/x-meridane-" + QString(ui::ToQt(name).toUtf8().toHex());
  for (const auto& [number, format] : Formats()) {
    if (format == wanted) return number;
  }
  const int number = kFirstRegistered + static_cast<int>(Formats().size());
  Formats()[number] = wanted;
  return number;
}

bool PutToClipboard(const unsigned char* data, int length, int format) {
  const auto known = Formats().find(format);
  if (!qGuiApp || known == Formats().end() || length < 0) return false;
  const QByteArray bytes(reinterpret_cast<const char*>(data), length);
  auto* content = new QMimeData;  // the clipboard owns it
  content->setData(known->second, bytes);
  // Other programs read plain text up to its final zero.
  if (format == CF_TEXT) content->setText(QString::fromUtf8(bytes.constData()));
  QGuiApplication::clipboard()->setMimeData(content);
  return true;
}

int GetFromClipboard(std::unique_ptr<unsigned char[]>& data, int format) {
  const auto known = Formats().find(format);
  const QMimeData* content = qGuiApp ? QGuiApplication::clipboard()->mimeData() : nullptr;
  if (!content || known == Formats().end()) return -1;
  QByteArray bytes = content->data(known->second);
  if (bytes.isEmpty() && format == CF_TEXT && content->hasText()) {
    bytes = content->text().toUtf8();
    bytes.append('\0');
  }
  if (bytes.isEmpty()) return -1;
  data = std::make_unique<unsigned char[]>(bytes.size());
  std::copy(bytes.begin(), bytes.end(), data.get());
  return static_cast<int>(bytes.size());
}
