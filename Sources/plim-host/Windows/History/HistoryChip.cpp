#include "plim-host/Windows/History/HistoryChip.h"

#include <QPainter>

#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int margin = 12, gap = 5, high = 28;

}  // namespace

HistoryChip::HistoryChip(const std::string& title, std::function<void()> pressed)
    : QPushButton(QString::fromStdString(title)) {
  setCheckable(true);
  setAutoDefault(false);
  onPick(*this, std::move(pressed));
}

void HistoryChip::draw(bool on, int64_t count) {
  const QString said = count > 0 ? QString::number(count) : QString();
  showChosen(*this, on);
  setType(*this, {.pixels = 12, .weight = on ? QFont::DemiBold : QFont::Normal});
  setAccessibleDescription(said);
  if (count_ == said) return;
  count_ = said;
  updateGeometry();
}

QFont HistoryChip::numbers() const {
  QFont font = this->font();
  font.setPixelSize(11);
  font.setWeight(QFont::Normal);
  return font;
}

QSize HistoryChip::sizeHint() const {
  // As wide as when it is on, so that the others stay where they are.
  QFont bold = font();
  bold.setWeight(QFont::DemiBold);
  const int number = count_.isEmpty() ? 0 : gap + QFontMetrics(numbers()).horizontalAdvance(count_);
  return {2 * margin + QFontMetrics(bold).horizontalAdvance(text()) + number, high};
}

void HistoryChip::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(hasFocus() ? QPen(QColor(Shade::mint), 2) : QPen(QColor(Shade::edge)));
  painter.setBrush(isChecked() ? QBrush(QColor(Shade::raised)) : QBrush(Qt::NoBrush));
  const double inset = hasFocus() ? 1 : 0.5;  // within whole pixels
  painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), high / 2.0 - 1, high / 2.0 - 1);
  painter.setPen(QColor(isChecked() || underMouse() ? Shade::text : Shade::secondary));
  const int wide = fontMetrics().horizontalAdvance(text());
  const int number = count_.isEmpty() ? 0 : gap + QFontMetrics(numbers()).horizontalAdvance(count_);
  const int left = (width() - wide - number) / 2;
  painter.drawText(QRect(left, 0, wide + 1, height()), Qt::AlignVCenter, text());
  painter.setFont(numbers());
  painter.setPen(QColor(Shade::tertiary));
  painter.drawText(QRect(left + wide + gap, 0, number, height()), Qt::AlignVCenter, count_);
}

}  // namespace plim_host
