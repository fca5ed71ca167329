#pragma once

#include <QCheckBox>
#include <QPushButton>
#include <functional>
#include <string>
#include <vector>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

/// The frame of what has the keyboard.
void drawFocus(QPainter& painter, const QWidget& of, double radius, QRgb color = Shade::mint, int inset = 1);

/// The one button of the host's windows.
class MacActionStyle : public QPushButton {
 public:
  enum class Kind {
    primary,  ///< the main action
    secondary,
    outlined,  ///< on a card that tells of something, where it is not to catch the eye
    warning    ///< stops what goes on now
  };
  enum class Size { small, regular };
  MacActionStyle(const std::string& title, Kind kind, Size size = Size::regular, std::function<void()> pressed = {});

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }
  void setKind(Kind kind);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  Kind kind_;
  const Size size_;
};

/// A small button with a drawing (Symbols.h) in place of a text; `name` is what it does.
class SymbolButton : public QPushButton {
 public:
  SymbolButton(const std::string& symbol, const std::string& name);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const QPixmap picture_;
};

/// A box to tick, with its text.
QCheckBox* checkBox(const std::string& title);

/// On or off. It shows how things are, and leaves a change to whoever is told of it. To programs that help reading the
/// screen it is a check box with this name.
class Switch : public QCheckBox {
 public:
  Switch(const std::string& name, bool on, std::function<void(bool)> switched);
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 protected:
  void paintEvent(QPaintEvent*) override;
  bool hitButton(const QPoint& at) const override { return rect().contains(at); }
};

/// Up to three choices side by side. It shows what is chosen, and leaves a pick to whoever is told of it.
class Segments : public QWidget {
 public:
  /// `picked` gets the place of the choice in the list.
  Segments(const std::string& name, const std::vector<std::string>& titles, int chosen,
           std::function<void(int)> picked);
  void choose(int chosen);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  std::vector<QAbstractButton*> segments_;
};

}  // namespace plim_host
