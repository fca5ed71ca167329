#include "plim-host/Windows/Look/LongList.h"

#include <QApplication>
#include <QLayout>
#include <QScrollBar>
#include <algorithm>
#include <optional>
#include <unordered_map>

namespace plim_host {
namespace {

/// The keyboard is in it, or will be once its window is in front again; gives the name of the control that has it.
std::optional<QString> focusIn(const QWidget* widget) {
  const QWidget* focused = widget->window()->focusWidget();
  if (!focused || !(widget == focused || widget->isAncestorOf(focused))) return std::nullopt;
  return focused->objectName();
}

/// What Tab stops at in the widget, in its order.
std::vector<QWidget*> stopsIn(QWidget* widget) {
  std::vector<QWidget*> stops;
  auto add = [&](QWidget* each) {
    if ((each->focusPolicy() & Qt::TabFocus) && each->isEnabled() && each->isVisible()) stops.push_back(each);
  };
  add(widget);
  for (QWidget* each : widget->findChildren<QWidget*>()) add(each);
  return stops;
}

}  // namespace

LongList::LongList(QMargins margins, int widest) : margins_(margins), widest_(widest), content_(new QWidget) {
  setFrameShape(QFrame::NoFrame);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setFocusPolicy(Qt::NoFocus);
  verticalScrollBar()->setSingleStep(20);
  setWidget(content_);
  content_->setAutoFillBackground(false);
  viewport()->setAutoFillBackground(false);
}

void LongList::hold(std::vector<Item> items) {
  const std::optional<Anchor> before = anchor();
  const std::optional<Focused> focused = focusedPlace();
  std::unordered_map<std::string, Place> old;
  for (Place& each : places_) {
    const auto [known, isNew] = old.try_emplace(each.item.key);
    if (isNew) {
      known->second = std::move(each);
    } else if (each.made) {  // two things with one key: the second is made anew
      each.made->hide();
      each.made->deleteLater();
    }
  }
  places_.clear();
  places_.reserve(items.size());
  for (Item& item : items) {
    Place place{.item = std::move(item)};
    place.height = place.item.height;
    if (auto known = old.find(place.item.key); known != old.end()) {
      place.height = known->second.height;
      if (!place.item.changed) place.made = std::exchange(known->second.made, nullptr);
    }
    if (place.made) measure(place);
    places_.push_back(std::move(place));
  }
  place();
  keep(before);
  fill();
  // Before the old ones go, which would hand the keyboard to whatever comes next.
  if (focused && old.at(focused->key).made) focusAgain(*focused);
  for (auto& [key, each] : old) {
    if (!each.made) continue;
    each.made->hide();
    each.made->deleteLater();
  }
}

std::optional<LongList::Focused> LongList::focusedPlace() const {
  for (size_t at = 0; at < places_.size(); at++) {
    if (!places_[at].made) continue;
    if (const auto name = focusIn(places_[at].made)) return Focused{places_[at].item.key, *name, at};
  }
  return std::nullopt;
}

void LongList::focusAgain(const Focused& before) {
  const auto same = std::ranges::find(places_, before.key, [](const Place& each) { return each.item.key; });
  if (same != places_.end()) {
    make(*same);
    const auto stops = stopsIn(same->made);
    const auto named = std::ranges::find(stops, before.name, [](const QWidget* each) { return each->objectName(); });
    if (!stops.empty()) return (named == stops.end() ? stops.front() : *named)->setFocus();
  }
  // It is gone: what took its place comes next, else what stands above.
  for (size_t step = 0; step < 2 * places_.size(); step++) {
    const size_t at = step < places_.size() ? before.at + step : 2 * places_.size() - 1 - step;
    if (at >= places_.size() || !places_[at].made) continue;
    if (const auto stops = stopsIn(places_[at].made); !stops.empty()) return stops.front()->setFocus();
  }
}

void LongList::refit() {
  const std::optional<Anchor> before = anchor();
  for (Place& each : places_) {
    if (each.made) measure(each);
  }
  place();
  keep(before);
  fill();
}

void LongList::toTop() { verticalScrollBar()->setValue(0); }

void LongList::focus(const std::string& key) {
  const auto found = std::ranges::find(places_, key, [](const Place& each) { return each.item.key; });
  if (found == places_.end()) return;
  ensureVisible(0, found->top, 0, 0);
  ensureVisible(0, found->top + found->height, 0, 0);
  if (!found->made) return;
  if (const auto stops = stopsIn(found->made); !stops.empty()) stops.front()->setFocus();
}

void LongList::resizeEvent(QResizeEvent* event) {
  const std::optional<Anchor> before = anchor();
  QScrollArea::resizeEvent(event);
  for (Place& each : places_) {
    if (each.made) measure(each);
  }
  place();
  keep(before);
  fill();
}

void LongList::scrollContentsBy(int dx, int dy) {
  QScrollArea::scrollContentsBy(dx, dy);
  fill();
}

bool LongList::focusNextPrevChild(bool next) {
  std::vector<QWidget*> stops;
  for (const Place& each : places_) {
    if (!each.made) continue;
    const auto its = stopsIn(each.made);
    stops.insert(stops.end(), its.begin(), its.end());
  }
  const auto at = std::ranges::find(stops, QApplication::focusWidget());
  if (at == stops.end()) return QScrollArea::focusNextPrevChild(next);
  const Qt::FocusReason reason = next ? Qt::TabFocusReason : Qt::BacktabFocusReason;
  if (next ? at + 1 != stops.end() : at != stops.begin()) {
    QWidget* to = next ? *(at + 1) : *(at - 1);
    to->setFocus(reason);
    ensureWidgetVisible(to);
    return true;
  }
  for (QWidget* out = this; (out = next ? out->nextInFocusChain() : out->previousInFocusChain()) != this;) {
    if (isAncestorOf(out) || !(out->focusPolicy() & Qt::TabFocus) || !out->isEnabled() || !out->isVisible()) continue;
    out->setFocus(reason);
    return true;
  }
  return false;
}

int LongList::innerWidth() const {
  return std::max(1, std::min(viewport()->width(), widest_) - margins_.left() - margins_.right());
}

std::optional<LongList::Anchor> LongList::anchor() const {
  const int scrolled = verticalScrollBar()->value();
  if (scrolled == 0) return std::nullopt;
  for (const Place& each : places_) {
    if (each.top + each.height > scrolled) return Anchor{each.item.key, each.top - scrolled};
  }
  return std::nullopt;
}

void LongList::keep(const std::optional<Anchor>& anchor) {
  if (!anchor) return;
  const auto found = std::ranges::find(places_, anchor->key, [](const Place& each) { return each.item.key; });
  if (found != places_.end()) verticalScrollBar()->setValue(found->top - anchor->offset);
}

void LongList::place() {
  int top = margins_.top();
  for (Place& each : places_) {
    top += each.item.above;
    each.top = top;
    top += each.height;
    if (each.made) each.made->setGeometry(margins_.left(), each.top, innerWidth(), each.height);
  }
  content_->resize(viewport()->width(), top + margins_.bottom());
}

void LongList::fill() {
  if (filling_) return;
  filling_ = true;
  // What is made has another height than was guessed, so that more may come near.
  for (int round = 0; round < 8; round++) {
    const int height = viewport()->height(), scrolled = verticalScrollBar()->value();
    const std::optional<Anchor> before = anchor();
    if (!makeNear(scrolled - height, scrolled + 2 * height)) break;
    place();
    keep(before);
  }
  order();
  filling_ = false;
}

/// Programs that read the screen go through things as they lie upon each other; what was made last lies on top.
void LongList::order() const {
  std::vector<QWidget*> made;
  for (const Place& each : places_) {
    if (each.made) made.push_back(each.made);
  }
  size_t inOrder = 0;
  for (const QObject* child : content_->children()) {
    if (inOrder < made.size() && child == made[inOrder]) inOrder++;
  }
  if (inOrder == made.size()) return;
  for (QWidget* each : made) each->raise();
}

bool LongList::makeNear(int from, int to) {
  bool any = false;
  const int far = to - from;
  for (Place& each : places_) {
    const bool isNear = each.top + each.height >= from && each.top <= to;
    if (isNear && !each.made) {
      make(each);
      any = true;
    } else if (each.made && (each.top + each.height < from - far || each.top > to + far) && !focusIn(each.made)) {
      each.made->hide();
      each.made->deleteLater();
      each.made = nullptr;
    }
  }
  return any;
}

void LongList::make(Place& place) {
  if (place.made) return;
  place.made = place.item.make();
  place.made->setParent(content_);
  measure(place);
  place.made->show();
}

void LongList::measure(Place& place) const {
  QWidget& made = *place.made;
  made.ensurePolished();
  const int width = innerWidth();
  place.height = made.hasHeightForWidth() ? made.heightForWidth(width) : made.sizeHint().height();
}

}  // namespace plim_host
