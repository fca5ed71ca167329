#include "plim-host/Windows/Vault/RowTree.h"

#include <QDrag>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QStyledItemDelegate>

#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

enum Role { idRole = Qt::UserRole, kindRole, symbolRole, aboutRole, endRole };
enum RowKind { headerRow, foldRow, plainRow };

constexpr int headerHeight = 32, lineHeight = 34, doubleHeight = 46, side = 18, margin = 8;

/// Drawn once for each symbol.
const QPixmap& drawn(const QString& name) {
  static std::map<QString, QPixmap> all;
  const auto [found, isNew] = all.try_emplace(name);
  if (isNew) found->second = symbol(name.toStdString(), side, Shade::secondary);
  return found->second;
}

class RowPainter : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const override {
    if (index.data(kindRole) == headerRow) return {0, headerHeight};
    return {0, index.data(aboutRole).toString().isEmpty() ? lineHeight : doubleHeight};
  }

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    QRect rest = option.rect.adjusted(0, 1, 0, -1);
    if (index.data(kindRole) == headerRow) {
      write(*painter, rest.adjusted(margin, 8, -margin, 0), index.data().toString(), 11, Shade::secondary,
            QFont::DemiBold);
      return painter->restore();
    }
    paintGround(*painter, rest, option);
    rest.adjust(margin, 0, -margin, 0);
    const bool isOpen = option.state & QStyle::State_Open;
    if (const QString name = isOpen ? "chevron-down" : index.data(symbolRole).toString(); !name.isEmpty()) {
      painter->drawPixmap(rest.left(), rest.center().y() - side / 2 + 1, drawn(name));
      rest.setLeft(rest.left() + side + 10);
    }
    if (const QString end = index.data(endRole).toString(); !end.isEmpty()) {
      const int width = option.fontMetrics.horizontalAdvance(end) + 4;
      write(*painter, rest.adjusted(rest.width() - width, 0, 0, 0), end, 13, Shade::secondary);
      rest.setRight(rest.right() - width - margin);
    }
    const QString about = index.data(aboutRole).toString();
    const int half = about.isEmpty() ? rest.height() : rest.height() / 2;
    write(*painter, {rest.left(), rest.top() + (about.isEmpty() ? 0 : 3), rest.width(), half}, index.data().toString(),
          13, Shade::text);
    write(*painter, {rest.left(), rest.top() + half - 1, rest.width(), half}, about, 11, Shade::secondary);
    painter->restore();
  }

 private:
  static void paintGround(QPainter& painter, const QRect& place, const QStyleOptionViewItem& option) {
    painter.setPen(Qt::NoPen);
    if (option.state & QStyle::State_Selected) {
      painter.setBrush(QColor(Shade::strongLine));
      painter.drawRoundedRect(place, 6, 6);
    }
    const auto* view = static_cast<const QWidget*>(option.widget);
    if (!(option.state & QStyle::State_HasFocus) || !view || !view->hasFocus()) return;
    painter.setPen(QPen(QColor(Shade::mint), 1.5));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(place).adjusted(1, 1, -1, -1), 6, 6);
  }

  static void write(QPainter& painter, const QRect& place, const QString& text, int pixels, QRgb color,
                    int weight = QFont::Normal) {
    if (text.isEmpty()) return;
    QFont font = painter.font();
    font.setPixelSize(pixels);
    font.setWeight(QFont::Weight(weight));
    painter.setFont(font);
    painter.setPen(QColor(color));
    painter.drawText(place, Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
  }
};

/// Makes its texts when they are asked for: of thousands of rows few are ever seen.
class RowItem : public QTreeWidgetItem {
 public:
  RowItem(RowKind kind, std::string id, RowTree::Look look) : kind_(kind), id_(std::move(id)), look_(std::move(look)) {}

  QVariant data(int, int role) const override {
    switch (role) {
      case Qt::DisplayRole:
        return toQt(look_.title);
      case Qt::AccessibleTextRole: {
        std::string read = look_.title;
        for (const std::string& each : {look_.about, look_.end}) read += each.empty() ? "" : "\n" + each;
        return toQt(read);
      }
      case idRole:
        return toQt(id_);
      case kindRole:
        return kind_;
      case symbolRole:
        return toQt(look_.symbol);
      case aboutRole:
        return toQt(look_.about);
      case endRole:
        return toQt(look_.end);
      default:
        return {};
    }
  }

 private:
  const RowKind kind_;
  const std::string id_;
  const RowTree::Look look_;
};

}  // namespace

RowTree::RowTree(const std::string& name) {
  setAccessibleName(toQt(name));
  setHeaderHidden(true);
  setFrameShape(QFrame::NoFrame);
  setRootIsDecorated(false);
  setIndentation(14);
  setItemDelegate(new RowPainter(this));
  setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  // The painter draws the whole row.
  setStyleSheet(
      "QTreeView { background: transparent; } QTreeView::item, QTreeView::branch { background: transparent; }");
}

QTreeWidgetItem* RowTree::addHeader(const std::string& title) {
  auto* item = new RowItem(headerRow, "", {.title = title});
  item->setFlags(Qt::ItemIsEnabled);
  addTopLevelItem(item);
  return item;
}

QTreeWidgetItem* RowTree::addFold(const std::string& id, const Look& look) {
  auto* item = new RowItem(foldRow, id, look);
  item->setFlags(Qt::ItemIsEnabled);
  addTopLevelItem(item);
  return item;
}

QTreeWidgetItem* RowTree::addRow(const std::string& id, const Look& look, QTreeWidgetItem* below) {
  auto* item = new RowItem(plainRow, id, look);
  item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled);
  below ? below->addChild(item) : addTopLevelItem(item);
  return item;
}

void RowTree::chooseFirst() {
  for (QTreeWidgetItemIterator each(this, QTreeWidgetItemIterator::Selectable); *each; ++each) {
    setFocus();
    return setCurrentItem(*each);
  }
}

void RowTree::keyPressEvent(QKeyEvent* event) {
  QTreeWidgetItem* at = currentItem();
  const bool moves = event->key() == Qt::Key_Down || event->key() == Qt::Key_Up;
  // The row where the keyboard came in is the first to be chosen.
  if (moves && at && (at->flags() & Qt::ItemIsSelectable) && selectedItems().isEmpty()) {
    at->setSelected(true);
    return tellRow(*this);
  }
  QTreeWidget::keyPressEvent(event);
}

void RowTree::focusInEvent(QFocusEvent* event) {
  QTreeWidget::focusInEvent(event);
  tellRow(*this);
}

std::string RowTree::idOf(const QTreeWidgetItem* item) { return item->data(0, idRole).toString().toStdString(); }

std::set<std::string> RowTree::selected() const {
  std::set<std::string> ids;
  for (const QTreeWidgetItem* each : selectedItems()) ids.insert(idOf(each));
  return ids;
}

/// With a drawing alone: pictures of the screen show what is dragged.
void RowTree::startDrag(Qt::DropActions) {
  auto* drag = new QDrag(this);
  drag->setMimeData(mimeData(selectedItems()));
  drag->setPixmap(drawn("key"));
  drag->exec(Qt::CopyAction);
}

QMimeData* RowTree::mimeData(const QList<QTreeWidgetItem*>& items) const {
  std::set<std::string> ids;
  for (const QTreeWidgetItem* each : items) ids.insert(idOf(each));
  QStringList names;
  for (const std::string& each : ids) names.append(toQt(each));
  auto* data = new QMimeData;
  data->setText(names.join('\n'));
  return data;
}

}  // namespace plim_host
