#include "plim-host/Windows/Look/Texts.h"

#include <QFontDatabase>
#include <QPainter>

namespace plim_host {
namespace {

constexpr int textWidth = 380;

}  // namespace

void setType(QWidget& widget, const Type& type) {
  QFont font = type.fixed ? QFontDatabase::systemFont(QFontDatabase::FixedFont) : widget.font();
  font.setPixelSize(type.pixels);
  font.setWeight(QFont::Weight(type.weight));
  widget.setFont(font);
  QPalette palette = widget.palette();
  palette.setColor(QPalette::WindowText, QColor(type.color));
  widget.setPalette(palette);
}

QLabel* label(const std::string& text, const Type& type) {
  auto* label = new QLabel(QString::fromStdString(text));
  label->setTextFormat(Qt::PlainText);
  label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
  label->setFocusPolicy(Qt::ClickFocus);
  setType(*label, type);
  return label;
}

QLabel* wrapped(const std::string& text, const Type& type) {
  QLabel* made = label(text, type);
  made->setWordWrap(true);
  made->setMinimumWidth(1);
  return made;
}

QLabel* paragraph(const std::string& text) {
  QLabel* made = wrapped(text);
  made->setFixedSize(textWidth, made->heightForWidth(textWidth));
  return made;
}

ShortenedLabel::ShortenedLabel(const std::string& text, const Type& type, Qt::TextElideMode where)
    : QLabel(QString::fromStdString(text)), where_(where) {
  setTextFormat(Qt::PlainText);
  setType(*this, type);
}

void ShortenedLabel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const QString shown = fontMetrics().elidedText(text(), where_, width());
  painter.drawText(contentsRect(), int(alignment() | Qt::AlignVCenter), shown);
}

}  // namespace plim_host
