// Draws the pictures that a table names: render_pictures <table> <folder of the program>.
// The drawings lie in pictures/ beside the table.
#include <QtCore/QDir>
#include <QtCore/QFile>
#include <QtCore/QSet>
#include <QtCore/QTextStream>
#include <QtGui/QGuiApplication>
#include <QtGui/QImage>
#include <QtGui/QPainter>
#include <QtSvg/QSvgRenderer>
#include <algorithm>
#include <cstdio>

namespace {

// The colour of drawings that a row can replace.
constexpr char kAccent[] = "#2b6cb0";

struct Row {
  QString name;
  QSize size;
  QStringList drawings;
  QByteArray accent = kAccent;
  QString tone;
};

bool ReadRow(const QString& line, Row& row) {
  const QStringList words = line.split(' ', Qt::SkipEmptyParts);
  if (words.size() < 3) return false;
  row.name = words[0];
  const QStringList sides = words[1].split('x');
  row.size = {sides.first().toInt(), sides.last().toInt()};
  for (const QString& word : words.mid(2)) {
    if (word.startsWith("accent=")) {
      row.accent = word.mid(7).toLatin1();
    } else if (word.startsWith("tone=")) {
      row.tone = word.mid(5);
    } else {
      row.drawings << word;
    }
  }
  return !row.size.isEmpty();
}

void Tone(QImage& image, const QString& tone) {
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); ++x) {
      const QColor colour = QColor::fromRgba(line[x]);
      const int grey = std::min(130 + qGray(line[x]) / 2, 255);
      const QColor changed = tone == "grey" ? QColor(grey, grey, grey) : colour.lighter(112);
      line[x] = qRgba(changed.red(), changed.green(), changed.blue(), colour.alpha());
    }
  }
}

// Paints one drawing in the middle of `cell`, as large as it fits without being stretched.
bool Paint(QPainter& painter, const QString& path, const QByteArray& accent, const QRectF& cell) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return false;
  QSvgRenderer drawing(file.readAll().replace(kAccent, accent));
  if (!drawing.isValid()) return false;
  QRectF place({}, drawing.viewBoxF().size().scaled(cell.size(), Qt::KeepAspectRatio));
  place.moveCenter(cell.center());
  drawing.render(&painter, place);
  return true;
}

bool Draw(const Row& row, const QDir& drawings, int scale, QImage& image) {
  const int width = row.size.width() * scale;
  image = QImage(width * row.drawings.size(), row.size.height() * scale, QImage::Format_ARGB32);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  for (int i = 0; i < row.drawings.size(); ++i) {
    const QRectF cell(i * width, 0, width, image.height());
    for (const QString& layer : row.drawings[i].split('+')) {
      if (!Paint(painter, drawings.filePath(layer + ".svg"), row.accent, cell)) return false;
    }
  }
  painter.end();
  if (!row.tone.isEmpty()) Tone(image, row.tone);
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  if (argc < 3) return 2;
  QFile table(argv[1]);
  if (!table.open(QIODevice::ReadOnly | QIODevice::Text)) return 2;
  const QDir drawings(QFileInfo(table).dir().filePath("pictures"));
  const QDir program(argv[2]);
  program.mkpath("pictures");
  program.mkpath("bin");
  QSet<QString> names;
  QTextStream lines(&table);
  for (QString line; lines.readLineInto(&line);) {
    if (line.isEmpty() || line.startsWith('#')) continue;
    Row row;
    QImage plain;
    QImage doubled;
    bool good = ReadRow(line, row);
    if (good && names.contains(row.name)) {
      std::fprintf(stderr, "%s: \"%s\" has a picture already\n", argv[1],
                   row.name.toUtf8().constData());
      return 1;
    }
    names.insert(row.name);
    good = good && Draw(row, drawings, 1, plain) && Draw(row, drawings, 2, doubled);
    if (good && row.name.contains('.')) {
      // Readers detect the format: what is called a bitmap is sent to viewers, so it is a small
      // one.
      const QString sharp = QString(row.name).replace('.', "@2x.");
      good = plain.save(program.filePath("bin/" + row.name), "PNG") &&
             doubled.save(program.filePath("bin/" + sharp), "PNG");
    } else if (good) {
      good = plain.save(program.filePath("pictures/" + row.name + ".png")) &&
             doubled.save(program.filePath("pictures/" + row.name + "@2x.png"));
    }
    if (good) continue;
    std::fprintf(stderr, "%s: cannot draw \"%s\"\n", argv[1], line.toUtf8().constData());
    return 1;
  }
  return 0;
}
