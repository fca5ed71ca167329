#include "plim-host/Windows/Vault/KeepDialog.h"

#include <QGridLayout>
#include <QLineEdit>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using Typed = KeepTyped::Kind;
constexpr int fieldWidth = 300, noteHeight = 80;
constexpr int aroundFields = 260, scrollBar = 12;  // what else the dialog and the screen need

QLabel* hint() {
  QLabel* made = wrapped("", {.pixels = 11, .color = Shade::secondary});
  made->setFixedWidth(fieldWidth);
  return made;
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
  auto* fields = new QWidget;
  auto* grid = new QGridLayout(fields);
  grid->setContentsMargins(0, 0, 0, 0);
  grid->setVerticalSpacing(4);
  grid->setHorizontalSpacing(12);
  layOut(*grid);
  if (const int room = screen()->availableGeometry().height() - aroundFields; fields->sizeHint().height() > room) {
    auto* page = new ScrollPage(fields);
    page->setFixedSize(fields->sizeHint().width() + scrollBar, room);
    content->addWidget(page);
  } else {
    content->addWidget(fields);
  }

  keep_ = addButtons(
              *content, form_->button, [this] { keep(); }, form_->text("취소"), [this] { reject(); })
              .yes;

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

QLineEdit* KeepDialog::field(const std::string& text, const char* placeholder, bool isSecret) {
  auto* field = new QLineEdit;
  if (isSecret) field->setEchoMode(QLineEdit::Password);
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
  constexpr int gap = 8;  // above what belongs to another field
  int row = 0;
  auto add = [&](QWidget* control, const char* text = nullptr) {
    QLabel* name = plain(label(text ? form_->text(text) : "", {.color = Shade::secondary}));
    name->setBuddy(control);
    if (text) control->setAccessibleName(name->text());
    if (text && row > 0) grid.setRowMinimumHeight(row++, gap);
    grid.addWidget(name, row, 0, Qt::AlignRight | (control == note_ ? Qt::AlignTop : Qt::AlignVCenter));
    grid.addWidget(control, row++, 1);
    return name;
  };
  add(kind_);
  add(name_, "이름");
  add(nameHint_ = hint());
  add(account_, "아이디");
  valueLabel_ = add(value_, "값");
  add(valueHint_ = hint());
  add(sites_, "쓰는 사이트");
  add(thisHostOnly_);
  add(sitesHint_ = hint());
  add(oneTime_, "2FA 비밀");
  if (form_->mayDropOneTime) add(dropsOneTime_);
  add(oneTimeHint_ = hint());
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

/// Every field says at once whether it is right.
void KeepDialog::follow() {
  if (!keep_) return;  // it is being made
  const bool isLogin = chosen_ == Typed::login, isNote = chosen_ == Typed::note;
  for (QWidget* each : {static_cast<QWidget*>(account_), static_cast<QWidget*>(sites_),
                        static_cast<QWidget*>(thisHostOnly_), static_cast<QWidget*>(dropsOneTime_)}) {
    each->setEnabled(isLogin);
  }
  oneTime_->setEnabled(isLogin && !dropsOneTime_->isChecked());
  value_->setEnabled(!isNote);
  note_->setEnabled(isNote);
  valueLabel_->setText(toQt(form_->text(isLogin ? "암호" : "값")));
  value_->setAccessibleName(valueLabel_->text());
  const KeepForm::Hints hints = form_->hints(typed());
  nameHint_->setText(toQt(hints.name));
  valueHint_->setText(toQt(hints.value));
  sitesHint_->setText(toQt(hints.sites));
  oneTimeHint_->setText(toQt(hints.oneTime));
  keep_->setEnabled(hints.isReady);
}

void KeepDialog::keep() {
  const VaultCommand keeping = form_->keeping(typed());
  if (!keeping.question) {
    accept();
    return keeping.run();
  }
  const VaultCommand::Question& question = *keeping.question;
  plim_host::ask(this, {.text = question.text, .yes = question.yes, .no = form_->text("취소"), .dangerous = true},
                 [this, run = keeping.run] {
                   accept();
                   run();
                 });
}

void KeepDialog::done(int result) {
  QDialog::done(result);
  value_->clear();
  oneTime_->clear();
  note_->clear();
}

}  // namespace plim_host
