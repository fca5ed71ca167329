#pragma once

#include <QHBoxLayout>
#include <QScrollArea>
#include <QVBoxLayout>
#include <string>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

/// A column or a row with the same margin on every side.
QVBoxLayout* column(QWidget* in, int margin, int spacing);
QHBoxLayout* row(QWidget* in, int margin, int spacing);

/// What a dialog is about, on one line behind a drawing (Symbols.h).
QHBoxLayout* heading(const std::string& drawing, const std::string& title);

/// A filled rectangle with round corners that holds other things.
class Card : public QWidget {
 public:
  explicit Card(QRgb fill = Shade::surface, int radius = 10);
  void setBorder(QRgb color, int width);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const QRgb fill_;
  const int radius_;
  QRgb border_ = 0;
  int borderWidth_ = 0;
};

/// A thin line between two things above each other.
QWidget* separator();

/// Scrolls up and down only; what it holds is as wide as there is room.
class ScrollPage : public QScrollArea {
 public:
  explicit ScrollPage(QWidget* content);
};

/// Scrolls sideways where there is less room than its content needs, as on a small screen with large letters.
class WidePage : public QScrollArea {
 public:
  explicit WidePage(QWidget* content);
};

/// As high as its content, and scrolls only where the screen is too low for that.
class FittedPage : public ScrollPage {
 public:
  FittedPage(QWidget* content, int width);
  /// `beside`: the height that the rest of the window takes.
  void fit(int beside);
  void fit() { fit(beside_); }

 protected:
  void resizeEvent(QResizeEvent* event) override;
  bool eventFilter(QObject* of, QEvent* event) override;

 private:
  const int width_;
  int beside_ = 0;
};

}  // namespace plim_host
