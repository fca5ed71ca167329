#include "plim-host/Windows/Look/Spoken.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QTimer>
#include <map>

#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr const char* ownWord = "plim.word";

bool isControl(const QWidget& widget) {
  return qobject_cast<const QAbstractButton*>(&widget) || qobject_cast<const QLineEdit*>(&widget) ||
         qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QPlainTextEdit*>(&widget);
}

QString wordOf(const QWidget& control) {
  if (const QVariant kept = control.property(ownWord); kept.isValid()) return kept.toString();
  const auto* button = qobject_cast<const QAbstractButton*>(&control);
  return control.accessibleName().isEmpty() && button ? button->text() : control.accessibleName();
}

using Makers = std::map<const QObject*, std::function<QAccessibleInterface*()>>;
Makers& makers() {
  static Makers all;
  return all;
}

QAccessibleInterface* madeFor(const QString&, QObject* object) {
  if (const auto found = makers().find(object); found != makers().end()) return found->second();
  // Qt's own crashes when it is asked for a part that has gone, as a scroll bar.
  auto* area = qobject_cast<QScrollArea*>(object);
  return area ? new QAccessibleWidget(area) : nullptr;
}

}  // namespace

void beginSpeaking() { QAccessible::installFactory(madeFor); }

void nameControls(QWidget& row, const std::vector<std::string>& about, const std::string& explained) {
  for (QWidget* each : row.findChildren<QWidget*>()) {
    if (!isControl(*each)) continue;
    const QString own = wordOf(*each);
    each->setProperty(ownWord, own);
    QStringList words;
    for (const std::string& word : about) words.append(toQt(word));
    words.append(own);
    words.removeAll(QString());
    words.removeDuplicates();
    each->setAccessibleName(words.join(": "));
    if (each->accessibleDescription().isEmpty()) each->setAccessibleDescription(toQt(explained));
  }
}

void readWhenShown(QWidget& notice) {
  class Notice : public QAccessibleWidget {
   public:
    explicit Notice(QWidget* notice) : QAccessibleWidget(notice, QAccessible::Notification) {}
    QString text(QAccessible::Text kind) const override {
      const auto* label = qobject_cast<const QLabel*>(widget());
      return kind == QAccessible::Name && label ? label->text() : QAccessibleWidget::text(kind);
    }
  };
  speakAs(notice, [&notice] { return new Notice(&notice); });
}

void readOut(QWidget& widget, const std::vector<std::string>& texts) {
  QStringList all;
  for (const std::string& each : texts) all.append(toQt(each));
  all.removeAll(QString());
  speakAs(widget, [&widget] { return new QAccessibleWidget(&widget, QAccessible::StaticText); });
  widget.setFocusPolicy(Qt::TabFocus);
  widget.setAccessibleName(all.join(": "));
}

void tellRow(QAbstractItemView& list) {
  constexpr int untilListIsTold = 100;  // ms
  QTimer::singleShot(untilListIsTold, &list, [&list] {
    if (!list.hasFocus()) return;
    const QSignalBlocker quietly(list);
    const QModelIndex at = list.currentIndex();
    list.selectionModel()->setCurrentIndex(QModelIndex(), QItemSelectionModel::NoUpdate);
    list.selectionModel()->setCurrentIndex(at, QItemSelectionModel::NoUpdate);
  });
}

void speakAs(QWidget& widget, std::function<QAccessibleInterface*()> made) {
  // What was told of it before was made without asking.
  QAccessibleInterface* before = QAccessible::queryAccessibleInterface(&widget);
  if (before) QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(before));
  makers()[&widget] = std::move(made);
  QObject::connect(&widget, &QObject::destroyed, [](const QObject* gone) { makers().erase(gone); });
}

}  // namespace plim_host
