#include "plim-host/Windows/Settings/Sidebar.h"

#include <QPainter>
#include <QPushButton>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/NamedSymbols.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

constexpr int sidebarWidth = 232;
constexpr int buttonHeight = 30;

/// A page to pick; `count` things on it wait for the person.
class PageButton : public QPushButton {
 public:
  PageButton(const std::string& title, std::string drawing, size_t count, bool selected, std::function<void()> pressed)
      : QPushButton(QString::fromStdString(title)), drawing_(std::move(drawing)), count_(count) {
    setObjectName("page");
    setCheckable(true);
    setAutoDefault(false);
    if (count > 0) setAccessibleDescription(QString::number(count));
    select(selected);
    onPick(*this, std::move(pressed));
  }
  void select(bool selected) {
    setAutoExclusive(false);  // each is told
    showChosen(*this, selected);
    setAutoExclusive(true);  // arrows go from page to page, and the next Tab leads into the page
    setType(*this, {.weight = selected ? QFont::DemiBold : QFont::Normal});
  }
  QSize sizeHint() const override { return {sidebarWidth, buttonHeight}; }

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr int margin = 10, icon = 16, column = 18, gap = 10;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (isChecked() || underMouse()) {
      painter.setPen(Qt::NoPen);
      painter.setBrush(QColor(isChecked() ? Shade::line : Shade::raised));
      painter.drawRoundedRect(rect(), 7, 7);
    }
    const QRgb strong = isChecked() || count_ > 0 ? Shade::text : Shade::secondary;
    painter.drawPixmap(margin + (column - icon) / 2, (height() - icon) / 2, symbol(drawing_, icon, strong));
    QRect text = rect().adjusted(margin + column + gap, 0, -margin, 0);
    if (count_ > 0) text.setRight(drawBadge(painter, text) - gap);
    painter.setPen(QColor(isChecked() ? Shade::text : Shade::secondary));
    painter.drawText(text, Qt::AlignVCenter, fontMetrics().elidedText(this->text(), Qt::ElideRight, text.width()));
    drawFocus(painter, *this, 6);
  }

 private:
  /// At the right end; gives where it begins.
  int drawBadge(QPainter& painter, const QRect& in) const {
    const QString number = QString::number(count_);
    QFont font = this->font();
    font.setPixelSize(11);
    font.setBold(true);
    const int wide = std::max(16, QFontMetrics(font).horizontalAdvance(number) + 12);
    const QRect badge(in.right() - wide, (height() - 16) / 2, wide, 16);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Shade::strongLine));
    painter.drawRoundedRect(badge, 8, 8);
    painter.setPen(QColor(Shade::text));
    painter.save();
    painter.setFont(font);
    painter.drawText(badge, Qt::AlignCenter, number);
    painter.restore();
    return badge.left();
  }

  const std::string drawing_;
  const size_t count_;
};

QWidget* computerPicture() {
  constexpr int side = 36, icon = 18;
  auto* card = new Card(Shade::raised, 8);
  card->setFixedSize(side, side);
  auto* picture = new QLabel(card);
  picture->setPixmap(symbol("monitor", icon, Shade::text));
  picture->setGeometry((side - icon) / 2, (side - icon) / 2, icon, icon);
  return card;
}

}  // namespace

Sidebar::Sidebar(const SettingsGround& ground, std::function<void(const std::string&)> picked)
    : lang_(ground.lang),
      picked_(std::move(picked)),
      dot_(new QLabel),
      connected_(label("", {.pixels = 12, .color = Shade::secondary})),
      pages_(new LongList({12, 0, 12, 16})) {
  setFixedWidth(sidebarWidth);
  setAutoFillBackground(true);
  setPalette(QColor(Shade::surface));
  auto* card = new QHBoxLayout;
  card->setContentsMargins(20, 20, 20, 16);
  card->setSpacing(10);
  card->addWidget(computerPicture());
  auto* texts = new QVBoxLayout;
  texts->setSpacing(2);
  texts->addWidget(new ShortenedLabel(ground.computer.empty() ? say(phrase("이 Mac"), lang_) : ground.computer,
                                      {.weight = QFont::DemiBold}, Qt::ElideRight));
  auto* state = new QHBoxLayout;
  state->setSpacing(6);
  state->addWidget(dot_);
  state->addWidget(connected_, 1);
  texts->addLayout(state);
  card->addLayout(texts, 1);
  QVBoxLayout* all = column(this, 0, 0);
  all->addLayout(card);
  all->addWidget(pages_, 1);
}

void Sidebar::draw(const SettingsModel& model) {
  const int64_t devices = model.state->devices;
  dot_->setPixmap(dot(6, devices < 1 ? Shade::tertiary : Shade::mint));
  connected_->setText(
      QString::fromStdString(say(devices < 1 ? phrase("연결된 폰 없음") : phrase("폰 %@대 연결됨", devices), lang_)));

  const std::optional<std::string> shown = model.shown();
  std::vector<LongList::Item> items;
  auto add = [&](const std::string& title, const std::string& drawing, size_t count) {
    const bool selected = shown == title;
    // One that is drawn anew while an arrow leads there is not read out.
    const bool isNew = std::exchange(counts_[title], count) != count;
    items.push_back(
        {.key = title, .changed = isNew, .above = items.empty() ? 0 : 2, .height = buttonHeight, .make = [=, this] {
           return new PageButton(title, drawing, count, selected,
                                 [=, this] { later(pages_, [=, this] { picked_(title); }); });
         }});
  };
  const size_t waiting = model.state->options.waiting().size();
  if (waiting > 0) add(model.first, "circle-alert", waiting);
  for (const PlimProtocol::OptionPage& each : model.state->options.shownPages()) {
    add(each.title, drawingOf(each.symbol), 0);
    if (waiting > 0 && items.size() == 2) items.back().above = 8;
  }
  pages_->hold(std::move(items));
  for (QPushButton* each : pages_->findChildren<QPushButton*>()) {
    if (auto* page = dynamic_cast<PageButton*>(each)) page->select(shown == page->text().toStdString());
  }
}

}  // namespace plim_host
