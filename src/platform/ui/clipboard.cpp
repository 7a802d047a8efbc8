#include "platform/ui/clipboard.h"

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>

#include "platform/ui/native.h"

namespace {

// What the program has put there comes back byte by byte.
QString OwnFormat() { return QStringLiteral("application/x-meridane-text"); }

}  // namespace

bool PutToClipboard(const unsigned char* data, int length) {
  if (!qGuiApp || length < 0) return false;
  const QByteArray bytes(reinterpret_cast<const char*>(data), length);
  auto* content = new QMimeData;  // the clipboard owns it
  content->setData(OwnFormat(), bytes);
  // Other programs read plain text up to its final zero.
  content->setText(QString::fromUtf8(bytes.constData()));
  QGuiApplication::clipboard()->setMimeData(content);
  return true;
}

int GetFromClipboard(std::unique_ptr<unsigned char[]>& data) {
  const QMimeData* content = qGuiApp ? QGuiApplication::clipboard()->mimeData() : nullptr;
  if (!content) return -1;
  QByteArray bytes = content->data(OwnFormat());
  if (bytes.isEmpty() && content->hasText()) {
    bytes = content->text().toUtf8();
    bytes.append('\0');
  }
  if (bytes.isEmpty()) return -1;
  data = std::make_unique<unsigned char[]>(bytes.size());
  std::copy(bytes.begin(), bytes.end(), data.get());
  return static_cast<int>(bytes.size());
}
