#include "plim-host/Windows/Look/FlowRow.h"

namespace plim_host {

FlowRow::~FlowRow() { qDeleteAll(items_); }

QLayoutItem* FlowRow::takeAt(int at) { return at >= 0 && at < count() ? items_.takeAt(at) : nullptr; }

QSize FlowRow::sizeHint() const {
  QSize size(0, 0);
  for (const QLayoutItem* each : items_) {
    if (each->isEmpty()) continue;
    size = {size.width() + each->sizeHint().width() + spacing(), std::max(size.height(), each->sizeHint().height())};
  }
  return size.grownBy(contentsMargins());
}

QSize FlowRow::minimumSize() const {
  QSize size(0, 0);
  for (const QLayoutItem* each : items_) {
    if (!each->isEmpty()) size = size.expandedTo(each->minimumSize());
  }
  return size.grownBy(contentsMargins());
}

void FlowRow::setGeometry(const QRect& room) {
  QLayout::setGeometry(room);
  arrange(room, true);
}

int FlowRow::arrange(const QRect& room, bool place) const {
  const QRect inner = room.marginsRemoved(contentsMargins());
  int x = inner.left(), y = inner.top(), high = 0;
  for (QLayoutItem* each : items_) {
    if (each->isEmpty()) continue;
    const QSize size = each->sizeHint().boundedTo({inner.width(), QWIDGETSIZE_MAX});
    if (x > inner.left() && x + size.width() > inner.right() + 1) {
      x = inner.left();
      y += high + spacing();
      high = 0;
    }
    if (place) each->setGeometry({{x, y}, size});
    x += size.width() + spacing();
    high = std::max(high, size.height());
  }
  return y + high - room.top() + contentsMargins().bottom();
}

}  // namespace plim_host
