#include "plim-host/Windows/Settings/OptionControls.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPainter>

#include "Base/Text/Text.h"
#include "plim-host/Windows/Look/ChoiceMenu.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Picks.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"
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

/// Each control goes on showing what is chosen until the host took the change.
QWidget* picker(const HostOption& option, bool menu, OptionRows& rows) {
  const int chosen = placeOf(option.picked(), option.choices);
  auto pick = [&rows, option, chosen](int place) {
    if (place != chosen) rows.change(option, option.choices[size_t(place)].id);
  };
  if (!menu) {
    std::vector<std::string> titles;
    for (const HostOption::Choice& each : option.choices) titles.push_back(each.title);
    auto* segments = new Segments(option.title, titles, chosen, pick);
    segments->setMinimumWidth(std::max(segmentWidth * int(titles.size()), segments->sizeHint().width()));
    return segments;
  }
  auto* box = new ChoiceMenu;
  box->setObjectName("menu");
  box->setAccessibleName(QString::fromStdString(option.title));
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
                          [&rows, option](bool on) { rows.change(option, on ? "on" : "off"); });
  made->setObjectName("toggle");
  return made;
}

std::string working(const OptionRows& rows) { return say(phrase("하는 중"), rows.lang); }

QWidget* field(const HostOption& option, OptionRows& rows) {
  auto* holder = new QWidget;
  QHBoxLayout* line = row(holder, 0, 8);
  auto* text = new QLineEdit(QString::fromStdString(option.picked()));
  text->setObjectName("field");
  text->setAccessibleName(QString::fromStdString(option.title));
  setType(*text, {.fixed = true});
  text->setFixedWidth(fieldWidth);
  const std::string key = option.id + " save";
  auto save = [=, &rows] {
    const std::string typed = text->text().toStdString();
    if (typed == option.picked()) return;
    rows.answers.await(key);
    rows.change(option, typed);
  };
  auto* button = new SettingsButton(rows.answers, key, say(phrase("저장"), rows.lang), true, working(rows), save);
  auto follow = [=, &rows] {
    const std::string typed = text->text().toStdString();
    button->setVisible(typed != option.picked());
    rows.drafts[option.id] = {option.picked(), typed};
  };
  line->addWidget(text);
  line->addWidget(button);
  const auto draft = rows.drafts.find(option.id);
  if (draft != rows.drafts.end() && draft->second.first == option.picked()) {
    text->setText(QString::fromStdString(draft->second.second));
  }
  follow();
  QObject::connect(text, &QLineEdit::textChanged, text, follow);
  QObject::connect(text, &QLineEdit::returnPressed, text, save);
  return holder;
}

/// Asks first, where the choice wants that, and has the owner agree to what is theirs alone.
void press(QWidget* over, const HostOption& option, const std::string& key, OptionRows& rows) {
  const HostOption::Choice choice = *option.action;
  auto send = [=, &rows] {
    rows.answers.await(key);
    if (!choice.owner.value_or(false)) return rows.change(option, choice.id);
    rows.actions.owner(choice, [change = rows.actions.change, id = option.id, choice] { change({id, choice.id}); });
  };
  if (!choice.confirm) return send();
  ask(over,
      {.text = *choice.confirm,
       .details = choice.detail.value_or(""),
       .yes = choice.title,
       .no = say(phrase("취소"), rows.lang),
       .dangerous = true},
      send);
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
  auto* action = add("action", option.action->title, waits,
                     [=, &rows](const std::string& key) { press(holder->window(), option, key, rows); });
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
      return field(option, rows);
    case Kind::toggle:
      return toggle(option, rows);
    case Kind::cards:
    case Kind::shown:
      break;
  }
  return valueText(option);
}

ChoiceCard::ChoiceCard(const HostOption::Choice& choice, bool chosen, std::function<void()> picked) {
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
  painter.setPen(QPen(QColor(isChecked() ? Shade::mint : Shade::line), border));
  painter.setBrush(QColor(isChecked() ? Shade::raised : Shade::background));
  const double inset = border / 2.0;
  painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), 10, 10);
  drawFocus(painter, *this, 7, Shade::text, 4);
}

}  // namespace plim_host
