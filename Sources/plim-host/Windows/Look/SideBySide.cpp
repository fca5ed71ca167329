#include "plim-host/Windows/Look/SideBySide.h"

namespace plim_host {
namespace {

/// Texts want no more than that beside a control.
constexpr int enoughForTexts = 220;
constexpr int gapBelow = 8;

int heightOf(const QLayoutItem& item, int width) {
  return item.hasHeightForWidth() ? item.heightForWidth(width) : item.sizeHint().height();
}

}  // namespace

void SideBySide::addItem(QLayoutItem* item) { items_.emplace_back(item); }

QLayoutItem* SideBySide::itemAt(int at) const { return at >= 0 && at < count() ? items_[size_t(at)].get() : nullptr; }

QLayoutItem* SideBySide::takeAt(int at) {
  if (at < 0 || at >= count()) return nullptr;
  QLayoutItem* taken = items_[size_t(at)].release();
  items_.erase(items_.begin() + at);
  return taken;
}

std::optional<int> SideBySide::beside(int width) const {
  const int left = width - spacing() - items_[1]->sizeHint().width();
  return left >= std::min(enoughForTexts, items_[0]->sizeHint().width()) ? std::optional(left) : std::nullopt;
}

int SideBySide::heightForWidth(int width) const {
  const QMargins margins = contentsMargins();
  const int inner = width - margins.left() - margins.right(), around = margins.top() + margins.bottom();
  const int control = items_[1]->sizeHint().height();
  if (const std::optional<int> texts = beside(inner)) return around + std::max(heightOf(*items_[0], *texts), control);
  return around + heightOf(*items_[0], inner) + gapBelow + control;
}

QSize SideBySide::sizeHint() const {
  const QSize texts = items_[0]->sizeHint(), control = items_[1]->sizeHint();
  return QSize(texts.width() + spacing() + control.width(), std::max(texts.height(), control.height()))
      .grownBy(contentsMargins());
}

QSize SideBySide::minimumSize() const {
  return items_[0]->minimumSize().expandedTo(items_[1]->minimumSize()).grownBy(contentsMargins());
}

void SideBySide::setGeometry(const QRect& room) {
  QLayout::setGeometry(room);
  const QRect inner = room.marginsRemoved(contentsMargins());
  const QSize control = items_[1]->sizeHint().boundedTo({inner.width(), QWIDGETSIZE_MAX});
  const std::optional<int> left = beside(inner.width());
  const int high = heightOf(*items_[0], left.value_or(inner.width()));
  if (left) {
    items_[0]->setGeometry({inner.left(), inner.top() + (inner.height() - high) / 2, *left, high});
    items_[1]->setGeometry(
        {{inner.right() + 1 - control.width(), inner.top() + (inner.height() - control.height()) / 2}, control});
  } else {
    items_[0]->setGeometry({inner.left(), inner.top(), inner.width(), high});
    items_[1]->setGeometry({{inner.left(), inner.top() + high + gapBelow}, control});
  }
}

}  // namespace plim_host
