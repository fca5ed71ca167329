#include "plim-host/Windows/Look/WholeControl.h"

#include <QCheckBox>

#include "plim-host/Windows/Look/Spoken.h"

namespace plim_host {
namespace {

/// A button that shows whether it is chosen.
class WholeControl : public QAccessibleWidget {
 public:
  explicit WholeControl(QAbstractButton* button)
      : QAccessibleWidget(button, qobject_cast<QCheckBox*>(button) ? QAccessible::CheckBox : QAccessible::RadioButton),
        button_(*button) {}

  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    state.checkable = true;
    state.checked = button_.isChecked();
    return state;
  }
  QStringList actionNames() const override {
    QStringList names = QAccessibleWidget::actionNames();
    if (button_.isEnabled()) names.prepend(toggleAction());
    return names;
  }
  void doAction(const QString& name) override {
    if (name != toggleAction()) return QAccessibleWidget::doAction(name);
    if (button_.isEnabled()) button_.toggle();
  }

 private:
  QAbstractButton& button_;
};

}  // namespace

void tellWhole(QAbstractButton& button) {
  speakAs(button, [&button] { return new WholeControl(&button); });
}

}  // namespace plim_host
