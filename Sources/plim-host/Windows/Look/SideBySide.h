#pragma once

#include <QLayout>
#include <memory>
#include <optional>
#include <vector>

namespace plim_host {

/// Texts with a control at their right end, or below them where that would leave too little room.
class SideBySide : public QLayout {
 public:
  explicit SideBySide(int spacing) { setSpacing(spacing); }

  void addItem(QLayoutItem* item) override;
  int count() const override { return int(items_.size()); }
  QLayoutItem* itemAt(int at) const override;
  QLayoutItem* takeAt(int at) override;
  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override;
  Qt::Orientations expandingDirections() const override { return Qt::Horizontal; }
  QSize sizeHint() const override;
  QSize minimumSize() const override;
  void setGeometry(const QRect& room) override;

 private:
  /// What is left for the texts; nothing when the control stands below.
  std::optional<int> beside(int width) const;

  std::vector<std::unique_ptr<QLayoutItem>> items_;  // the texts, the control
};

}  // namespace plim_host
