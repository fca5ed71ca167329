#include "plim-host/Windows/History/HistoryDetailPane.h"

#include <QHBoxLayout>

#include "PlimProtocol/History/HistoryDays.h"
#include "plim-host/Windows/History/HistoryParts.h"
#include "plim-host/Windows/History/HistoryTexts.h"
#include "plim-host/Windows/History/Timeline.h"
#include "plim-host/Windows/Look/FlowRow.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using PlimProtocol::HistoryDetail;
using PlimProtocol::HistoryEntry;
using PlimWords::phrase;
namespace HistoryClock = PlimProtocol::HistoryClock;

constexpr int detailMargin = 22;

QWidget* backButton(PlimWords::Lang lang, const std::function<void()>& back) {
  auto* holder = new QWidget;
  QHBoxLayout* line = row(holder, 0, 0);
  auto* button = new QPushButton(QString::fromStdString(say(phrase("내역"), lang)));
  button->setObjectName("back");
  button->setAutoDefault(false);
  button->setIcon(QIcon(symbol("chevron-left", 14, Shade::secondary)));
  button->setStyleSheet(
      QStringLiteral("QPushButton { border: 1px solid transparent; border-radius: 6px; padding: 3px "
                     "8px 3px 2px; background: transparent; color: %1 } "
                     "QPushButton:focus { border-color: %2 } QPushButton:hover { color: %3 }")
          .arg(QColor(Shade::secondary).name(), QColor(Shade::mint).name(), QColor(Shade::text).name()));
  QObject::connect(button, &QPushButton::clicked, button, back);
  line->addWidget(button);
  line->addStretch(1);
  return holder;
}

QLayout* headline(const HistoryDetail& detail) {
  const HistoryEntry& entry = detail.entry;
  const bool named = (entry.kind == HistoryEntry::Kind::run || entry.kind == HistoryEntry::Kind::need) && entry.who;
  auto* line = new QHBoxLayout;
  line->setSpacing(12);
  line->addWidget(new HistoryBadge(entry, 38));
  auto* texts = new QVBoxLayout;
  texts->setSpacing(2);
  texts->addWidget(wrapped(named ? *entry.who : entry.title, {.pixels = 17, .weight = QFont::Bold}, 2));
  if (detail.whoLine) texts->addWidget(wrapped(*detail.whoLine, {.pixels = 12, .color = Shade::secondary}));
  line->addLayout(texts, 1);
  return line;
}

QLayout* timeLine(const HistoryEntry& entry, PlimWords::Lang lang) {
  auto* line = new QHBoxLayout;
  line->setSpacing(10);
  const std::string time = entry.until ? HistoryClock::span(entry.at, *entry.until) : HistoryClock::clock(entry.at);
  const std::string date = HistoryClock::date(entry.at, lang) +
                           (entry.until ? " · " + HistoryClock::length(entry.at, *entry.until, lang) : "");
  line->addWidget(
      label(time, {.pixels = entry.kind == HistoryEntry::Kind::run ? 20 : 13, .weight = QFont::Medium, .fixed = true}));
  line->addWidget(wrapped(date, {.pixels = 12, .color = Shade::secondary}), 1);
  return line;
}

QWidget* head(const HistoryDetail& detail, PlimWords::Lang lang) {
  auto* made = new QWidget;
  QVBoxLayout* all = column(made, 0, 0);
  if (detail.entry.kind != HistoryEntry::Kind::comment) {
    all->addLayout(headline(detail));
    all->addSpacing(14);
  }
  all->addLayout(timeLine(detail.entry, lang));
  if (detail.entry.kind == HistoryEntry::Kind::run) {
    auto* marks = new FlowRow(14);
    marks->setContentsMargins(0, 4, 0, 0);
    if (detail.count) marks->addWidget(label(*detail.count, {.pixels = 12, .color = Shade::secondary}));
    for (const PlimProtocol::HistoryMark& each : detail.entry.marks) marks->addWidget(historyMark(each));
    all->addLayout(marks);
  }
  return made;
}

