#include "plim-host/Windows/ReviewWindows.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int margin = 24;
constexpr int spacing = 18;
constexpr int codePoints = 34;

QLabel* largeCode(const std::string& code) {
  QLabel* large = label(code);
  QFont font = large->font();
  font.setPointSize(codePoints);
  font.setWeight(QFont::DemiBold);
  large->setFont(font);
  large->setAlignment(Qt::AlignCenter);
  return large;
}

QDialog* dialog(const ReviewAlert& alert) {
  auto* dialog = new QDialog;
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle(QString::fromStdString(alert.title));
  dialog->setWindowModality(Qt::ApplicationModal);

  auto* buttons = new QDialogButtonBox;
  buttons->addButton(QString::fromStdString(alert.close), QDialogButtonBox::AcceptRole)->setFocus();
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);

  auto* column = new QVBoxLayout(dialog);
  column->setSizeConstraint(QLayout::SetFixedSize);
  column->setContentsMargins(margin, margin, margin, margin);
  column->setSpacing(spacing);
  column->addWidget(paragraph(alert.text));
  if (!alert.code.empty()) column->addWidget(largeCode(alert.code));
  column->addWidget(buttons);
  return dialog;
}

}  // namespace

void ReviewWindows::show(const ReviewAlert& alert) {
  later(this, [this, alert] { open(alert); });
}

void ReviewWindows::closeCode() {
  later(this, [this] { delete code_; });
}

void ReviewWindows::open(const ReviewAlert& alert) {
  QDialog* shown = dialog(alert);
  if (!alert.code.empty()) {
    delete code_;
    code_ = shown;
  }
  bringToFront(*shown);
}

}  // namespace plim_host
