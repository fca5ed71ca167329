#include "plim-host/Windows/Vault/RevealDialog.h"

#include <QDialog>

#include "PlimHost/VaultDesk/VaultWindows.h"
#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int labelWidth = 72, valueWidth = 280, pageWidth = 468;
constexpr int besideParts = 180;  // what else there is between the edges of the dialog

QLayout* rowOf(const RevealedItem::Part& part, const RevealedItem& item) {
  auto* line = new QHBoxLayout;
  line->setSpacing(10);
  QLabel* name = label(part.label, {.color = Shade::secondary});
  name->setFixedWidth(labelWidth);
  line->addWidget(name);
  auto* value = new SecretText(part.value, item.clears);
  value->setFixedWidth(valueWidth);
  value->setAccessibleName(toQt(part.label));
  value->setAccessibleDescription(toQt(item.unheard));
  line->addWidget(value);
  auto* copy = new MacActionStyle(item.copy, MacActionStyle::Kind::secondary, MacActionStyle::Size::small);
  copy->setAccessibleName(toQt(item.copy + " " + part.label));
  const std::string heard = item.copied + " " + part.label;
  QObject::connect(copy, &QPushButton::clicked, copy, [copy, value, heard, clears = item.clears, copied = item.copied] {
    copySecret(value->text().toStdString(), clears);
    copy->setText(toQt(copied));
    copy->setAccessibleName(toQt(heard));
    copy->updateGeometry();
  });
  line->addWidget(copy);
  return line;
}

}  // namespace

QDialog* revealDialog(const RevealedItem& item) {
  auto* dialog = new QDialog;
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  hideFromPictures(*dialog);
  dialog->setWindowTitle(toQt(item.window));
  dialog->setWindowFlag(Qt::WindowStaysOnTopHint);
  auto* content = column(dialog, 24, 12);
  content->setSizeConstraint(QLayout::SetFixedSize);

  content->addLayout(heading("lock", item.name));
  content->addWidget(paragraph(item.said));
  auto* parts = new QWidget;
  auto* rows = column(parts, 0, 12);
  for (const RevealedItem::Part& each : item.parts) rows->addLayout(rowOf(each, item));
  auto* page = new FittedPage(parts, pageWidth);
  content->addWidget(page);

  auto* bottom = new QHBoxLayout;
  bottom->addStretch();
  auto* close = new MacActionStyle(item.close, MacActionStyle::Kind::primary, MacActionStyle::Size::regular,
                                   [dialog] { dialog->accept(); });
  close->setDefault(true);
  bottom->addWidget(close);
  content->addLayout(bottom);
  page->fit(besideParts);
  close->setFocus();
  QObject::connect(dialog, &QDialog::finished, dialog, [dialog] {
    for (auto* value : dialog->findChildren<QLineEdit*>()) value->clear();
  });
  return dialog;
}

}  // namespace plim_host
