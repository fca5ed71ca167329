#include "plim-host/Windows/OwnerWindow.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace plim_host {
namespace {

constexpr int ownerTextWidth = 360;

QLabel* plain(const std::string& text) {
  auto* label = new QLabel(QString::fromStdString(text));
  label->setTextFormat(Qt::PlainText);  // names of vault items may hold anything
  label->setWordWrap(true);
  label->setFixedWidth(ownerTextWidth);
  return label;
}

}  // namespace

std::optional<std::string> askOwner(const OwnerQuestion& question) {
  QDialog dialog;
  dialog.setWindowTitle("plim");
  dialog.setWindowFlag(Qt::WindowStaysOnTopHint);
  auto* column = new QVBoxLayout(&dialog);
  column->setSizeConstraint(QLayout::SetFixedSize);
  column->setSpacing(14);
  column->setContentsMargins(22, 22, 22, 22);
  column->addWidget(plain(question.text));
  if (!question.details.empty()) column->addWidget(plain(question.details));

  auto* typed = new QLineEdit;
  typed->setEchoMode(QLineEdit::Password);
  typed->setVisible(question.password);
  column->addWidget(typed);

  auto* buttons = new QDialogButtonBox;
  buttons->addButton(QString::fromStdString(question.yes), QDialogButtonBox::AcceptRole);
  if (!question.no.empty()) buttons->addButton(QString::fromStdString(question.no), QDialogButtonBox::RejectRole);
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
  column->addWidget(buttons);

  typed->setFocus();
  if (dialog.exec() != QDialog::Accepted) return std::nullopt;
  return typed->text().toStdString();
}

}  // namespace plim_host
