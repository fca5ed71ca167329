#include "plim-host/Windows/OwnerPrompt.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTimer>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int longestRest = 1500;  // milliseconds without a key, after which the person has ended typing

/// A window that comes up while the person types is not to get the rest of the password, nor is one to which the second
/// press of a double click went, as the browser. Where they go themselves, by a click or by keys such as Alt and Tab,
/// the keyboard goes with them.
class KeepsKeys : public QObject {
 public:
  KeepsKeys(QDialog& dialog, QLineEdit& field) : QObject(&dialog) {
    rest_.setSingleShot(true);
    connect(&field, &QLineEdit::textEdited, this, [this] { begin(longestRest); });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this, &dialog](QWindow* now) {
      if (now && !std::exchange(came_, true)) return begin(QApplication::doubleClickInterval());
      const bool isThere = (QCursor::pos() - pointer_).manhattanLength() < QApplication::startDragDistance();
      if (!now && rest_.isActive() && isThere && dialog.isVisible()) bringToFront(dialog);
    });
    field.installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Alt || key == Qt::Key_Meta) rest_.stop();
    return false;
  }

 private:
  void begin(int time) {
    pointer_ = QCursor::pos();
    rest_.start(time);
  }

  QTimer rest_;  // runs while the person types, or may still be pressing what had them asked
  QPoint pointer_;
  bool came_ = false;  // the keyboard
};

}  // namespace

class PasswordDialog : public QDialog {
 public:
  explicit PasswordDialog(const OwnerQuestion& question) {
    setAttribute(Qt::WA_DeleteOnClose);
    hideFromPictures(*this);
    setWindowTitle(toQt(question.title));
    setWindowFlag(Qt::WindowStaysOnTopHint);
    auto* content = column(this, 24, 12);
    content->setSizeConstraint(QLayout::SetFixedSize);
    auto* head = new QHBoxLayout;
    head->setSpacing(12);
    auto* lock = new QLabel;
    lock->setPixmap(symbol("lock", 24, Shade::mint));
    head->addWidget(lock, 0, Qt::AlignTop);
    QLabel* reason = paragraph(question.reason);
    setType(*reason, {.pixels = 15, .weight = QFont::DemiBold});
    reason->setFixedHeight(std::max(reason->heightForWidth(reason->width()), 24));
    head->addWidget(reason);
    content->addLayout(head);
    keepPassword(*field_);
    field_->setAccessibleName(toQt(question.password));
    field_->setPlaceholderText(field_->accessibleName());
    content->addWidget(field_);
    setType(*said_, {.color = Shade::amber});
    readWhenShown(*said_);
    content->addWidget(said_);
    addButtons(
        *content, question.yes, [this] { accept(); }, question.no, [this] { reject(); });
    field_->setFocus();
    new KeepsKeys(*this, *field_);
  }

  void ask(const OwnerQuestion& question, OwnerWindows::Answer answer) {
    answer_ = std::move(answer);
    checking_ = question.checking;
    tell(question.problem);
    if (typed_) give();
  }

  /// What is typed while the last password is checked is the next one.
  void accept() override {
    if (field_->text().isEmpty()) return;
    typed_ = field_->text().toStdString();
    field_->clear();
    if (answer_) give();
  }
  void reject() override {
    if (answer_) std::exchange(answer_, nullptr)(std::nullopt);
    field_->clear();
    QDialog::reject();
  }

 private:
  void give() {
    tell(checking_);
    std::exchange(answer_, nullptr)(std::exchange(typed_, std::nullopt));
  }
  void tell(const std::string& text) {
    said_->hide();  // a new text is read out as well
    setParagraph(*said_, text);
    said_->setVisible(!text.empty());
  }

  QLineEdit* const field_ = new QLineEdit;
  QLabel* const said_ = paragraph("");
  OwnerWindows::Answer answer_;  // none while a password is checked
  std::optional<std::string> typed_;
  std::string checking_;
};

void OwnerPrompt::askPassword(const OwnerQuestion& question, Answer answer) {
  later(this, [this, question, answer = std::move(answer)]() mutable {
    if (std::exchange(isAsking_, true)) {
      if (!asking_ || !asking_->isVisible()) return answer(std::nullopt);
      return asking_->ask(question, std::move(answer));
    }
    asking_ = new PasswordDialog(question);
    asking_->ask(question, std::move(answer));
    bringToFront(*asking_);
    // The second press of a double click gives the keyboard back to the window with the button.
    QTimer::singleShot(QApplication::doubleClickInterval(), asking_, [asking = asking_.data()] {
      if (QApplication::activeWindow() && !asking->isActiveWindow()) bringToFront(*asking);
    });
  });
}

void OwnerPrompt::closePassword() {
  later(this, [this] {
    isAsking_ = false;
    if (asking_) asking_->reject();
  });
}

void OwnerPrompt::alert(const std::string& message, const std::string& details) {
  later(this, [=] { ask(nullptr, {.text = message, .details = details, .yes = "OK"}, {}); });
}

}  // namespace plim_host
