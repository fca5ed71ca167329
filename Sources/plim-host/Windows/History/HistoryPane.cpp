#include "plim-host/Windows/History/HistoryPane.h"

#include <QApplication>
#include <QHBoxLayout>

#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "plim-host/Windows/History/HistoryChip.h"
#include "plim-host/Windows/History/HistoryDetailPane.h"
#include "plim-host/Windows/History/HistoryParts.h"
#include "plim-host/Windows/Look/CardButton.h"
#include "plim-host/Windows/Look/FlowRow.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/SearchField.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using PlimProtocol::HistoryAsk;
using PlimProtocol::HistoryDay;
using PlimProtocol::HistoryEntry;
using PlimProtocol::HistoryFilter;
using PlimProtocol::HistoryView;
using PlimWords::phrase;
namespace HistoryClock = PlimProtocol::HistoryClock;

constexpr int listMargin = 24;
constexpr int roomForTwo = 760;
constexpr int widestDetail = 440;
/// A row of the list chooses it. Its chip shows only then, and leads back.
constexpr HistoryFilter chosenByRow = HistoryFilter::unanswered;

/// The lower line of an entry, and how it ended.
QLayout* endLine(const HistoryEntry& entry) {
  auto* line = new QHBoxLayout;
  line->setSpacing(8);
  if (entry.line) {
    line->addWidget(new ShortenedLabel(*entry.line, {.pixels = 12, .color = Shade::secondary}, Qt::ElideRight));
  }
  for (const PlimProtocol::HistoryMark& each : entry.endMarks()) line->addWidget(historyMark(each));
  line->addStretch(1);
  return line;
}

QLayout* topLine(const HistoryEntry& entry, PlimWords::Lang lang) {
  auto* line = new QHBoxLayout;
  line->setSpacing(6);
  if (entry.kind == HistoryEntry::Kind::run && entry.who) {
    line->addWidget(new ShortenedLabel(*entry.who, {.weight = QFont::DemiBold}, Qt::ElideRight));
    line->addWidget(label(entry.door ? nameOf(*entry.door, lang) : "", {.color = Shade::secondary}));
    line->addStretch(1);
  } else {
    line->addWidget(new ShortenedLabel(entry.title, {}, Qt::ElideRight), 1);
  }
  line->addSpacing(8);
  if (const auto live = entry.liveMark()) {
    auto* dot = new QLabel;
    dot->setPixmap(symbol("dot", 14, Shade::amber));
    line->addWidget(dot);
    line->addWidget(label(live->said, {.pixels = 12, .color = Shade::amber, .weight = QFont::DemiBold}));
  } else {
    line->addWidget(label(entry.until ? HistoryClock::span(entry.at, *entry.until) : HistoryClock::clock(entry.at),
                          {.pixels = 12, .color = Shade::secondary}));
  }
  return line;
}

/// All that stands on it, its title first.
std::string nameOf(const HistoryEntry& entry) {
  std::string name = entry.title + "\n" + entry.who.value_or("") + "\n" + HistoryClock::clock(entry.at);
  if (entry.line) name += "\n" + *entry.line;
  for (const PlimProtocol::HistoryMark& each : entry.marks) name += "\n" + each.said;
  return name;
}

QWidget* entryButton(const HistoryEntry& entry, bool picked, PlimWords::Lang lang, std::function<void()> open) {
  auto* button = new CardButton(nameOf(entry), picked ? Shade::raised : Shade::surface);
  button->setObjectName("entry");
  auto* line = new QHBoxLayout(button);
  line->setContentsMargins(12, 10, 12, 10);
  line->setSpacing(10);
  line->addWidget(new HistoryBadge(entry, 28), 0, Qt::AlignTop);
  auto* texts = new QVBoxLayout;
  texts->setSpacing(3);
  texts->addLayout(topLine(entry, lang));
  if (entry.kind == HistoryEntry::Kind::run) {
    texts->addWidget(new ShortenedLabel(entry.title, {}, Qt::ElideRight));
  }
  texts->addLayout(endLine(entry));
  line->addLayout(texts, 1);
  pressWhole(*button);
  QObject::connect(button, &QPushButton::clicked, button, std::move(open));
  return button;
}

}  // namespace

HistoryPane::HistoryPane(PlimWords::Lang lang, Ask ask)
    : lang_(lang),
      ask_(std::move(ask)),
      query_(new SearchField(say(phrase("명령, 앱, 링크로 찾기"), lang))),
      list_(new LongList({listMargin, 0, listMargin, 24})),
      column_(listColumn()),
      line_(new QWidget),
      detail_(new HistoryDetailPane(lang, [this] { open(std::nullopt); })) {
  QHBoxLayout* all = row(this, 0, 0);
  all->addWidget(column_, 1);
  line_->setFixedWidth(1);
  line_->setAutoFillBackground(true);
  line_->setPalette(QColor(Shade::line));
  all->addWidget(line_);
  all->addWidget(detail_);
  this->ask();
}

HistoryPane::~HistoryPane() { ask_({.watch = false}); }

