#include "plim-host/Windows/Settings/OptionRow.h"

#include <QGridLayout>
#include <QHBoxLayout>
#include <QPainter>

#include "Base/Text/Text.h"
#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/SideBySide.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"
#include "plim-host/Windows/Settings/OptionControls.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimWords::phrase;
using Kind = HostOption::Control::Kind;

constexpr int cardCorner = 12;
constexpr int rowMargin = 16;

/// A part of the card that a section's rows make up together.
class CardPart : public QWidget {
 public:
  explicit CardPart(const RowPlace& place) : place_(place) {}

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Shade::surface));
    painter.setClipRect(rect());
    // The corners that are not its own lie outside.
    painter.drawRoundedRect(rect().adjusted(0, place_.first ? 0 : -cardCorner, 0, place_.last ? 0 : cardCorner),
                            cardCorner, cardCorner);
    if (!place_.first) painter.fillRect(rowMargin, 0, width() - rowMargin, 1, QColor(Shade::line));
    drawFocus(painter, *this, cardCorner, Shade::mint, 2);
  }

 private:
  const RowPlace place_;
};

/// Tells what a change that waits for the next start will make of the value.
class RestartMark : public QLabel {
 public:
  explicit RestartMark(const std::string& text) : QLabel(QString::fromStdString(text)) {
    setTextFormat(Qt::PlainText);
    setType(*this, {.pixels = 11, .color = Shade::secondary});
    setContentsMargins(7, 1, 7, 1);
    setMinimumHeight(18);
  }

 protected:
  void paintEvent(QPaintEvent* event) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(Shade::strongLine));
    const double radius = height() / 2.0;
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.end();
    QLabel::paintEvent(event);
  }
};

std::string afterRestart(const std::string& next, PlimWords::Lang lang) {
  return say(phrase("다시 켜면 %@", next.empty() ? "–" : next), lang);
}

QLayout* titleLine(const HostOption& option, PlimWords::Lang lang) {
  auto* line = new QHBoxLayout;
  line->setSpacing(8);
  if (option.waits.value_or(false)) {
    auto* mark = new QLabel;
    mark->setPixmap(symbol("circle-alert", 16, Shade::text));
    line->addWidget(mark);
  }
  line->addWidget(wrapped(option.title));
  if (const std::optional<std::string> next = option.nextTitle()) {
    line->addWidget(new RestartMark(afterRestart(*next, lang)));
  }
  line->addStretch();
  return line;
}

std::optional<std::string> explanation(const HostOption& option) {
  if (option.isSwitch()) return option.choices.front().detail;
  const bool isShown = option.control().kind == Kind::shown;
  if (!option.choices.empty() && (option.pickedDetail() || !isShown)) return option.pickedDetail();
  if (option.input) return option.how;
  if (option.action && option.waits.value_or(false)) {
    // What went wrong stands there, before what the button does.
    const std::string how = option.how.value_or(""), does = option.action->detail.value_or("");
    return how + (how.empty() || does.empty() ? "" : "\n") + does;
  }
  if (option.keeps) return std::nullopt;
  return option.how;
}

QWidget* lineRow(const HostOption& option, const RowPlace& place, OptionRows& rows) {
  auto* part = new CardPart(place);
  auto* holder = new QWidget;
  QVBoxLayout* texts = column(holder, 0, 3);
  texts->addLayout(titleLine(option, rows.lang));
  if (const std::optional<std::string> value = sentenceOf(option)) {
    texts->addWidget(wrapped(*value, {.pixels = 12, .color = Shade::secondary}));
  }
  if (const std::optional<std::string> said = explanation(option); said && !said->empty()) {
    texts->addWidget(wrapped(*said, {.pixels = 12, .color = Shade::secondary}));
  }
  auto* line = new SideBySide(rowMargin);
  line->setContentsMargins(rowMargin, 12, rowMargin, 12);
  line->addWidget(holder);
  line->addWidget(optionControl(option, rows));
  part->setLayout(line);
  return part;
}

QWidget* cardsRow(const HostOption& option, const RowPlace& place, OptionRows& rows) {
  auto* part = new CardPart(place);
  QVBoxLayout* all = column(part, rowMargin, 10);
  all->addLayout(titleLine(option, rows.lang));
  auto* grid = new QGridLayout;
  grid->setSpacing(8);
  grid->setColumnStretch(0, 1);
  grid->setColumnStretch(1, 1);
  for (int at = 0; at < int(option.choices.size()); at++) {
    const HostOption::Choice& choice = option.choices[size_t(at)];
    auto* card = new ChoiceCard(choice, choice.id == option.picked(),
                                [&rows, option, id = choice.id] { choose(option, id, rows); });
    grid->addWidget(card, at / 2, at % 2);
  }
  all->addLayout(grid);
  return part;
}

}  // namespace

QWidget* optionRow(const HostOption& option, const RowPlace& place, OptionRows& rows) {
  QWidget* made = option.control().kind == Kind::cards ? cardsRow(option, place, rows) : lineRow(option, place, rows);
  std::vector<std::string> explained;
  const bool isShown = option.control().kind == Kind::shown;
  if (isShown || option.choices.empty()) explained.push_back(option.valueTitle());
  if (const auto next = option.nextTitle()) explained.push_back(afterRestart(*next, rows.lang));
  explained.push_back(explanation(option).value_or(""));
  std::erase(explained, "");
  const std::string all = Base::joined(explained, ". ");
  nameControls(*made, {place.section, option.title}, all);
  // The keyboard gets to a row that only tells something, so that it is read out.
  if (isShown) {
    readOut(*made, {place.section, option.title, all});
  }
  return made;
}

}  // namespace plim_host
