#include "plim-host/Windows/History/Timeline.h"

#include <QPainter>
#include <QPushButton>
#include <QUrl>

#include "Base/Text/Text.h"
#include "PlimProtocol/History/HistoryDays.h"
#include "plim-host/Windows/History/HistoryParts.h"
#include "plim-host/Windows/Look/NamedSymbols.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host::Timeline {
namespace {

using PlimProtocol::HistoryMark;
using PlimProtocol::HistoryStep;
using PlimProtocol::HistoryClock::clock;

constexpr int nodeWidth = 22;

/// A piece of the line, with what sits on it at this place.
class Node : public QWidget {
 public:
  Node(std::string drawing, QRgb color, bool ringed) : drawing_(std::move(drawing)), color_(color), ringed_(ringed) {
    setFixedWidth(nodeWidth);
    setMinimumHeight(nodeWidth);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.fillRect(nodeWidth / 2, 0, 1, height(), QColor(Shade::line));
    painter.setRenderHint(QPainter::Antialiasing);
    if (drawing_.empty()) {
      painter.setPen(QPen(QColor(Shade::text), 2));
      painter.setBrush(QColor(Shade::surface));
      painter.drawEllipse(QRectF(7, 6, 8, 8));
      return;
    }
    constexpr int icon = 12;
    painter.setPen(ringed_ ? QPen(QColor(Shade::text)) : QPen(Qt::NoPen));
    painter.setBrush(QColor(ringed_ ? Shade::surface : Shade::raised));
    painter.drawEllipse(QRectF(0.5, 0.5, nodeWidth - 1, nodeWidth - 1));
    painter.drawPixmap((nodeWidth - icon) / 2, (nodeWidth - icon) / 2, symbol(drawing_, icon, color_));
  }

 private:
  const std::string drawing_;  ///< empty for the ring of a chapter
  const QRgb color_;
  const bool ringed_;
};

QWidget* line(std::optional<double> time, Node* node, QLayout* content) {
  auto* made = new QWidget;
  QHBoxLayout* all = row(made, 0, 10);
  QLabel* at = label(time ? clock(*time) : "", {.pixels = 11, .color = Shade::tertiary, .fixed = true});
  at->setFixedWidth(40);
  at->setContentsMargins(0, 4, 0, 0);
  all->addWidget(at, 0, Qt::AlignTop);
  all->addWidget(node);
  content->setContentsMargins(0, 2, 0, 8);
  all->addLayout(content, 1);
  return made;
}

Node* nodeOf(const HistoryStep& step) {
  const PlimProtocol::HistoryLook look = lookOf(step.mark.kind);
  return look.wrong ? new Node(drawingOf(look.symbol), Shade::text, true)
                    : new Node(drawingOf(symbolOf(step.kind)), Shade::secondary, false);
}

QWidget* subject(const HistoryStep& step) {
  std::string host;
  if (step.kind == HistoryStep::Kind::link) {
    host = QUrl(QString::fromStdString(*step.subject)).host(QUrl::FullyEncoded).toStdString();
  }
  auto* text = new FittedLabel(*step.subject, {.color = Shade::secondary}, host);
  text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // the words beside it come first
  return text;
}

QWidget* codeBlock(const std::string& command) {
  auto* card = new Card(Shade::background, 6);
  auto* inside = new QVBoxLayout(card);
  inside->setContentsMargins(9, 5, 9, 5);
  inside->addWidget(wrapped(command, {.pixels = 12, .fixed = true}, 3));
  return card;
}

QPushButton* repeatButton(size_t times, bool unfolded, std::function<void()> unfold) {
  auto* button = new QPushButton(QString::fromStdString("×" + std::to_string(times)));
  button->setObjectName("times");
  button->setFlat(true);
  button->setAutoDefault(false);
  button->setCheckable(true);
  button->setChecked(unfolded);
  button->setLayoutDirection(Qt::RightToLeft);
  button->setIcon(QIcon(symbol(unfolded ? "chevron-up" : "chevron-down", 10, Shade::tertiary)));
  button->setIconSize({10, 10});
  button->setStyleSheet(QStringLiteral("QPushButton { border: 1px solid transparent; border-radius: 4px; padding: 1px "
                                       "3px; background: transparent; color: %1 } "
                                       "QPushButton:focus { border-color: %2 }")
                            .arg(QColor(Shade::tertiary).name(), QColor(Shade::mint).name()));
  onPick(*button, std::move(unfold));
  return button;
}

}  // namespace

QWidget* chapter(const std::string& said) {
  auto* content = new QVBoxLayout;
  content->addWidget(wrapped("“" + said + "”", {.weight = QFont::DemiBold}));
  return line(std::nullopt, new Node("", 0, false), content);
}

QWidget* step(const HistoryStep& step, bool unfolded, std::function<void()> unfold) {
  auto* content = new QVBoxLayout;
  content->setSpacing(5);
  auto* first = new QHBoxLayout;
  first->setSpacing(6);
  const std::string said = step.said + (lookOf(step.mark.kind).quiet ? "" : " · " + step.mark.said);
  first->addWidget(
      wrapped(said, {.color = step.mark.kind == HistoryMark::Kind::read ? Shade::secondary : Shade::text}));
  const bool repeated = step.times.size() > 1;
  if (repeated) first->addWidget(repeatButton(step.times.size(), unfolded, std::move(unfold)));
  if (step.subject && !step.code) {
    first->addWidget(subject(step), 1);
  } else {
    first->addStretch(1);
  }
  content->addLayout(first);
  if (step.subject && step.code) content->addWidget(codeBlock(*step.subject));
  if (repeated && unfolded) {
    std::vector<std::string> times;
    for (double each : step.times) times.push_back(clock(each));
    content->addWidget(wrapped(Base::joined(times, "  "), {.pixels = 11, .color = Shade::tertiary, .fixed = true}));
  }
  if (step.card) content->addWidget(historyCardBox(*step.card));
  content->addStretch(1);
  return line(step.times.empty() ? std::nullopt : std::optional(step.times.front()), nodeOf(step), content);
}

}  // namespace plim_host::Timeline