QWidget* HistoryPane::listColumn() {
  auto* made = new QWidget;
  QVBoxLayout* all = column(made, 0, 0);
  auto* head = new QHBoxLayout;
  head->setContentsMargins(listMargin, 28, listMargin, 12);
  head->setSpacing(14);
  head->addWidget(label(say(phrase("내역"), lang_), {.pixels = 22, .weight = QFont::Bold}));
  head->addStretch(1);
  query_->setMaximumWidth(260);
  connect(query_, &QLineEdit::textChanged, this, [this] {
    ask();
    list_->toTop();
  });
  head->addWidget(query_, 100);
  all->addLayout(head);

  auto* chips = new FlowRow(6);
  chips->setContentsMargins(listMargin, 0, listMargin, 12);
  auto add = [&](const std::string& title, std::optional<HistoryFilter> filter) {
    auto* chip = new HistoryChip(title, [=, this] { choose(filter == filter_ ? std::nullopt : filter); });
    chips_.push_back({chip, filter});
    chips->addWidget(chip);
  };
  add(say(phrase("전체"), lang_), std::nullopt);
  for (HistoryFilter each : PlimProtocol::historyChips) add(titleOf(each, lang_), each);
  add(titleOf(chosenByRow, lang_), chosenByRow);
  all->addLayout(chips);
  all->addWidget(list_, 1);
  return made;
}

void HistoryPane::ask() {
  ask_({.watch = true, .filter = filter_, .query = Base::unlessEmpty(query_->text().toStdString()), .entry = open_});
}

void HistoryPane::choose(std::optional<HistoryFilter> filter) {
  if (filter == filter_) return;
  filter_ = filter;
  ask();
  draw();
  list_->toTop();
}

void HistoryPane::open(std::optional<std::string> entry) {
  if (entry == open_) return;
  const std::optional<std::string> before = std::exchange(open_, std::move(entry));
  ask();
  draw();
  arrange();
  if (!open_ && !line_->isVisible()) list_->focus("entry " + *before);
}

void HistoryPane::draw(const std::optional<HistoryView>& view) {
  // What it shows stays until something else comes: the host answers each new question a moment later.
  if (view) view_ = view;
  draw();
}

void HistoryPane::draw() {
  for (const auto& [button, filter] : chips_) {
    int64_t count = 0;
    if (view_ && filter) {
      for (const auto& each : view_->counts) count += each.filter == *filter ? each.count : 0;
    }
    button->draw(filter == filter_, count);
    button->setVisible(filter != chosenByRow || filter == filter_);
  }
  list_->hold(items());
  const bool came = view_ && view_->detail && open_ && view_->detail->entry.id == *open_;
  if (came) {
    detail_->draw(*view_->detail);
  } else {
    detail_->clear(open_.has_value());
  }
}

std::vector<LongList::Item> HistoryPane::items() {
  if (!view_) return {textItem(say(phrase("내역을 읽는 중…"), lang_), 0)};
  std::vector<LongList::Item> items;
  if (!filter_ && query_->text().isEmpty() && view_->unanswered) items.push_back(waitingItem(*view_->unanswered));
  if (view_->entries.empty()) items.push_back(textItem(view_->empty, 12));
  const auto before = days_;  // what `drawn_` points to
  auto drawn = std::exchange(drawn_, {});
  days_ = std::make_shared<const Days>(HistoryClock::days(view_->entries, Base::systemWallClock().since1970(), lang_));
  for (const HistoryDay& day : *days_) {
    const std::string title = day.title + (day.date ? "  " + *day.date : "");
    items.push_back({.key = "day " + title, .changed = false, .above = 12, .height = 18, .make = [=] {
                       return label(title, {.pixels = 12, .color = Shade::secondary, .weight = QFont::DemiBold});
                     }});
    for (const HistoryEntry& entry : day.entries) {
      const bool picked = open_ == entry.id;
      const auto old = drawn.find(entry.id);
      const bool same = old != drawn.end() && old->second.picked == picked && *old->second.entry == entry;
      drawn_.try_emplace(entry.id, Drawn{&entry, picked});
      items.push_back({.key = "entry " + entry.id,
                       .changed = !same,
                       .above = 6,
                       .height = entry.kind == HistoryEntry::Kind::run ? 78 : 58,
                       .make = [this, &entry, picked] {
                         return entryButton(entry, picked, lang_, [this, id = entry.id] { open(id); });
                       }});
    }
  }
  return items;
}

LongList::Item HistoryPane::textItem(const std::string& text, int above) const {
  return {.key = "text " + text, .changed = false, .above = above, .make = [=] {
            return wrapped(text, {.color = Shade::secondary});
          }};
}

LongList::Item HistoryPane::waitingItem(const std::string& said) {
  return {.key = "waiting " + said, .changed = false, .make = [=, this] {
            const std::string title = say(phrase("답을 기다려요"), lang_);
            auto* button = new CardButton(title + "\n" + said);
            auto* line = new QHBoxLayout(button);
            line->setContentsMargins(12, 9, 12, 9);
            line->setSpacing(10);
            auto picture = [&](const char* name, int side, QRgb color) {
              auto* made = new QLabel;
              made->setPixmap(symbol(name, side, color));
              line->addWidget(made);
            };
            picture("message-square", 16, Shade::secondary);
            line->addWidget(label(title, {.weight = QFont::DemiBold}));
            line->addWidget(new ShortenedLabel(said, {.color = Shade::secondary}, Qt::ElideRight), 1);
            picture("chevron-right", 12, Shade::tertiary);
            pressWhole(*button);
            connect(button, &QPushButton::clicked, this, [this] { choose(chosenByRow); });
            return button;
          }};
}

void HistoryPane::resizeEvent(QResizeEvent*) { arrange(); }

void HistoryPane::arrange() {
  const bool two = width() >= roomForTwo;
  const bool focused = column_->isAncestorOf(QApplication::focusWidget());
  line_->setVisible(two);
  column_->setVisible(two || !open_);
  detail_->setVisible(two || open_);
  if (two) {
    detail_->setFixedWidth(std::min(widestDetail, width() * 48 / 100));
  } else {
    detail_->setMinimumWidth(0);
    detail_->setMaximumWidth(QWIDGETSIZE_MAX);
    if (open_ && focused) detail_->setFocus();
  }
}

}  // namespace plim_host
