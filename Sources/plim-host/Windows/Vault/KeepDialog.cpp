#include "plim-host/Windows/Vault/KeepDialog.h"

#include <QGridLayout>
#include <QLineEdit>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using Typed = KeepTyped::Kind;
constexpr int fieldWidth = 300, noteHeight = 80;
constexpr int aroundFields = 260, scrollBar = 12;  // what else the dialog and the screen need

constexpr int hintPixels = 11;

QLabel* hint() {
  QLabel* made = wrapped("", {.pixels = hintPixels, .color = Shade::secondary});
  made->setFixedWidth(fieldWidth);
  return made;
}

/// Beside the field, and to those who hear it.
void say(QLabel& label, QWidget& field, const KeepForm::Hint& hint) {
  field.setAccessibleDescription(toQt(hint.text));
  setType(label, {.pixels = hintPixels, .color = hint.isFault ? Shade::amber : Shade::secondary});
  label.setText(toQt(hint.text));
}

}  // namespace

KeepDialog::KeepDialog(std::shared_ptr<const KeepForm> form) : form_(std::move(form)), chosen_(form_->first.kind) {
  setAttribute(Qt::WA_DeleteOnClose);
  hideFromPictures(*this);
  setWindowTitle(toQt(form_->text("plim 금고")));
  const KeepTyped& first = form_->first;
  kind_ = new Segments(form_->text("종류"), {form_->text("값"), form_->text("로그인"), form_->text("메모")},
                       int(chosen_), [this](int kind) {
                         chosen_ = Typed(kind);
                         kind_->choose(kind);
                         follow();
                       });
  kind_->setFixedWidth(fieldWidth);
  name_ = field(first.name, "github-token", false);
  account_ = field(first.account, "me@example.com", false);
  value_ = field("", "붙여넣거나 입력", true);
  sites_ = field(first.sites, "example.com, example.org", false);
  oneTime_ = field("", "otpauth:// 주소나 비밀 (선택)", true);
  thisHostOnly_ = box("이 주소만");
  if (!first.thisHostOnly) {
    thisHostOnly_->setTristate(true);
    thisHostOnly_->setCheckState(Qt::PartiallyChecked);
  } else {
    thisHostOnly_->setChecked(*first.thisHostOnly);
  }
  dropsOneTime_ = box("2FA 비밀 지우기");
  dropsOneTime_->setVisible(form_->mayDropOneTime);
  note_ = new QPlainTextEdit;
  keepSecret(*note_);
  note_->setFixedSize(fieldWidth, noteHeight);
  note_->setTabChangesFocus(true);
  note_->setPlainText(toQt(first.note));
  connect(note_, &QPlainTextEdit::textChanged, this, &KeepDialog::follow);

  auto* content = column(this, 24, 12);
  content->setSizeConstraint(QLayout::SetFixedSize);
  content->addLayout(heading("shield-check", form_->title));
  if (!form_->details.empty()) content->addWidget(paragraph(form_->details));
  fields_ = new QWidget;
  grid_ = new QGridLayout(fields_);
  grid_->setContentsMargins(0, 0, 0, 0);
  grid_->setVerticalSpacing(4);
  grid_->setHorizontalSpacing(12);
  layOut(*grid_);
  content->addWidget(page_ = new ScrollPage(fields_));

  problem_ = paragraph("");
  setType(*problem_, {.color = Shade::amber});
  readWhenShown(*problem_);
  problem_->hide();
  content->addWidget(problem_);
  const DialogButtons buttons = addButtons(
      *content, form_->button, [this] { keep(); }, form_->text("취소"), [this] { reject(); });
  keep_ = buttons.yes;
  cancel_ = buttons.no;

  kind_->setEnabled(form_->isNew);
  name_->setEnabled(form_->isNew);
  follow();
  if (form_->isNew) {
    name_->setFocus();
  } else if (chosen_ == Typed::note) {
    note_->setFocus();
  } else {
    account_->setFocus();
  }
}

/// As high as the fields, or as the screen has room.
void KeepDialog::fit() {
  grid_->activate();
  const QSize size = fields_->sizeHint();
  const int reason = problem_->isHidden() ? 0 : problem_->height();
  const int room = screen()->availableGeometry().height() - aroundFields - reason;
  page_->setFixedSize(size.width() + (size.height() > room ? scrollBar : 0), std::min(size.height(), room));
}

QLineEdit* KeepDialog::field(const std::string& text, const char* placeholder, bool isSecret) {
  auto* field = new QLineEdit;
  if (isSecret) keepPassword(*field);
  field->setFixedWidth(fieldWidth);
  field->setPlaceholderText(toQt(form_->text(placeholder)));
  field->setText(toQt(text));
  connect(field, &QLineEdit::textChanged, this, &KeepDialog::follow);
  return field;
}

QCheckBox* KeepDialog::box(const char* title) {
  QCheckBox* box = checkBox(form_->text(title));
  connect(box, &QCheckBox::stateChanged, this, &KeepDialog::follow);
  return box;
}

