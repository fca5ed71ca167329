#include "plim-host/Windows/Look/Picks.h"

#include <QApplication>
#include <QProxyStyle>
#include <QSignalBlocker>
#include <QStyleFactory>
#include <QStyleOption>

namespace plim_host {
namespace {

/// Other styles take the small mark of a check box for all of it.
class WholeStyle : public QProxyStyle {
 public:
  WholeStyle() : QProxyStyle(QStyleFactory::create("Fusion")) { setParent(qApp); }
  QRect subElementRect(SubElement which, const QStyleOption* option, const QWidget* of) const override {
    const bool isWhole = which == SE_CheckBoxClickRect || which == SE_RadioButtonClickRect;
    return isWhole ? option->rect : QProxyStyle::subElementRect(which, option, of);
  }
};

}  // namespace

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
  static auto* style = new WholeStyle;
  button.setStyle(style);
  for (QWidget* each : button.findChildren<QWidget*>()) {
    each->setAttribute(Qt::WA_TransparentForMouseEvents);
    each->setFocusPolicy(Qt::NoFocus);
  }
}

}  // namespace plim_host
