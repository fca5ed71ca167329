#include "plim-host/Windows/Look/Controls.h"

#include <QHBoxLayout>
#include <QPainter>

#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/WholeControl.h"

namespace plim_host {
namespace {

constexpr double corner = 8;
constexpr double pressedOpacity = 0.6;
constexpr QSize switchSize(38, 22);

/// One choice of several; a button that stays down.
class Segment : public QPushButton {
 public:
  explicit Segment(const std::string& title) {
    tellWhole(*this);
    setText(QString::fromStdString(title));
    setAccessibleName(text());
    setCheckable(true);
    setAutoDefault(false);
    setFixedHeight(28);
  }
  QSize minimumSizeHint() const override { return {fontMetrics().horizontalAdvance(text()) + 16, 28}; }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (isChecked()) {
      painter.setPen(QColor(Shade::edge));
      painter.setBrush(QColor(Shade::strongLine));
      painter.drawRoundedRect(QRectF(rect()).adjusted(2.5, 2.5, -2.5, -2.5), corner - 2, corner - 2);
    }
    painter.setPen(QColor(!isEnabled() ? Shade::tertiary : isChecked() ? Shade::text : Shade::secondary));
    painter.drawText(rect(), Qt::AlignCenter, fontMetrics().elidedText(text(), Qt::ElideRight, width() - 8));
    drawFocus(painter, *this, corner - 2);
  }
};

}  // namespace

void drawFocus(QPainter& painter, const QWidget& of, double radius, QRgb color, int inset) {
  if (!of.hasFocus()) return;
  painter.setPen(QPen(QColor(color), 2));
  painter.setBrush(Qt::NoBrush);
  painter.drawRoundedRect(QRectF(of.rect()).adjusted(inset, inset, -inset, -inset), radius, radius);
}

MacActionStyle::MacActionStyle(const std::string& title, Kind kind, Size size, std::function<void()> pressed)
    : QPushButton(QString::fromStdString(title)), kind_(kind), size_(size) {
  setAutoDefault(false);
  QFont font = this->font();
  font.setPixelSize(size == Size::small ? 12 : 14);
  font.setWeight(QFont::DemiBold);
  setFont(font);
  setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
  if (pressed) connect(this, &QPushButton::clicked, this, std::move(pressed));
}

QSize MacActionStyle::sizeHint() const {
  const int margin = size_ == Size::small ? 12 : 16;
  return {fontMetrics().horizontalAdvance(text()) + 2 * margin, size_ == Size::small ? 28 : 32};
}

void MacActionStyle::setKind(Kind kind) {
  kind_ = kind;
  update();
}

void MacActionStyle::paintEvent(QPaintEvent*) {
  const bool filled = (kind_ == Kind::primary || kind_ == Kind::warning) && isEnabled();
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (isDown()) painter.setOpacity(pressedOpacity);
  if (filled) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(kind_ == Kind::warning ? Shade::amber : Shade::mint));
    painter.drawRoundedRect(rect(), corner, corner);
  } else {
    painter.setPen(QColor(isEnabled() ? Shade::edge : Shade::strongLine));
    if (kind_ != Kind::outlined) painter.setBrush(QColor(Shade::raised));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
  }
  const QRgb onFill = kind_ == Kind::warning ? Shade::onAmber : Shade::onMint;
  painter.setPen(QColor(filled ? onFill : isEnabled() ? Shade::text : Shade::tertiary));
  painter.drawText(rect(), Qt::AlignCenter, text());
  drawFocus(painter, *this, corner - 1, filled ? Shade::text : Shade::mint);
}

SymbolButton::SymbolButton(const std::string& symbol, const std::string& name)
    : picture_(plim_host::symbol(symbol, 18, Shade::secondary)) {
  setAccessibleName(QString::fromStdString(name));
  setToolTip(accessibleName());
  setAutoDefault(false);
  setFixedSize(28, 28);
}

void SymbolButton::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (isDown()) painter.setOpacity(pressedOpacity);
  painter.drawPixmap(5, 5, picture_);
  drawFocus(painter, *this, corner);
}

QCheckBox* checkBox(const std::string& title) {
  auto* box = new QCheckBox(QString::fromStdString(title));
  // The style draws the box's edge from these.
  QPalette palette = box->palette();
  palette.setColor(QPalette::Window, QColor(Shade::tertiary));
  palette.setColor(QPalette::Base, QColor(Shade::raised));
  box->setPalette(palette);
  return box;
}

Switch::Switch(const std::string& name, bool on, std::function<void(bool)> switched) {
  tellWhole(*this);
  setAccessibleName(QString::fromStdString(name));
  setChecked(on);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  onPick(*this, [on, switched = std::move(switched)] { switched(!on); });
}

QSize Switch::sizeHint() const { return switchSize; }

void Switch::paintEvent(QPaintEvent*) {
  constexpr int gap = 3;
  const int knob = switchSize.height() - 2 * gap;
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  if (!isEnabled()) painter.setOpacity(pressedOpacity);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(isChecked() ? Shade::mint : Shade::edge));
  const double radius = switchSize.height() / 2.0;
  painter.drawRoundedRect(QRect({}, switchSize), radius, radius);
  painter.setBrush(QColor(isChecked() ? Shade::onMint : Shade::text));
  painter.drawEllipse(isChecked() ? switchSize.width() - gap - knob : gap, gap, knob, knob);
  drawFocus(painter, *this, radius - 1, Shade::text);
}

Segments::Segments(const std::string& name, const std::vector<std::string>& titles, int chosen,
                   std::function<void(int)> picked) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins(0, 0, 0, 0);
  row->setSpacing(0);
  for (const std::string& title : titles) {
    auto* segment = new Segment(title);
    segment->setObjectName(segment->text());
    onPick(*segment, [segment, picked, place = int(segments_.size())] {
      if (!segment->isChecked()) picked(place);
    });
    segments_.push_back(segment);
    row->addWidget(segment, 1);
  }
  nameControls(*this, {name});
  choose(chosen);
}

void Segments::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QColor(Shade::edge));
  painter.setBrush(QColor(Shade::raised));
  painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
}

void Segments::choose(int chosen) {
  for (size_t at = 0; at < segments_.size(); at++) showChosen(*segments_[at], int(at) == chosen);
}

}  // namespace plim_host
