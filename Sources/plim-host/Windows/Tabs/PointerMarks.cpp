#include "plim-host/Windows/Tabs/PointerMarks.h"

#include <QEasingCurve>
#include <QPainter>
#include <QPainterPath>
#include <QTimerEvent>
#include <cmath>

#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Symbols.h"

namespace plim_host {

namespace PointerShow = PlimProtocol::PointerShow;

namespace {

constexpr double betweenClicks = 0.18, ringLasts = 0.45, dipLasts = 0.16;

}  // namespace

void PointerMarks::play(const PlimProtocol::BrowserPointer& step) {
  const std::optional<PointerShow::Point> from = glide_ ? std::optional(glide_->to) : std::nullopt;
  wheelsUp_.reset();
  keys_.reset();
  beats_ = PointerShow::beats(step, from);
  played_ = 0;
  proceed();
}

void PointerMarks::clear() {
  next_.stop();
  frames_.stop();
  beats_.clear();
  rings_.clear();
  glide_.reset();
  wheelsUp_.reset();
  keys_.reset();
  changed_();
}

void PointerMarks::proceed() {
  next_.stop();
  while (played_ < beats_.size()) {
    if (std::exchange(ends_, false)) {
      wheelsUp_.reset();
      keys_.reset();
    }
    const double wait = begin(beats_[played_++]);
    if (wait <= 0) continue;
    next_.start(int(wait * 1000), this);
    break;
  }
  if (played_ == beats_.size() && !next_.isActive()) {
    wheelsUp_.reset();
    keys_.reset();
  }
  if (moves() && !frames_.isActive()) frames_.start(16, this);
  changed_();
}

double PointerMarks::begin(const PointerShow::Beat& beat) {
  if (const auto* glide = std::get_if<PointerShow::Glide>(&beat)) {
    const PointerShow::Point to{glide->x, glide->y};
    glide_ = Glide{.from = glide_ ? arrow() : to, .to = to, .began = now(), .over = glide->over};
    return glide->over;
  }
  if (const auto* press = std::get_if<PointerShow::Press>(&beat)) {
    for (int at = 0; glide_ && at < std::max(1, press->times); at++) rings_.push_back(now() + at * betweenClicks);
  } else if (const auto* wheel = std::get_if<PointerShow::Wheel>(&beat)) {
    wheelsUp_ = wheel->dy < 0;
  } else if (const auto* keys = std::get_if<PointerShow::Keys>(&beat)) {
    keys_ = keys->count;
  } else {
    ends_ = true;
    return std::get<PointerShow::Hold>(beat).seconds;
  }
  return 0;
}

void PointerMarks::timerEvent(QTimerEvent* event) {
  if (event->timerId() == next_.timerId()) return proceed();
  std::erase_if(rings_, [&](double began) { return now() > began + ringLasts; });
  if (!moves()) frames_.stop();
  changed_();
}

bool PointerMarks::moves() const { return !rings_.empty() || (glide_ && now() < glide_->began + glide_->over); }

PointerShow::Point PointerMarks::arrow() const {
  if (glide_->over <= 0) return glide_->to;
  const double share = std::clamp((now() - glide_->began) / glide_->over, 0.0, 1.0);
  const double way = QEasingCurve(QEasingCurve::InOutCubic).valueForProgress(share);
  return {std::lerp(glide_->from.x, glide_->to.x, way), std::lerp(glide_->from.y, glide_->to.y, way)};
}

void PointerMarks::draw(QPainter& painter, const QRectF& over) const {
  painter.setRenderHint(QPainter::Antialiasing);
  if (!glide_) return keys_ ? drawKeys(painter, over.center() - QPointF(0, 18)) : void();
  const PointerShow::Point place = arrow();
  const QPointF at(over.left() + place.x * over.width(), over.top() + place.y * over.height());
  drawRings(painter, at);
  drawArrow(painter, at);
  if (wheelsUp_) {
    painter.drawPixmap(at + QPointF(13, 13), symbol(*wheelsUp_ ? "chevrons-up" : "chevrons-down", 18, Shade::amber));
  }
  if (keys_) drawKeys(painter, at + QPointF(16, 20));
}

void PointerMarks::drawRings(QPainter& painter, QPointF at) const {
  painter.setBrush(Qt::NoBrush);
  for (double began : rings_) {
    const double share = (now() - began) / ringLasts;
    if (share < 0 || share > 1) continue;
    QColor color(Shade::amber);
    color.setAlphaF(float(1 - share));
    painter.setPen(QPen(color, 2));
    const double radius = 17 * std::lerp(0.3, 1.4, share);
    painter.drawEllipse(at, radius, radius);
  }
}

void PointerMarks::drawArrow(QPainter& painter, QPointF at) const {
  double size = 1;
  for (double began : rings_) {
    const double since = now() - began;
    if (since >= 0 && since < dipLasts) size = 0.8 + 0.4 * std::abs(since / dipLasts - 0.5);
  }
  QPainterPath arrow;
  arrow.addPolygon(QPolygonF({{0, 0}, {0, 18}, {4.6, 14}, {7.6, 21}, {10.8, 19.6}, {7.8, 12.8}, {13.6, 12.4}}));
  arrow.closeSubpath();
  painter.save();
  painter.translate(at);
  painter.scale(size, size);
  painter.setPen(QPen(QColor(Shade::background), 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawPath(arrow);
  painter.setPen(QPen(QColor(Shade::text), 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.setBrush(QColor(Shade::amber));
  painter.drawPath(arrow);
  painter.restore();
}

void PointerMarks::drawKeys(QPainter& painter, QPointF corner) const {
  constexpr int high = 18;
  const QString count = QString::number(*keys_);
  QFont font = painter.font();
  font.setPixelSize(12);
  font.setBold(true);
  painter.setFont(font);
  const QRectF label(corner, QSizeF(std::max(24, painter.fontMetrics().horizontalAdvance(count) + 12), high));
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(Shade::amber));
  painter.drawRoundedRect(label, high / 2.0, high / 2.0);
  painter.setPen(QColor(Shade::onAmber));
  painter.drawText(label, Qt::AlignCenter, count);
}

}  // namespace plim_host
