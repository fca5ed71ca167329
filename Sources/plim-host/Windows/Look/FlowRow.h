#pragma once

#include <QLayout>

namespace plim_host {

/// Things side by side, which go on in the next line where there is no more room. Hidden ones take none.
class FlowRow : public QLayout {
 public:
  explicit FlowRow(int spacing) { setSpacing(spacing); }
  ~FlowRow() override;

  void addItem(QLayoutItem* item) override { items_.append(item); }
  int count() const override { return int(items_.size()); }
  QLayoutItem* itemAt(int at) const override { return items_.value(at); }
  QLayoutItem* takeAt(int at) override;
  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override { return arrange({0, 0, width, 0}, false); }
  Qt::Orientations expandingDirections() const override { return {}; }
  QSize sizeHint() const override;
  QSize minimumSize() const override;
  void setGeometry(const QRect& room) override;

 private:
  /// Gives the height that it takes.
  int arrange(const QRect& room, bool place) const;

  QList<QLayoutItem*> items_;
};

}  // namespace plim_host
