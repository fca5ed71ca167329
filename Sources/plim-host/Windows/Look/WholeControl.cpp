#include "plim-host/Windows/Look/WholeControl.h"

#include <QAccessibleWidget>
#include <QCheckBox>

namespace plim_host {
namespace {

constexpr const char* wholeMark = "plim.whole";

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

QAccessibleInterface* wholeOf(const QString&, QObject* object) {
  const bool isWhole = object->isWidgetType() && object->property(wholeMark).toBool();
  return isWhole ? new WholeControl(static_cast<QAbstractButton*>(object)) : nullptr;
}

}  // namespace

void tellWhole(QAbstractButton& button) {
  static const bool installed = [] {
    QAccessible::installFactory(wholeOf);
    return true;
  }();
  button.setProperty(wholeMark, installed);
}

}  // namespace plim_host
