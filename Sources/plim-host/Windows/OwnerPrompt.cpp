#include "plim-host/Windows/OwnerPrompt.h"

#include <QApplication>
#include <QDialog>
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

/// A window that comes up while the person types is not to get the rest of the password.
void keepKeys(QDialog& dialog, QLineEdit& field) {
  auto* rest = new QTimer(&dialog);
  rest->setSingleShot(true);
  rest->setInterval(longestRest);
  QObject::connect(&field, &QLineEdit::textEdited, rest, qOverload<>(&QTimer::start));
  QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &dialog, [&dialog, rest](QWindow* now) {
    if (!now && rest->isActive() && dialog.isVisible()) bringToFront(dialog);
  });
}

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
  keepKeys(*dialog, *field);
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
