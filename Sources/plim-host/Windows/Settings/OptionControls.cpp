#include "plim-host/Windows/Settings/OptionControls.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPainter>

#include "Base/Text/Text.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Windows/Look/ChoiceMenu.h"
#include "plim-host/Windows/Look/LongList.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"
#include "plim-host/Windows/Look/WholeControl.h"
#include "plim-host/Windows/Settings/SettingsButton.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimWords::phrase;
using Kind = HostOption::Control::Kind;

constexpr int segmentWidth = 84;
constexpr int fieldWidth = 200;
constexpr std::string_view vaultItem = "vault.";  ///< its name follows

QWidget* valueText(const HostOption& option) {
  if (sentenceOf(option)) return new QWidget;
  const std::string value = option.valueTitle();
  return new FittedLabel(value.empty() ? "–" : value, {.color = Shade::secondary});
}

int placeOf(const std::string& id, const std::vector<HostOption::Choice>& choices) {
  for (size_t at = 0; at < choices.size(); at++) {
    if (choices[at].id == id) return int(at);
  }
  return -1;
}

/// Asks first, where the choice wants that.
void agree(const HostOption::Choice& choice, const OptionRows& rows, std::function<void()> agreed) {
  if (!choice.confirm) return agreed();
  ask(rows.window,
      {.text = *choice.confirm,
       .details = choice.detail.value_or(""),
       .yes = choice.title,
       .no = say(phrase("취소"), rows.lang),
       .dangerous = true},
      std::move(agreed));
}

/// Each control goes on showing what is chosen until the host took the change.
QWidget* picker(const HostOption& option, bool menu, OptionRows& rows) {
  const int chosen = placeOf(option.picked(), option.choices);
  auto pick = [&rows, option](int place) { choose(option, option.choices[size_t(place)].id, rows); };
  if (!menu) {
    std::vector<std::string> titles;
    for (const HostOption::Choice& each : option.choices) titles.push_back(each.title);
    auto* segments = new Segments(option.title, titles, chosen, pick);
    segments->setMinimumWidth(std::max(segmentWidth * int(titles.size()), segments->sizeHint().width()));
    return segments;
  }
  auto* box = new ChoiceMenu(option.title);
  box->setObjectName("menu");
  box->setFixedWidth(fieldWidth);
  for (const HostOption::Choice& each : option.choices) box->addItem(QString::fromStdString(each.title));
  box->setCurrentIndex(chosen);
  QObject::connect(box, &QComboBox::activated, box, [=](int place) {
    box->setCurrentIndex(chosen);
    pick(place);
  });
  return box;
}

QWidget* toggle(const HostOption& option, OptionRows& rows) {
  auto* made = new Switch(option.title, option.picked() == "on",
                          [&rows, option](bool on) { choose(option, on ? "on" : "off", rows); });
  made->setObjectName("toggle");
  return made;
}

std::string working(const OptionRows& rows) { return say(phrase("하는 중"), rows.lang); }

/// What is typed there stays until the host has taken it, and beside it stands why it did not.
class TextField : public QWidget {
 public:
  TextField(const HostOption& option, OptionRows& rows) : option_(option), rows_(rows) {
    QVBoxLayout* all = column(this, 0, 4);
    auto* line = new QHBoxLayout;
    line->setSpacing(8);
    text_ = new QLineEdit;
    if (PlimProtocol::OptionPages::takesSecret(option.id)) keepSecret(*text_);
    text_->setObjectName("field");
    text_->setAccessibleName(QString::fromStdString(option.title));
    setType(*text_, {.fixed = true});
    text_->setFixedWidth(fieldWidth);
    save_ = new SettingsButton(rows.answers, option.id + " save", say(phrase("저장"), rows.lang), true, working(rows),
                               [this] { save(); });
    problem_ = wrapped("", {.pixels = 12, .color = Shade::amber});
    problem_->setFixedWidth(fieldWidth);
    readWhenShown(*problem_);
    problem_->hide();
    line->addWidget(text_);
    line->addWidget(save_);
    line->addStretch();
    all->addLayout(line);
    all->addWidget(problem_);
    rows.fields[option.id] = this;
    show();
    connect(text_, &QLineEdit::textEdited, this, [this] {
      rows_.drafts[option_.id] = {option_.picked(), typed()};
      show();
    });
    connect(text_, &QLineEdit::returnPressed, this, [this] { save(); });
  }

