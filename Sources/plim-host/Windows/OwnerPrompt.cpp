#include "plim-host/Windows/OwnerPrompt.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QVBoxLayout>

#include "plim-host/Windows/Texts.h"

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

void front(QWidget& window) {
  window.show();
  window.raise();
  window.activateWindow();
}

}  // namespace

void OwnerPrompt::askPassword(const std::string& reason, Answer answer) {
  closePassword();
  QMetaObject::invokeMethod(
      this,
      [this, reason, answer = std::move(answer)] {
        asking_ = passwordDialog(reason, answer);
        front(*asking_);
      },
      Qt::QueuedConnection);
}

void OwnerPrompt::closePassword() {
  QMetaObject::invokeMethod(
      this,
      [this] {
        if (asking_) asking_->reject();
      },
      Qt::QueuedConnection);
}

void OwnerPrompt::alert(const std::string& message, const std::string& details) {
  QMetaObject::invokeMethod(
      this,
      [=] {
        auto* box = new QMessageBox(QMessageBox::Warning, "plim", QString::fromStdString(message));
        box->setTextFormat(Qt::PlainText);
        box->setInformativeText(QString::fromStdString(details));
        box->setAttribute(Qt::WA_DeleteOnClose);
        front(*box);
      },
      Qt::QueuedConnection);
}

}  // namespace plim_host
