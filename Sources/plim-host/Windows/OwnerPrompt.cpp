#include "plim-host/Windows/OwnerPrompt.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTimer>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int longestRest = 1500;  // milliseconds without a key, after which the person has ended typing

/// A window that comes up while the person types is not to get the rest of the password, nor is one to which the second
/// press of a double click went, as the browser. Where they go themselves, by a click or by keys such as Alt and Tab,
/// the keyboard goes with them.
class KeepsKeys : public QObject {
 public:
  KeepsKeys(QDialog& dialog, QLineEdit& field) : QObject(&dialog) {
    rest_.setSingleShot(true);
    connect(&field, &QLineEdit::textEdited, this, [this] { begin(longestRest); });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this, &dialog](QWindow* now) {
      if (now && !std::exchange(came_, true)) return begin(QApplication::doubleClickInterval());
      const bool isThere = (QCursor::pos() - pointer_).manhattanLength() < QApplication::startDragDistance();
      if (!now && rest_.isActive() && isThere && dialog.isVisible()) bringToFront(dialog);
    });
    field.installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Alt || key == Qt::Key_Meta) rest_.stop();
    return false;
  }

 private:
  void begin(int time) {
    pointer_ = QCursor::pos();
    rest_.start(time);
  }

  QTimer rest_;  // runs while the person types, or may still be pressing what had them asked
  QPoint pointer_;
  bool came_ = false;  // the keyboard
};

/// Answers once, and is gone then.
QDialog* passwordDialog(const OwnerQuestion& question, const OwnerWindows::Answer& answer) {
  auto* dialog = new QDialog;
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  hideFromPictures(*dialog);
  dialog->setWindowTitle(toQt(question.title));
  dialog->setWindowFlag(Qt::WindowStaysOnTopHint);
  auto* content = column(dialog, 24, 12);
  content->setSizeConstraint(QLayout::SetFixedSize);
  auto* head = new QHBoxLayout;
  head->setSpacing(12);
  auto* lock = new QLabel;
  lock->setPixmap(symbol("lock", 24, Shade::mint));
  head->addWidget(lock, 0, Qt::AlignTop);
  QLabel* reason = paragraph(question.reason);
  setType(*reason, {.pixels = 15, .weight = QFont::DemiBold});
  reason->setFixedHeight(std::max(reason->heightForWidth(reason->width()), 24));
  head->addWidget(reason);
  content->addLayout(head);
  auto* field = new QLineEdit;
  field->setEchoMode(QLineEdit::Password);
  field->setAccessibleName(toQt(question.password));
  field->setPlaceholderText(field->accessibleName());
  content->addWidget(field);
  if (!question.problem.empty()) {
    QLabel* problem = paragraph(question.problem);
    setType(*problem, {.color = Shade::amber});
    content->addWidget(problem);
  }
  addButtons(
      *content, question.yes, [dialog] { dialog->accept(); }, question.no, [dialog] { dialog->reject(); });
  QObject::connect(dialog, &QDialog::finished, [field, answer](int result) {
    const bool given = result == QDialog::Accepted;
    answer(given ? std::optional(field->text().toStdString()) : std::nullopt);
    field->clear();
  });
  field->setFocus();
  new KeepsKeys(*dialog, *field);
  return dialog;
}

}  // namespace

void OwnerPrompt::askPassword(const OwnerQuestion& question, Answer answer) {
  later(this, [this, question, answer = std::move(answer)] {
    asking_ = passwordDialog(question, answer);
    bringToFront(*asking_);
    // The second press of a double click gives the keyboard back to the window with the button.
    QTimer::singleShot(QApplication::doubleClickInterval(), asking_, [asking = asking_.data()] {
      if (QApplication::activeWindow() && !asking->isActiveWindow()) bringToFront(*asking);
    });
  });
}

void OwnerPrompt::closePassword() {
  later(this, [this] {
    if (asking_) asking_->reject();
  });
}

void OwnerPrompt::alert(const std::string& message, const std::string& details) {
  later(this, [=] { ask(nullptr, {.text = message, .details = details, .yes = "OK"}, {}); });
}

}  // namespace plim_host