  void show() {
    auto draft = rows_.drafts.find(option_.id);
    if (draft != rows_.drafts.end() && draft->second.from != option_.picked()) draft = rows_.drafts.end();
    const bool isDraft = draft != rows_.drafts.end();
    const QString text = QString::fromStdString(isDraft ? draft->second.typed : option_.picked());
    if (text_->text() != text) text_->setText(text);
    text_->setReadOnly(isDraft && draft->second.isSent);
    save_->setVisible(typed() != option_.picked());
    const QString problem = QString::fromStdString(isDraft ? draft->second.problem : "");
    if (problem == problem_->text()) return;
    problem_->setText(problem);
    problem_->setVisible(!problem.isEmpty());
    if (!explained_) explained_ = text_->accessibleDescription();
    text_->setAccessibleDescription(problem.isEmpty() ? *explained_ : problem);
    for (QWidget* above = parentWidget(); above; above = above->parentWidget()) {
      if (auto* list = dynamic_cast<LongList*>(above)) later(list, [list] { list->refit(); });
    }
  }

 private:
  std::string typed() const { return text_->text().toStdString(); }

  void save() {
    const std::string now = typed();
    if (now == option_.picked() || text_->isReadOnly()) return;
    rows_.drafts[option_.id] = {.from = option_.picked(), .typed = now, .isSent = true};
    show();
    rows_.answers.await(option_.id + " save");
    // The row may be drawn anew until the answer comes.
    rows_.actions.change({option_.id, now}, hear(&rows_.answers, [&rows = rows_, id = option_.id](const Outcome& it) {
                           const auto draft = rows.drafts.find(id);
                           if (draft == rows.drafts.end()) return;  // the window was closed
                           if (it.isDone) {
                             rows.drafts.erase(draft);
                           } else {
                             draft->second.isSent = false;
                             draft->second.problem = it.said;
                           }
                           if (QWidget* field = rows.fields[id]) static_cast<TextField*>(field)->show();
                         }));
  }

  const HostOption option_;
  OptionRows& rows_;
  QLineEdit* text_ = nullptr;
  SettingsButton* save_ = nullptr;
  QLabel* problem_ = nullptr;
  std::optional<QString> explained_;  ///< what is read of the field while there is no problem
};

/// Has the owner agree to what is theirs alone.
void press(const HostOption& option, const std::string& key, OptionRows& rows) {
  const HostOption::Choice choice = *option.action;
  agree(choice, rows, [=, &rows] {
    rows.answers.await(key);
    if (!choice.owner.value_or(false)) return rows.change(option, choice.id);
    rows.actions.owner(choice, [change = rows.actions.change, id = option.id, choice] { change({id, choice.id}, {}); });
  });
}

QWidget* buttons(const HostOption& option, OptionRows& rows) {
  auto* holder = new QWidget;
  QHBoxLayout* line = row(holder, 0, 10);
  auto add = [&](const std::string& name, const std::string& title, bool filled, auto run) {
    const std::string key = option.id + " " + name;
    auto* button = new SettingsButton(rows.answers, key, title, filled, working(rows), [=] { run(key); });
    line->addWidget(button);
    return button;
  };
  auto sends = [&](const char* value) {
    return [=, &rows](const std::string& key) {
      rows.answers.await(key);
      rows.change(option, value);
    };
  };
  const bool waits = option.waits.value_or(false);
  if (!waits) line->addWidget(valueText(option));
  if (option.note.value_or(false)) add("open", say(phrase("열기"), rows.lang), false, sends(HostOption::opens));
  if (option.reveals.value_or(false)) add("reveal", say(phrase("보기"), rows.lang), false, sends(HostOption::shows));
  if (option.login && option.id.starts_with(vaultItem)) {
    const std::string title = say(option.login->account.empty() ? phrase("로그인으로") : phrase("고치기"), rows.lang);
    add("login", title, false, [=, &rows](const std::string&) {
      rows.actions.askLoginChange(option.id.substr(vaultItem.size()), *option.login);
    });
  }
  auto* action =
      add("action", option.action->title, waits, [=, &rows](const std::string& key) { press(option, key, rows); });
  action->setToolTip(QString::fromStdString(option.action->detail.value_or("")));
  return holder;
}

