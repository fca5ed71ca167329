#pragma once

#include <QTimer>
#include <QWidget>

#include "plim-host/OwnWindows/MenuWindows.h"

class QVBoxLayout;

namespace plim_host {

class FittedPage;

/// The panel: who is connected, what waits for the person, what agents do, and what can be opened from here.
class MenuPanel : public QWidget {
 public:
  explicit MenuPanel(const MenuWindows::Picks& picks);

  void show(const MenuPage& page);
  /// As the menu of the tray's item, which goes away with the next click elsewhere, or as a window of its own.
  void openAt(const QRect& item);
  /// `quietly`: the person goes on typing where they are.
  void openAsWindow(bool quietly);
  /// It was closed by the click that now asks for it.
  bool justClosed() const { return closed_.isActive(); }

 protected:
  void hideEvent(QHideEvent*) override { closed_.start(); }
  void changeEvent(QEvent* event) override;
  void paintEvent(QPaintEvent*) override;

 private:
  /// A part of the page, made anew when what it shows has changed.
  struct Part {
    QWidget* place;
    std::function<bool(const MenuPage& before, const MenuPage& now)> same;
    std::function<QWidget*(const MenuPage&)> make;
  };
  void add(decltype(Part::same) same, decltype(Part::make) make);
  bool isMenu() const { return windowType() == Qt::Tool; }
  void renew();
  void pick(MenuCommand command);

  QWidget* header(const MenuPage& page) const;
  QWidget* questions(const MenuPage& page) const;
  QWidget* question(const MenuPage::Question& question) const;
  QWidget* cards(const MenuPage& page) const;
  QWidget* device(const MenuPage& page, const MenuPage::Device& device) const;
  QWidget* agent(const MenuPage::Agent& agent) const;
  QWidget* quality(const MenuPage& page) const;
  QWidget* rows(const MenuPage& page);

  const MenuWindows::Picks& picks_;
  QWidget* const content_ = new QWidget;
  FittedPage* const page_;
  QVBoxLayout* const column_;
  std::vector<Part> parts_;
  MenuPage wanted_, shown_;
  bool isNew_ = true;
  QTimer later_, closed_;
};

}  // namespace plim_host
