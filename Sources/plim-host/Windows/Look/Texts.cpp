#include "plim-host/Windows/Look/Texts.h"

#include <QFontDatabase>
#include <QPainter>
#include <cmath>

namespace plim_host {
namespace {

constexpr int textWidth = 380;

/// Takes several lines only where there is too little room for one.
class WrappedLabel : public QLabel {
 public:
  using QLabel::QLabel;
  QSize sizeHint() const override {
    const int width = fontMetrics().size(0, text()).width() + 2;
    return {width, heightForWidth(width)};
  }
  QSize minimumSizeHint() const override { return {1, fontMetrics().height()}; }
};

void show(QLabel& label, const std::string& text, const Type& type) {
  label.setText(QString::fromStdString(text));
  label.setTextFormat(Qt::PlainText);
  label.setTextInteractionFlags(Qt::TextSelectableByMouse);
  label.setFocusPolicy(Qt::ClickFocus);
  setType(label, type);
}

}  // namespace

void setType(QWidget& widget, const Type& type) {
  QFont font = type.fixed ? QFontDatabase::systemFont(QFontDatabase::FixedFont) : widget.font();
  font.setPixelSize(type.pixels);
  font.setWeight(QFont::Weight(type.weight));
  widget.setFont(font);
  QPalette palette = widget.palette();
  palette.setColor(QPalette::WindowText, QColor(type.color));
  widget.setPalette(palette);
  widget.setForegroundRole(QPalette::WindowText);  // on a button it would be another
}

QLabel* label(const std::string& text, const Type& type) {
  auto* made = new QLabel;
  show(*made, text, type);
  return made;
}

QLabel* wrapped(const std::string& text, const Type& type) {
  auto* made = new WrappedLabel;
  show(*made, text, type);
  made->setWordWrap(true);
  return made;
}

QLabel* wrapped(const std::string& text, const Type& type, int lines) {
  QLabel* made = wrapped(text, type);
  made->setMaximumHeight(int(std::ceil(lines * QFontMetricsF(made->font()).lineSpacing())));
  made->setAlignment(Qt::AlignTop);
  made->setToolTip(made->text().toHtmlEscaped());
  return made;
}

QLabel* paragraph(const std::string& text) {
  QLabel* made = wrapped("");
  made->setFixedWidth(textWidth);
  setParagraph(*made, text);
  return made;
}

void setParagraph(QLabel& paragraph, const std::string& text) {
  paragraph.setText(toQt(text));
  paragraph.setFixedHeight(paragraph.heightForWidth(textWidth));
}

QLabel* plain(QLabel* text) {
  text->setTextInteractionFlags(Qt::NoTextInteraction);
  text->setFocusPolicy(Qt::NoFocus);
  return text;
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

FittedLabel::FittedLabel(const std::string& text, const Type& type, const std::string& strong)
    : whole_(QString::fromStdString(text).simplified()), strong_(QString::fromStdString(strong)) {
  plim_host::show(*this, "", type);
  setAccessibleName(whole_);
}

QSize FittedLabel::sizeHint() const {
  const int bold = strong_.isEmpty() ? 0 : 12;
  return {fontMetrics().horizontalAdvance(whole_) + bold + 2, fontMetrics().height()};
}

QSize FittedLabel::minimumSizeHint() const { return {std::min(sizeHint().width(), 40), sizeHint().height()}; }

void FittedLabel::resizeEvent(QResizeEvent*) {
  const QString shown = fontMetrics().elidedText(whole_, Qt::ElideMiddle, width());
  setToolTip(shown == whole_ ? QString() : whole_.toHtmlEscaped());
  const qsizetype at = strong_.isEmpty() ? -1 : shown.indexOf(strong_);
  if (at < 0) return setText(shown);
  setTextFormat(Qt::RichText);
  setText(QStringLiteral("%1<span style=\"color: %2; font-weight: 600\">%3</span>%4")
              .arg(shown.left(at).toHtmlEscaped(), QColor(Shade::text).name(), strong_.toHtmlEscaped(),
                   shown.mid(at + strong_.size()).toHtmlEscaped()));
}

}  // namespace plim_host
