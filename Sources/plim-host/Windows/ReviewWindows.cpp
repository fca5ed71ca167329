#include "plim-host/Windows/ReviewWindows.h"

#include <QDialog>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

QDialog* dialog(const ReviewAlert& alert) {
  auto* dialog = new QDialog;
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle(QString::fromStdString(alert.title));
  auto* items = column(dialog, 24, 18);
  items->setSizeConstraint(QLayout::SetFixedSize);
  items->addWidget(paragraph(alert.text));
  if (!alert.code.empty()) {
    items->addWidget(label(alert.code, {.pixels = 44, .weight = QFont::DemiBold, .fixed = true}), 0, Qt::AlignCenter);
  }
  auto* close = new MacActionStyle(alert.close, MacActionStyle::Kind::secondary, MacActionStyle::Size::regular,
                                   [=] { dialog->accept(); });
  items->addWidget(close, 0, Qt::AlignRight);
  close->setFocus();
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