/// The keyboard stops at each part, which is read out then.
std::function<QWidget*()> heard(std::function<QWidget*()> make) {
  return [make = std::move(make)] {
    QWidget* made = make();
    std::vector<std::string> texts;
    QList<QLabel*> labels = made->findChildren<QLabel*>();
    if (auto* own = qobject_cast<QLabel*>(made)) labels.append(own);
    for (const QLabel* each : labels) {
      const QString whole = each->accessibleName();  // of one that is shortened
      texts.push_back((whole.isEmpty() ? each->text() : whole).toStdString());
    }
    nameControls(*made, {texts.begin(), texts.begin() + std::min<ptrdiff_t>(2, std::ssize(texts))});
    readOut(*made, texts);
    return made;
  };
}

}  // namespace

HistoryDetailPane::HistoryDetailPane(PlimWords::Lang lang, std::function<void()> back)
    : lang_(lang),
      back_(std::move(back)),
      list_(new LongList({detailMargin, 24, detailMargin, 24})),
      empty_(wrapped(say(phrase("왼쪽에서 하나를 고르면 여기에 자세히 보여요"), lang), {.color = Shade::secondary})) {
  setFocusPolicy(Qt::ClickFocus);
  setAutoFillBackground(true);
  setPalette(QColor(Shade::surface));
  empty_->setAlignment(Qt::AlignCenter);
  QVBoxLayout* all = column(this, 0, 0);
  all->addWidget(list_, 1);
  all->addWidget(empty_, 1);
}

void HistoryDetailPane::draw(const HistoryDetail& detail) {
  if (detail_ && *detail_ == detail) return;
  const bool same = detail_ && detail_->entry.id == detail.entry.id;
  if (!same) unfolded_.clear();
  const auto before = std::exchange(detail_, std::make_shared<const HistoryDetail>(detail));
  draw();  // the list lets go of the one before
  if (!same) list_->toTop();
  empty_->hide();
  list_->show();
}

void HistoryDetailPane::clear(bool opened) {
  // An entry that is gone by now never comes, so there is a way back.
  list_->hold({backItem(), {.key = "reading", .changed = false, .above = 10, .make = [this] {
                              return wrapped(say(phrase("읽는 중…"), lang_), {.color = Shade::secondary});
                            }}});
  detail_.reset();  // what the list held before was drawn from it
  empty_->setVisible(!opened);
  list_->setVisible(opened);
}

LongList::Item HistoryDetailPane::backItem() const {
  return {.key = "back", .changed = false, .make = [this] { return backButton(lang_, back_); }};
}

void HistoryDetailPane::focusInEvent(QFocusEvent*) { list_->focus("back"); }

void HistoryDetailPane::draw() {
  std::vector<LongList::Item> items;
  items.push_back(backItem());
  items.push_back({.key = "head", .above = 10, .make = [this] { return head(*detail_, lang_); }});
  if (detail_->chapters) addSteps(items);
  auto add = [&](const char* key, int above, auto make) {
    items.push_back({.key = key, .above = above, .make = std::move(make)});
  };
  if (detail_->card) add("card", 16, [this] { return historyCardBox(*detail_->card); });
  if (detail_->comment) add("comment", 14, [this] { return historyComment(*detail_->comment); });
  if (detail_->need) add("need", 16, [this] { return historyNeed(*detail_->need); });
  if (detail_->note) {
    add("note", 18, [this] { return wrapped(*detail_->note, {.pixels = 11, .color = Shade::tertiary}); });
  }
  for (size_t i = 1; i < items.size(); i++) items[i].make = heard(std::move(items[i].make));
  list_->hold(std::move(items));
}

void HistoryDetailPane::addSteps(std::vector<LongList::Item>& items) {
  int above = 18;
  for (size_t i = 0; i < detail_->chapters->size(); i++) {
    const PlimProtocol::HistoryChapter& chapter = (*detail_->chapters)[i];
    if (chapter.said) {
      items.push_back({.key = "chapter " + std::to_string(i), .above = i > 0 ? 12 : above, .make = [&chapter] {
                         return Timeline::chapter(*chapter.said);
                       }});
      above = 4;
    }
    for (size_t j = 0; j < chapter.steps.size(); j++) {
      const PlimProtocol::HistoryStep& step = chapter.steps[j];
      const std::string key = std::to_string(i) + "." + std::to_string(j);
      items.push_back({.key = key, .above = above, .height = 34, .make = [=, this, &step] {
                         return Timeline::step(step, unfolded_.contains(key), [=, this] { fold(key); });
                       }});
      above = 0;
    }
  }
}

void HistoryDetailPane::fold(const std::string& step) {
  if (!unfolded_.erase(step)) unfolded_.insert(step);
  draw();
}

}  // namespace plim_host
