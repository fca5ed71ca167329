#include "plim-host/Windows/Look/Questions.h"

#include <QDialog>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {

void ask(QWidget* over, const Question& question, std::function<void()> confirmed) {
  auto* dialog = new QDialog(over);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle(over ? over->window()->windowTitle() : QStringLiteral("plim"));
  if (over) {
    dialog->setWindowModality(Qt::WindowModal);
  } else {
    dialog->setWindowFlag(Qt::WindowStaysOnTopHint);
  }
  auto* content = column(dialog, 24, 12);
  content->setSizeConstraint(QLayout::SetFixedSize);
  QLabel* text = paragraph(question.text);
  setType(*text, {.pixels = 15, .weight = QFont::DemiBold});
  text->setFixedHeight(text->heightForWidth(text->width()));
  content->addWidget(text);
  if (!question.details.empty()) content->addWidget(paragraph(question.details));

  const DialogButtons buttons = addButtons(
      *content, question.yes, [=] { dialog->accept(); }, question.no, [=] { dialog->reject(); });
  MacActionStyle* first = buttons.yes;
  if (question.dangerous) {
    buttons.yes->setKind(MacActionStyle::Kind::secondary);
    if (buttons.no) first = buttons.no;  // Return must not do what cannot be undone
  }
  first->setDefault(true);
  first->setFocus();
  if (confirmed) QObject::connect(dialog, &QDialog::accepted, dialog, std::move(confirmed));
  bringToFront(*dialog);
}

void askToDiscard(QDialog& written, const Question& question, std::function<void()> left) {
  if (written.findChild<QDialog*>()) return;  // a key comes here twice, by the window's close as well
  ask(&written, question, std::move(left));
}

DialogButtons addButtons(QVBoxLayout& content, const std::string& yes, std::function<void()> done,
                         const std::string& no, std::function<void()> left) {
  using Style = MacActionStyle;
  auto* row = new QHBoxLayout;
  row->setSpacing(10);
  row->addStretch();
  DialogButtons buttons{new Style(yes, Style::Kind::primary, Style::Size::regular, std::move(done)), nullptr};
  if (!no.empty()) {
    buttons.no = new Style(no, Style::Kind::secondary, Style::Size::regular, std::move(left));
    row->addWidget(buttons.no);
  }
  row->addWidget(buttons.yes);
  buttons.yes->setDefault(true);
  content.addLayout(row);
  return buttons;
}

}  // namespace plim_host
