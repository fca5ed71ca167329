#pragma once

#include <QTimer>
#include <QWidget>
#include <QWindow>

#include "plim-host/OwnWindows/MenuWindows.h"

class QVBoxLayout;

namespace plim_host {

class FittedPage;
class QuestionCard;

/// The panel: who is connected, what waits for the person, what agents do, and what can be opened from here.
class MenuPanel : public QWidget {
 public:
  explicit MenuPanel(const MenuWindows::Picks& picks);

  void show(const MenuPage& page);
  /// As the menu of the tray's item, which goes away with the next click elsewhere, or as a window of its own.
  void openAt(const QRect& item);
  /// `quietly`: the person goes on typing where they are.
  void openAsWindow(bool quietly);
  /// In front of all windows, on every desktop, and without the keyboard; until `rest`.
  void comeUp();
  void rest();
  /// It was closed by the click that now asks for it.
  bool justClosed() const { return closed_.isActive(); }
  /// The person works in it, or did until that click.
  bool isInUse() const { return isVisible() && (isMenu() || isActiveWindow() || left_.isActive()); }

 protected:
  void showEvent(QShowEvent*) override;
  void hideEvent(QHideEvent*) override;
  void changeEvent(QEvent* event) override;
  void moveEvent(QMoveEvent* event) override;
  void paintEvent(QPaintEvent*) override;
  bool eventFilter(QObject* of, QEvent* event) override;

 private:
  /// A part of the page, made anew when what it shows has changed.
  struct Part {
    QWidget* place;
    std::function<bool(const MenuPage& before, const MenuPage& now)> same;
    std::function<QWidget*(const MenuPage&)> make;
  };
  void add(QVBoxLayout* to, decltype(Part::same) same, decltype(Part::make) make);
  bool isMenu() const { return windowType() == Qt::Tool; }
  void place(const QPoint& at);
  void becomeWindow(Qt::WindowFlags more);
  void activateWhenShown(bool does);
  bool takesKeys() const { return !windowHandle()->flags().testFlag(Qt::WindowDoesNotAcceptFocus); }
  void renew();
  void renew(const Part& part);
  void renewQuestions();
  void orderKeys();
  void cardsPlaced(bool byPerson);
  void pick(MenuCommand command);

  QWidget* header(const MenuPage& page) const;
  QWidget* cards(const MenuPage& page) const;
  QWidget* device(const MenuPage& page, const MenuPage::Device& device) const;
  QWidget* agent(const MenuPage::Agent& agent) const;
  QWidget* acts(const MenuPage::Agent& agent) const;
  QWidget* quality(const MenuPage& page) const;
  QWidget* rows(const MenuPage& page);
  void rowsPlaced();

  const MenuWindows::Picks& picks_;
  QWidget* const content_ = new QWidget;
  FittedPage* const page_;
  QWidget* const top_ = new QWidget;  ///< stays in sight while the rest scrolls
  QVBoxLayout* const column_;
  QWidget* const questions_ = new QWidget;
  std::vector<QuestionCard*> cards_;
  std::vector<Part> parts_;
  MenuPage wanted_, shown_;
  bool isNew_ = true;
  bool above_ = false;
  Qt::WindowFlags more_ = {};      ///< of the window that it is
  QPoint placedAt_;                ///< without its frame
  std::optional<QPoint> shownAt_;  ///< where that is for Qt
  int rowsAt_ = 0;                 ///< how far down the list at the bottom begins
  QTimer later_, closed_, left_;
  QTimer new_;    ///< runs until a window manager has done with the panel
  QTimer moved_;  ///< runs while the list at the bottom has just moved
};

}  // namespace plim_host
