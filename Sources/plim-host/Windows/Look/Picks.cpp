#include "plim-host/Windows/Look/Picks.h"

#include <QSignalBlocker>

namespace plim_host {

void onPick(QAbstractButton& button, std::function<void()> picked) {
  // Programs that read the screen turn such a button over without a click.
  QObject::connect(&button, &QAbstractButton::toggled, &button, [&button, picked = std::move(picked)](bool now) {
    showChosen(button, !now);
    picked();
  });
}

void showChosen(QAbstractButton& button, bool chosen) {
  const QSignalBlocker quietly(button);
  button.setChecked(chosen);
}

void pressWhole(QAbstractButton& button) {
  for (QWidget* each : button.findChildren<QWidget*>()) {
    each->setAttribute(Qt::WA_TransparentForMouseEvents);
    each->setFocusPolicy(Qt::NoFocus);
  }
}

}  // namespace plim_host
