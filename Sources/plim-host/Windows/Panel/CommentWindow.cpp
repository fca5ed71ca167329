#include "plim-host/Windows/Panel/CommentWindow.h"

#include <QDialog>
#include <QKeyEvent>
#include <QPlainTextEdit>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Texts.h"
#include "plim-host/Windows/Panel/PinPicker.h"

namespace plim_host {
namespace {

/// Return is done; with Shift it begins a line.
class CommentField : public QPlainTextEdit {
 public:
  explicit CommentField(QDialog& dialog) : dialog_(dialog) { setTabChangesFocus(true); }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && !(event->modifiers() & Qt::ShiftModifier)) return dialog_.accept();
    QPlainTextEdit::keyPressEvent(event);
  }

 private:
  QDialog& dialog_;
};

class CommentDialog : public QDialog {
 public:
  explicit CommentDialog(CommentWindows::Question question) : question_(std::move(question)) {}

 private:
  /// What was written is not lost with a key.
  void reject() override {
    if (findChild<QPlainTextEdit*>()->toPlainText().trimmed().isEmpty()) return QDialog::reject();
    askToDiscard(*this, {.text = question_.discard, .yes = question_.drop, .no = question_.goOn, .dangerous = true},
                 [this] { QDialog::reject(); });
  }

  const CommentWindows::Question question_;
};

QDialog* dialog(const CommentWindows::Question& question, const std::function<void(const std::string&)>& kept) {
  QDialog* dialog = new CommentDialog(question);
  hideFromPictures(*dialog);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowFlag(Qt::WindowStaysOnTopHint);
  dialog->setWindowTitle(QString::fromStdString(question.title));
  auto* items = column(dialog, 24, 12);
  items->setSizeConstraint(QLayout::SetFixedSize);
  items->addWidget(label(question.title, {.pixels = 15, .weight = QFont::DemiBold}));
  auto* about = paragraph(" ");
  about->setObjectName("about");
  items->addWidget(about);

  auto* field = new CommentField(*dialog);
  field->setFixedSize(380, 72);
  field->setPlaceholderText(QString::fromStdString(question.hint));
  field->setAccessibleName(QString::fromStdString(question.hint));
  items->addWidget(field);

  addButtons(
      *items, question.keep, [=] { dialog->accept(); }, question.cancel, [=] { dialog->reject(); });
  QObject::connect(dialog, &QDialog::accepted, field, [=] { kept(field->toPlainText().toStdString()); });
  field->setFocus();
  return dialog;
}

void tell(QDialog& dialog, const std::string& about) {
  dialog.setWindowRole("");  // pictures may show it now
  setParagraph(*dialog.findChild<QLabel*>("about"), about.empty() ? " " : about);
  dialog.findChild<QPlainTextEdit*>()->setAccessibleDescription(toQt(about));
}

}  // namespace

CommentWindow::~CommentWindow() { delete picker_; }

void CommentWindow::pick(Pick pick) {
  later(this, [this, pick = std::move(pick)] {
    if (picker_) picker_->finish(std::nullopt);
    picker_ = new PinPicker(pick);
  });
}

CommentWindows::About CommentWindow::ask(const Question& question, std::function<void(const std::string&)> kept) {
  const auto made = std::make_shared<QPointer<QDialog>>();
  later(this, [=, this, kept = std::move(kept)] {
    *made = dialog(question, kept);
    bringToFront(**made);
    if (picker_) picker_->giveKeys(**made, *(*made)->findChild<QPlainTextEdit*>());
  });
  return [=, this](const std::string& text) {
    later(this, [=] {
      if (*made) tell(**made, text);
    });
  };
}

}  // namespace plim_host
