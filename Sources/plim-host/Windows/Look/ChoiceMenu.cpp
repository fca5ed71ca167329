#include "plim-host/Windows/Look/ChoiceMenu.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QPainter>
#include <QWheelEvent>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

/// Qt takes what is chosen for the name on X11, and leaves what the menu is for to a label beside it, which readers of
/// the screen say instead.
class SpokenMenu : public QAccessibleWidget {
 public:
  explicit SpokenMenu(ChoiceMenu* menu) : QAccessibleWidget(menu, QAccessible::ComboBox), menu_(*menu) {}

  QString text(QAccessible::Text kind) const override {
    if (kind == QAccessible::Value) return menu_.currentText();
    if (kind != QAccessible::Name) return QAccessibleWidget::text(kind);
    return menu_.accessibleName() + ": " + menu_.currentText();
  }
  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    state.expandable = state.hasPopup = true;
    state.expanded = menu_.view()->isVisible();
    return state;
  }
  QStringList actionNames() const override { return QStringList(showMenuAction()) + QAccessibleWidget::actionNames(); }
  void doAction(const QString& name) override {
    if (name != showMenuAction()) return QAccessibleWidget::doAction(name);
    later(&menu_, [&menu = menu_] { menu.showPopup(); });
  }

 private:
  ChoiceMenu& menu_;
};

}  // namespace

ChoiceMenu::ChoiceMenu(const std::string& name) {
  speakAs(*this, [this] { return new SpokenMenu(this); });
  setAccessibleName(toQt(name));
}

void ChoiceMenu::keyPressEvent(QKeyEvent* event) {
  constexpr int moves[] = {Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Home, Qt::Key_End};
  const bool isLetter = !event->text().trimmed().isEmpty() && event->text().front().isPrint();
  if (!isLetter && std::ranges::find(moves, event->key()) == std::end(moves)) return QComboBox::keyPressEvent(event);
  showPopup();
  tellRow(*view());
  if (isLetter) QApplication::sendEvent(view(), event);
}

void ChoiceMenu::wheelEvent(QWheelEvent* event) { event->ignore(); }

void ChoiceMenu::paintEvent(QPaintEvent* event) {
  constexpr int side = 14;
  QComboBox::paintEvent(event);
  // The style sheet can only show a picture that lies in a file.
  QPainter(this).drawPixmap(width() - side - 8, (height() - side) / 2, symbol("chevron-down", side, Shade::secondary));
}

}  // namespace plim_host
