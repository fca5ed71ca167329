#include "plim-host/Windows/History/HistoryParts.h"

#include <QHBoxLayout>
#include <QPainter>

#include "plim-host/Windows/Look/NamedSymbols.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using PlimProtocol::HistoryDoor;
using PlimProtocol::HistoryEntry;
using PlimProtocol::HistoryTint;
using PlimProtocol::HistoryClock::clock;

constexpr double overhang = 4;  ///< of the sign of the door

QRgb colorOf(HistoryTint tint) {
  switch (tint) {
    case HistoryTint::mint:
      return Shade::mint;
    case HistoryTint::amber:
      return Shade::amber;
    case HistoryTint::text:
      return Shade::text;
    case HistoryTint::secondary:
      break;
  }
  return Shade::secondary;
}

/// Who is behind it can be told.
bool hasFace(const HistoryEntry& entry) {
  return (entry.kind == HistoryEntry::Kind::run || entry.kind == HistoryEntry::Kind::need) && entry.door;
}

}  // namespace

HistoryBadge::HistoryBadge(const HistoryEntry& entry, int side)
    : side_(side),
      drawing_(drawingOf(symbolOf(entry.kind))),
      initial_(hasFace(entry) ? entry.initial() : ""),
      door_(hasFace(entry) ? drawingOf(symbolOf(*entry.door)) : "") {
  setFixedSize(side + int(overhang), side + int(overhang));
}

void HistoryBadge::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  const QRectF whole(0, 0, side_, side_);
  auto draw = [&](const std::string& name, double part, QPointF middle) {
    const int side = int(part);
    painter.drawPixmap(QPointF(middle.x() - side / 2.0, middle.y() - side / 2.0), symbol(name, side, Shade::secondary));
  };
  if (door_.empty()) {
    painter.setPen(QColor(Shade::line));
    painter.drawEllipse(whole.adjusted(0.5, 0.5, -0.5, -0.5));
    return draw(drawing_, 0.5 * side_, whole.center());
  }
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(Shade::raised));
  painter.drawEllipse(whole);
  QFont letter = font();
  letter.setPixelSize(int(0.43 * side_));
  letter.setBold(true);
  painter.setFont(letter);
  painter.setPen(QColor(Shade::text));
  painter.drawText(whole, Qt::AlignCenter, QString::fromStdString(initial_));
  const double sign = 0.55 * side_;
  const QRectF corner(side_ + overhang - sign, side_ + overhang - sign, sign, sign);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(Shade::background));
  painter.drawEllipse(corner);
  draw(door_, 0.38 * side_, corner.center());
}

QWidget* markPicture(const PlimProtocol::HistoryMark& mark, int side) {
  const PlimProtocol::HistoryLook look = lookOf(mark.kind);
  auto* picture = new QLabel;
  picture->setPixmap(symbol(drawingOf(look.symbol), side, colorOf(look.tint)));
  return picture;
}

QWidget* historyMark(const PlimProtocol::HistoryMark& mark) {
  const HistoryTint tint = lookOf(mark.kind).tint;
  auto* made = new QWidget;
  QHBoxLayout* line = row(made, 0, 4);
  line->addWidget(markPicture(mark, 13));
  line->addWidget(label(mark.said, {.pixels = 12, .color = tint == HistoryTint::mint ? Shade::text : colorOf(tint)}));
  return made;
}

QWidget* historyCardBox(const PlimProtocol::HistoryCard& card) {
  auto* box = new Card(Shade::raised, 10);
  auto* lines = new QVBoxLayout(box);
  lines->setContentsMargins(11, 8, 11, 8);
  lines->setSpacing(4);
  auto* how = new QHBoxLayout;
  how->setSpacing(6);
  auto* phone = new QLabel;
  phone->setPixmap(symbol("smartphone", 12, Shade::secondary));
  how->addWidget(phone);
  how->addWidget(wrapped(card.how, {.pixels = 11, .color = Shade::secondary}), 1);
  how->addWidget(
      label(clock(card.at) + (card.device ? " · " + *card.device : ""), {.pixels = 11, .color = Shade::secondary}));
  lines->addLayout(how);
  if (card.asked) lines->addWidget(wrapped(*card.asked));
  auto* answer = new QHBoxLayout;
  answer->setSpacing(6);
  answer->addWidget(markPicture(card.mark, 14));
  answer->addWidget(wrapped(card.mark.said, {.weight = QFont::DemiBold}), 1);
  lines->addLayout(answer);
  return box;
}

}  // namespace plim_host
