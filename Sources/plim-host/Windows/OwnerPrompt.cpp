#include "plim-host/Windows/OwnerPrompt.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QVBoxLayout>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

/// Answers once, and is gone then.
QDialog* passwordDialog(const std::string& reason, const OwnerWindows::Answer& answer) {
  auto* dialog = new QDialog;
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle("plim");
  dialog->setWindowFlag(Qt::WindowStaysOnTopHint);
  auto* field = new QLineEdit;
  field->setEchoMode(QLineEdit::Password);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  QObject::connect(dialog, &QDialog::finished, [field, answer](int result) {
    const bool given = result == QDialog::Accepted;
    answer(given ? std::optional(field->text().toStdString()) : std::nullopt);
    field->clear();
  });
  auto* column = new QVBoxLayout(dialog);
  column->addWidget(paragraph(reason));
  column->addWidget(field);
  column->addWidget(buttons);
  field->setFocus();
  return dialog;
}

}  // namespace

void OwnerPrompt::askPassword(const std::string& reason, Answer answer) {
  closePassword();
  later(this, [this, reason, answer = std::move(answer)] {
    asking_ = passwordDialog(reason, answer);
    bringToFront(*asking_);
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
