#include "plim-autofill/Sheet.h"

#include <QAccessible>
#include <QHBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QMessageBox>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

namespace plim_autofill {

using PlimFill::FillEntry;
using PlimFill::FillReply;
using PlimFill::FillRequest;

namespace {

/// Where the keyboard comes into a list, Qt tells readers of the screen of the list and not of its row.
class Rows : public QListWidget {
 protected:
  void focusInEvent(QFocusEvent* event) override {
    QListWidget::focusInEvent(event);
    QTimer::singleShot(100, this, [this] {  // the list comes first
      QAccessibleEvent row(this, QAccessible::Focus);
      row.setChild(currentRow());
      QAccessible::updateAccessibility(&row);
    });
  }
};

}  // namespace

Sheet::Sheet(FillRequest request, PlimWords::Lang language)
    : request_(std::move(request)), language_(language), column_(new QVBoxLayout(this)) {
  resize(420, 440);
  setMinimumSize(380, 360);
  setWindowFlag(Qt::WindowStaysOnTopHint);
  setWindowTitle(QString::fromStdString(said(request_.wish().wantsCode() ? "plim 금고 · 인증 코드" : "plim 금고")));
  auto* bottom = new QHBoxLayout;
  bottom->addWidget(note_ = label("채울 때마다 암호로 확인해요"), 1);
  auto* cancel = new QPushButton(QString::fromStdString(said("취소")));
  cancel->setAutoDefault(false);
  connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
  bottom->addWidget(cancel);
  column_->addLayout(bottom);
  auto* wait = new QProgressBar;
  wait->setRange(0, 0);
  replace(wait);
  ask([this] { return request_.start(); }, [this](const FillRequest::Start& start) { show(start); },
      [this](const std::string& why) { fail(why); });
}

Sheet::~Sheet() = default;

std::string Sheet::said(std::string_view text) const { return say(PlimWords::phraseOf(text), language_); }

QLabel* Sheet::label(const std::string& text) const {
  auto* label = new QLabel(QString::fromStdString(said(text)));
  label->setTextFormat(Qt::PlainText);  // names of vault items may hold anything
  label->setWordWrap(true);
  return label;
}

void Sheet::replace(QWidget* content) {
  delete content_;
  column_->insertWidget(0, content_ = content, 1);
  content->show();  // at once: what is hidden takes no keyboard
}

/// Where the keyboard is, it is read out.
void Sheet::tell(QLabel* text) {
  text->setFocusPolicy(Qt::TabFocus);
  replace(text);
  text->setFocus();
}

template <class Work, class Done>
void Sheet::ask(Work work, Done done, std::function<void(const std::string&)> failed) {
  auto later = [this](std::function<void()> act) {
    QMetaObject::invokeMethod(this, std::move(act), Qt::QueuedConnection);
  };
  asking_ = Base::Task("plim.fill", [=, this] {
    try {
      later([done, gave = work()] { done(gave); });
    } catch (const std::exception& error) {
      later([failed, why = say(PlimWords::whyOf(error), language_)] { failed(why); });
    }
  });
}

void Sheet::show(const FillRequest::Start& start) {
  if (std::holds_alternative<FillRequest::Excluded>(start)) {
    answer_ = Excluded{};
    return accept();
  }
  if (const auto* saving = std::get_if<FillRequest::Saving>(&start)) return offerSaving(saving->home);
  offer(std::get<FillRequest::Offer>(start));
}

void Sheet::fail(const std::string& why) {
  auto* text = label(said("채울 수 없어요") + "\n\n" + why);
  text->setAlignment(Qt::AlignCenter);
  tell(text);
}

void Sheet::finish(std::function<FillReply()> get) {
  QWidget* chosen = focusWidget();
  content_->setEnabled(false);
  note_->setText(QString::fromStdString(said("plim의 창에서 확인해 주세요")));
  ask(
      std::move(get),
      [this](const FillReply& reply) {
        answer_ = reply;
        accept();
      },
      [this, chosen](const std::string& why) {
        QMessageBox::warning(this, windowTitle(), QString::fromStdString(why));
        content_->setEnabled(true);
        if (chosen) chosen->setFocus();
        note_->setText(QString::fromStdString(said("채울 때마다 암호로 확인해요")));
      });
}

void Sheet::offer(const FillRequest::Offer& offer) {
  const PlimFill::FillList& list = offer.list;
  if (list.isEmpty()) {
    return tell(label(request_.wish().wantsCode() ? "2FA 비밀을 둔 로그인이 없어요" : "금고에 로그인이 없어요"));
  }
  auto* rows = new Rows;
  rows->setSpacing(2);
  auto entries = std::make_shared<std::vector<FillEntry>>();
  auto add = [&](const char* head, const std::vector<FillEntry>& section, bool passkeys) {
    if (section.empty()) return;
    auto* title = new QListWidgetItem(QString::fromStdString(said(head)), rows);
    title->setFlags(Qt::NoItemFlags);
    for (const FillEntry& each : section) {
      const bool byAccount = passkeys && !each.account.empty();
      std::string text = byAccount ? each.account : each.name;
      const std::string& under = passkeys ? each.name : each.account;
      if (!under.empty()) text += "\n" + under;
      if (each.downgraded) text += "\n" + said("https 사이트의 로그인인데 이 페이지는 http예요");
      auto* row = new QListWidgetItem(QString::fromStdString(text), rows);
      row->setData(Qt::UserRole, int(entries->size()));
      row->setData(Qt::AccessibleTextRole, QString::fromStdString(text + "\n" + said(head)));
      entries->push_back(each);
    }
  };
  add("패스키", list.passkeys, true);
  add("이 사이트", list.fit, false);
  add(list.fit.empty() ? "로그인" : "다른 로그인", list.rest, false);
  rows->setCurrentRow(1);  // below its head
  replace(rows);
  rows->setFocus();
  auto pick = [this](const FillEntry& entry) { finish([this, entry] { return request_.take(entry); }); };
  connect(rows, &QListWidget::itemActivated, this, [entries, pick](const QListWidgetItem* row) {
    if (row->flags() != Qt::NoItemFlags) pick((*entries)[size_t(row->data(Qt::UserRole).toInt())]);
  });
  if (offer.chosen) pick(*offer.chosen);
}

void Sheet::offerSaving(const std::optional<std::string>& home) {
  const PlimFill::FillNewPasskey& passkey = std::get<PlimFill::FillWish::Register>(request_.wish().value).passkey;
  auto* saving = new QWidget;
  auto* column = new QVBoxLayout(saving);
  column->addStretch();
  const PlimWords::Phrase where =
      home ? PlimWords::phrase("plim 금고의 %@ 로그인에 넣어요. 금고의 다른 기기에서도 이 패스키로 로그인해요.", *home)
           : PlimWords::phrase("plim 금고에 새 로그인으로 저장해요. 금고의 다른 기기에서도 이 패스키로 로그인해요.");
  const std::string texts[] = {say(PlimWords::phrase("%@의 패스키", passkey.site), language_), passkey.user,
                               say(where, language_)};
  QStringList all;
  for (const std::string& text : texts) {
    all.append(QString::fromStdString(text));
    QLabel* line = label(text);
    line->setAlignment(Qt::AlignCenter);
    column->addWidget(line);
  }
  auto* save = new QPushButton(QString::fromStdString(said("저장")));
  save->setAccessibleDescription(all.join("\n"));
  save->setDefault(true);
  connect(save, &QPushButton::clicked, this, [this] { finish([this] { return request_.save(); }); });
  column->addWidget(save, 0, Qt::AlignCenter);
  column->addStretch();
  replace(saving);
  save->setFocus();
}

}  // namespace plim_autofill
