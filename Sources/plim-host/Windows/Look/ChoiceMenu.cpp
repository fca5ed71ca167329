#include "plim-host/Windows/Look/ChoiceMenu.h"

#include <QPainter>
#include <QWheelEvent>

#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Symbols.h"

namespace plim_host {

ChoiceMenu::ChoiceMenu(const std::string& name) : label_(new QLabel(QString::fromStdString(name), this)) {
  label_->setBuddy(this);
  label_->hide();
}

/// Programs that read the screen take what is chosen for its name, and look for a label beside it.
bool ChoiceMenu::event(QEvent* event) {
  if (event->type() == QEvent::ParentChange && label_ && parentWidget()) label_->setParent(parentWidget());
  return QComboBox::event(event);
}

void ChoiceMenu::wheelEvent(QWheelEvent* event) { event->ignore(); }

void ChoiceMenu::paintEvent(QPaintEvent* event) {
  constexpr int side = 14;
  QComboBox::paintEvent(event);
  // The style sheet can only show a picture that lies in a file.
  QPainter(this).drawPixmap(width() - side - 8, (height() - side) / 2, symbol("chevron-down", side, Shade::secondary));
}

}  // namespace plim_host
