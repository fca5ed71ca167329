#include "plim-host/Windows/Look/Secrets.h"

#include <QApplication>
#include <QClipboard>
#include <QFontDatabase>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QTimer>

#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Spoken.h"

namespace plim_host {
namespace {

class Silent : public QAccessibleWidget {
 public:
  explicit Silent(QWidget* widget) : QAccessibleWidget(widget, QAccessible::Client) {}
  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Description) return widget()->accessibleDescription();
    return kind == QAccessible::Name ? widget()->accessibleName() : QString();
  }
  QAccessible::Role role() const override { return isField() ? QAccessible::EditableText : QAccessible::Client; }
  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    state.editable = state.passwordEdit = isField();
    return state;
  }

 private:
  bool isField() const { return widget()->testAttribute(Qt::WA_InputMethodEnabled); }
};

}  // namespace

void keepSecret(QWidget& widget) {
  speakAs(widget, [&widget] { return new Silent(&widget); });
}

void keepPassword(QLineEdit& field) {
  field.setEchoMode(QLineEdit::Password);
  keepSecret(field);
}

void copySecret(const std::string& text, double clears) {
  static int copies = 0;
  auto* data = new QMimeData;
  data->setText(QString::fromStdString(text));
  data->setData("x-kde-passwordManagerHint", "secret");
  data->setData("org.nspasteboard.ConcealedType", "");
  QApplication::clipboard()->setMimeData(data);
  QTimer::singleShot(int(clears * 1000), qApp, [copy = ++copies] {
    QClipboard* clipboard = QApplication::clipboard();
    if (copy == copies && clipboard->ownsClipboard()) clipboard->clear();
  });
}

SecretText::SecretText(const std::string& text, double clears) : clears_(clears) {
  keepSecret(*this);
  setContextMenuPolicy(Qt::NoContextMenu);
  setReadOnly(true);
  QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
  font.setPixelSize(13);
  setFont(font);
  setText(QString::fromStdString(text));
  setCursorPosition(0);
}

void SecretText::keyPressEvent(QKeyEvent* event) {
  if (event->matches(QKeySequence::Copy) || event->matches(QKeySequence::Cut)) {
    if (hasSelectedText()) copySecret(selectedText().toStdString(), clears_);
    return;
  }
  QLineEdit::keyPressEvent(event);
  // What is selected by keys went there; nobody can have asked for it yet.
  QClipboard* clipboard = QApplication::clipboard();
  if (clipboard->ownsSelection()) clipboard->clear(QClipboard::Selection);
}

void SecretText::paintEvent(QPaintEvent* event) {
  const QRect inside = rect().adjusted(9, 0, -9, 0);
  if (hasFocus() || fontMetrics().horizontalAdvance(text()) <= inside.width()) return QLineEdit::paintEvent(event);
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QColor(Shade::edge));
  painter.setBrush(QColor(Shade::surface));
  painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
  painter.setPen(QColor(Shade::text));
  painter.drawText(inside, Qt::AlignVCenter, fontMetrics().elidedText(text(), Qt::ElideMiddle, inside.width()));
}

}  // namespace plim_host
