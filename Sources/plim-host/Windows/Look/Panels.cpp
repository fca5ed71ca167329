#include "plim-host/Windows/Look/Panels.h"

#include <QEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <algorithm>

#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

template <typename Box>
Box* box(QWidget* in, int margin, int spacing) {
  auto* made = new Box(in);
  made->setContentsMargins(margin, margin, margin, margin);
  made->setSpacing(spacing);
  return made;
}

void hold(QScrollArea& area, QWidget* content) {
  area.setFocusPolicy(Qt::NoFocus);  // Tab goes to what is on it
  area.setFrameShape(QFrame::NoFrame);
  area.setWidgetResizable(true);
  area.setWidget(content);
}

}  // namespace

QVBoxLayout* column(QWidget* in, int margin, int spacing) { return box<QVBoxLayout>(in, margin, spacing); }
QHBoxLayout* row(QWidget* in, int margin, int spacing) { return box<QHBoxLayout>(in, margin, spacing); }

QHBoxLayout* heading(const std::string& drawing, const std::string& title) {
  QHBoxLayout* made = row(nullptr, 0, 10);
  auto* picture = new QLabel;
  picture->setPixmap(symbol(drawing, 20, Shade::mint));
  made->addWidget(picture);
  made->addWidget(new ShortenedLabel(title, {.pixels = 15, .weight = QFont::DemiBold}), 1);
  return made;
}

Card::Card(QRgb fill, int radius) : fill_(fill), radius_(radius) {}

void Card::setBorder(QRgb color, int width) {
  border_ = color;
  borderWidth_ = width;
  update();
}

void Card::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(borderWidth_ ? QPen(QColor(border_), borderWidth_) : QPen(Qt::NoPen));
  painter.setBrush(QColor(fill_));
  const double inset = borderWidth_ / 2.0;
  painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), radius_, radius_);
}

QWidget* separator() {
  auto* line = new QWidget;
  line->setFixedHeight(1);
  line->setAutoFillBackground(true);
  line->setPalette(QColor(Shade::line));
  return line;
}

ScrollPage::ScrollPage(QWidget* content) {
  hold(*this, content);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

WidePage::WidePage(QWidget* content) {
  hold(*this, content);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

FittedPage::FittedPage(QWidget* content, int width) : ScrollPage(content), width_(width) {
  content->installEventFilter(this);
}

void FittedPage::fit(int beside) {
  beside_ = beside;
  constexpr int aroundWindows = 48;  // title bar and edges
  const QLayout& content = *widget()->layout();
  const int height =
      content.hasHeightForWidth() ? content.totalHeightForWidth(width_) : content.totalSizeHint().height();
  if (height <= 0) return;  // content that is not laid out yet: a window without a height would leave the screen
  setFixedSize(width_, std::min(height, screen()->availableGeometry().height() - aroundWindows - beside));
}

/// One that grows while it moves up keeps, where it came into sight, what Qt drew there before.
void FittedPage::resizeEvent(QResizeEvent* event) {
  constexpr int untilPlaced = 50;  // ms
  ScrollPage::resizeEvent(event);
  QTimer::singleShot(untilPlaced, widget(), qOverload<>(&QWidget::update));
}

bool FittedPage::eventFilter(QObject* of, QEvent* event) {
  if (of == widget() && event->type() == QEvent::LayoutRequest) fit();
  return ScrollPage::eventFilter(of, event);
}

}  // namespace plim_host