QWidget* keepButton(const HostOption& option, OptionRows& rows) {
  const HostOption::Choice choice = *option.keeps;
  return new SettingsButton(rows.answers, option.id + " keep", choice.title, false, working(rows),
                            [=, &rows] { rows.actions.askValue(choice, rows.kept(option)); });
}

}  // namespace

std::optional<std::string> sentenceOf(const HostOption& option) {
  constexpr size_t longestValue = 40;
  const Kind kind = option.control().kind;
  const std::string value = option.valueTitle();
  const bool isShown = kind == Kind::shown || kind == Kind::button;
  return isShown && Base::characters(value) > longestValue ? std::optional(value) : std::nullopt;
}

void choose(const HostOption& option, const std::string& id, OptionRows& rows) {
  const int place = placeOf(id, option.choices);
  if (id == option.picked() || place < 0) return;
  agree(option.choices[size_t(place)], rows, [=, &rows] { rows.change(option, id); });
}

QWidget* optionControl(const HostOption& option, OptionRows& rows) {
  const HostOption::Control control = option.control();
  switch (control.kind) {
    case Kind::keep:
      return keepButton(option, rows);
    case Kind::button:
      return buttons(option, rows);
    case Kind::pick:
      return picker(option, control.menu, rows);
    case Kind::field:
      return new TextField(option, rows);
    case Kind::toggle:
      return toggle(option, rows);
    case Kind::cards:
    case Kind::shown:
      break;
  }
  return valueText(option);
}

ChoiceCard::ChoiceCard(const HostOption::Choice& choice, bool chosen, std::function<void()> picked) {
  tellWhole(*this);
  setObjectName(QString::fromStdString("card " + choice.id));
  setAccessibleName(QString::fromStdString(choice.title));
  setAccessibleDescription(QString::fromStdString(choice.detail.value_or("")));
  setAutoExclusive(false);
  setChecked(chosen);
  QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  policy.setHeightForWidth(true);
  setSizePolicy(policy);
  QHBoxLayout* line = row(this, 12, 10);
  auto* mark = new QLabel;
  mark->setPixmap(symbol(chosen ? "circle-dot" : "circle", 16, chosen ? Shade::mint : Shade::tertiary));
  line->addWidget(mark, 0, Qt::AlignTop);
  auto* texts = new QVBoxLayout;
  texts->setSpacing(3);
  texts->addWidget(wrapped(choice.title, {.weight = QFont::DemiBold}));
  if (choice.detail) texts->addWidget(wrapped(*choice.detail, {.pixels = 12, .color = Shade::secondary}));
  texts->addStretch();
  line->addLayout(texts, 1);
  pressWhole(*this);
  onPick(*this, std::move(picked));
}

QSize ChoiceCard::sizeHint() const { return layout()->totalSizeHint(); }
QSize ChoiceCard::minimumSizeHint() const { return layout()->totalMinimumSize(); }

void ChoiceCard::paintEvent(QPaintEvent*) {
  const int border = isChecked() ? 2 : 1;
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(QColor(isChecked() ? Shade::mint : Shade::edge), border));
  painter.setBrush(QColor(isChecked() ? Shade::raised : Shade::background));
  const double inset = border / 2.0;
  painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), 10, 10);
  drawFocus(painter, *this, 7, Shade::text, 4);
}

}  // namespace plim_host
