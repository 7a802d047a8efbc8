#pragma once

#include <QtWidgets/QLineEdit>
#include <QtWidgets/QStyledItemDelegate>

#include "platform/ui/item_controls.h"
#include "platform/ui/native.h"

// What the views of lists and trees share.
namespace ui {

// What an item holds beside its text.
enum ItemRole { kData = Qt::UserRole, kImage, kSelectedImage, kNode };

QIcon IconOf(const CImageList& images, int image, int selected_image = -1);

// Behind the item on which a drag would end, and behind the others.
inline QBrush DropBrush(bool target) {
  return target ? QBrush(QColor(0xC9, 0xDD, 0xF2)) : QBrush();
}

// Where a text goes among `count` sorted ones: after its equals. `text_at` gives the text of one.
template <class TextAt>
int SortedPlace(int count, const QString& added, const TextAt& text_at) {
  const QString lower = added.toLower();  // some locales put all capitals first
  int first = 0;
  for (int last = count; first < last;) {
    const int middle = (first + last) / 2;
    if (QString::localeAwareCompare(text_at(middle).toLower(), lower) <= 0) {
      first = middle + 1;
    } else {
      last = middle;
    }
  }
  return first;
}

// Lets the window accept or refuse an edited label.
class LabelDelegate : public QStyledItemDelegate {
 public:
  LabelDelegate(Native& native, QObject* parent) : QStyledItemDelegate(parent), native_(native) {}

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                        const QModelIndex& index) const override {
    if (native_.Tell(About(Event::kEdit, index))) return nullptr;
    return QStyledItemDelegate::createEditor(parent, option, index);
  }

  void setModelData(QWidget* editor, QAbstractItemModel* model,
                    const QModelIndex& index) const override {
    const auto* field = static_cast<QLineEdit*>(editor);
    if (!field->isModified()) return;  // nothing was typed
    const QDWString text = FromQt(field->text());
    Notice notice = About(Event::kEdited, index);
    notice.text = text;
    const QPersistentModelIndex edited(index);
    if (native_.Tell(notice) && edited.isValid()) model->setData(edited, ToQt(text));
  }

 private:
  Notice About(Event event, const QModelIndex& index) const {
    return {.event = event,
            .id = native_.id,
            .item = index.row(),
            .column = index.column(),
            .node = static_cast<HTREEITEM>(index.data(kNode).value<void*>())};
  }

  Native& native_;
};

// Begins a drag by telling the window, which does the rest with the mouse captured.
template <class View>
class DragView : public View {
 public:
  DragView(Native& native, QWidget* parent) : View(parent), native_(native) {
    View::setDragEnabled(true);
  }

 protected:
  void startDrag(Qt::DropActions) override {
    const QModelIndex index = View::currentIndex();
    native_.Tell({.event = Event::kDrag,
                  .id = native_.id,
                  .item = index.row(),
                  .node = static_cast<HTREEITEM>(index.data(kNode).value<void*>())});
  }

 private:
  Native& native_;
};

}  // namespace ui