void KeepDialog::layOut(QGridLayout& grid) {
  const Kinds all = {Typed::value, Typed::login, Typed::note};
  int row = 0;
  Kinds kinds = all;
  auto add = [&](QWidget* control, const char* text = nullptr) {
    QLabel* name = plain(label(text ? form_->text(text) : "", {.color = Shade::secondary}));
    name->setBuddy(control);
    if (text) control->setAccessibleName(name->text());
    rows_.push_back({name, control, kinds, text && row > 0 ? row++ : -1});
    grid.addWidget(name, row, 0, Qt::AlignRight | (control == note_ ? Qt::AlignTop : Qt::AlignVCenter));
    grid.addWidget(control, row++, 1);
    return name;
  };
  add(kind_);
  add(name_, "이름");
  add(nameHint_ = hint());
  kinds = {Typed::login};
  add(account_, "아이디");
  kinds = {Typed::value, Typed::login};
  valueLabel_ = add(value_, "값");
  add(valueHint_ = hint());
  kinds = {Typed::login};
  add(sites_, "쓰는 사이트");
  add(thisHostOnly_);
  add(sitesHint_ = hint());
  add(oneTime_, "2FA 비밀");
  if (form_->mayDropOneTime) add(dropsOneTime_);
  add(oneTimeHint_ = hint());
  kinds = {Typed::note};
  add(note_, "메모");
}

KeepTyped KeepDialog::typed() const {
  auto text = [](const QLineEdit* field) { return field->text().toStdString(); };
  const Qt::CheckState only = thisHostOnly_->checkState();
  return {.kind = chosen_,
          .name = text(name_),
          .account = text(account_),
          .value = text(value_),
          .sites = text(sites_),
          .oneTime = text(oneTime_),
          .note = note_->toPlainText().toStdString(),
          .thisHostOnly = only == Qt::PartiallyChecked ? std::nullopt : std::optional(only == Qt::Checked),
          .dropsOneTime = dropsOneTime_->isChecked()};
}

/// Shows the fields of the chosen kind. Each says at once whether it is right.
void KeepDialog::follow() {
  if (!keep_) return;     // it is being made
  constexpr int gap = 8;  // above what belongs to another field
  for (const Row& each : rows_) {
    const bool isShown = each.kinds.contains(chosen_);
    each.label->setVisible(isShown);
    each.control->setVisible(isShown);
    if (each.gap >= 0) grid_->setRowMinimumHeight(each.gap, isShown ? gap : 0);
  }
  oneTime_->setEnabled(!dropsOneTime_->isChecked());
  valueLabel_->setText(toQt(form_->text(chosen_ == Typed::login ? "암호" : "값")));
  value_->setAccessibleName(valueLabel_->text());
  const KeepForm::Hints hints = form_->hints(typed());
  say(*nameHint_, *name_, hints.name);
  say(*valueHint_, *value_, hints.value);
  say(*sitesHint_, *sites_, hints.sites);
  say(*oneTimeHint_, *oneTime_, hints.oneTime);
  keep_->setEnabled(hints.isReady && !isSent_);
  fit();
}

void KeepDialog::keep() {
  const VaultCommand keeping = form_->keeping(typed());
  if (!keeping.question) return send(keeping);
  const VaultCommand::Question& question = *keeping.question;
  plim_host::ask(this, {.text = question.text, .yes = question.yes, .no = form_->text("취소"), .dangerous = true},
                 [this, keeping] { send(keeping); });
}

/// What was typed stays until the host has kept it.
void KeepDialog::send(const VaultCommand& keeping) {
  wait(true);
  problem_->hide();
  keeping.run(hear(this, [this](const Outcome& outcome) {
    if (outcome.isDone && outcome.said.empty()) return accept();
    if (outcome.isDone) {  // it is kept, and they have to know how
      keep_->hide();
      cancel_->setText(toQt(form_->text("닫기")));
    } else {
      wait(false);
      keep_->setAccessibleDescription(toQt(outcome.said));
      keep_->setFocus();  // which "Cancel" got meanwhile
    }
    setParagraph(*problem_, outcome.said);
    problem_->show();
    fit();
  }));
}

void KeepDialog::wait(bool isSent) {
  isSent_ = isSent;
  fields_->setEnabled(!isSent);
  follow();
}

/// A note that was written is not lost with a key.
void KeepDialog::reject() {
  const bool isWritten = chosen_ == Typed::note && note_->toPlainText() != toQt(form_->first.note);
  if (!isWritten || isSent_ || keep_->isHidden()) return QDialog::reject();
  askToDiscard(*this,
               {.text = form_->text("쓴 것을 버릴까요?"),
                .yes = form_->text("버리기"),
                .no = form_->text("계속 쓰기"),
                .dangerous = true},
               [this] { QDialog::reject(); });
}

void KeepDialog::done(int result) {
  QDialog::done(result);
  value_->clear();
  oneTime_->clear();
  note_->clear();
}

}  // namespace plim_host
