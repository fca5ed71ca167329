#include "plim-host/Windows/ReviewWindows.h"

#include <QDialog>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

/// With a button `yes` it is a question, and that button accepts it.
QDialog* dialog(const ReviewAlert& alert, const std::string& yes = {}) {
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
                                   [=] { dialog->reject(); });
  auto* buttons = new QHBoxLayout;
  items->addLayout(buttons);
  buttons->addStretch();
  buttons->addWidget(close);
  if (!yes.empty()) {
    buttons->addWidget(new MacActionStyle(yes, MacActionStyle::Kind::primary, MacActionStyle::Size::regular,
                                          [=] { dialog->accept(); }));
  }
  close->setFocus();
  return dialog;
}

}  // namespace

void ReviewWindows::show(const ReviewAlert& alert) {
  later(this, [this, alert] {
    QDialog* shown = dialog(alert);
    if (!alert.code.empty()) takeCodesPlace(shown);
    bringToFront(*shown);
  });
}

void ReviewWindows::ask(const ReviewAlert& question, const std::string& yes, std::function<void(bool)> answered) {
  later(this, [this, question, yes, answered = std::move(answered)] {
    QDialog* shown = dialog(question, yes);
    connect(shown, &QDialog::finished, this, [answered](int result) { answered(result == QDialog::Accepted); });
    takeCodesPlace(shown);
    bringToFront(*shown);
  });
}

void ReviewWindows::closeCode() {
  later(this, [this] { delete code_; });
}

void ReviewWindows::takeCodesPlace(QDialog* shown) {
  delete code_;
  code_ = shown;
}

}  // namespace plim_host
