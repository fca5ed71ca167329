#include "plim-host/Windows/Look/Questions.h"

#include <QDialog>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {

void ask(QWidget* over, const Question& question, std::function<void()> confirmed) {
  auto* dialog = new QDialog(over);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  // What keeps a window out of pictures is its title.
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

  auto* buttons = new QHBoxLayout;
  buttons->addStretch();
  using Kind = MacActionStyle::Kind;
  MacActionStyle* no = nullptr;
  if (!question.no.empty())
    buttons->addWidget(no = new MacActionStyle(question.no, Kind::secondary, MacActionStyle::Size::regular,
                                               [=] { dialog->reject(); }));
  auto* yes = new MacActionStyle(question.yes, question.dangerous ? Kind::secondary : Kind::primary,
                                 MacActionStyle::Size::regular, [=] { dialog->accept(); });
  buttons->addWidget(yes);
  content->addSpacing(4);
  content->addLayout(buttons);
  // Return must not do what cannot be undone.
  (question.dangerous && no ? no : yes)->setDefault(true);
  (question.dangerous && no ? no : yes)->setFocus();
  if (confirmed) QObject::connect(dialog, &QDialog::accepted, dialog, std::move(confirmed));
  bringToFront(*dialog);
}

}  // namespace plim_host
