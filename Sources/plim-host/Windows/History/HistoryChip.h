#pragma once

#include <QPushButton>

namespace plim_host {

/// Chooses some of the history.
class HistoryChip : public QPushButton {
 public:
  HistoryChip(const std::string& title, std::function<void()> pressed);
  void draw(bool on, int64_t count);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  QFont numbers() const;

  QString count_;  ///< empty for none
};

}  // namespace plim_host
