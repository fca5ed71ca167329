#include "plim-host/Windows/Panel/QuestionCard.h"

#include <QAccessibleWidget>
#include <QEvent>
#include <QLineEdit>
#include <algorithm>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int inset = 12;
constexpr int highestText = 160;    // what is longer scrolls
constexpr int longestSpoken = 200;  // letters of the question that are heard with each of its buttons

/// The card is a notice that has just come.
QAccessibleInterface* noticeOf(const QString&, QObject* object) {
  auto* card = dynamic_cast<QuestionCard*>(object);
  return card ? new QAccessibleWidget(card, QAccessible::Notification) : nullptr;
}

/// The text, within a page of its own where it is long: the buttons below stay in sight.
QWidget* bounded(const std::string& text, int width, const Type& type) {
  QLabel* label = wrapped(text, type);
  if (label->heightForWidth(width) <= highestText) return plain(label);
  auto* page = new ScrollPage(label);
  label->setAlignment(Qt::AlignTop | Qt::AlignLeft);
  page->setFixedHeight(highestText);
  page->setFocusPolicy(Qt::StrongFocus);  // its keys scroll
  return page;
}

}  // namespace

QuestionCard::QuestionCard(const MenuPage::Question& question, int width, Answer answer)
    : question_(question), answer_(std::move(answer)) {
  [[maybe_unused]] static const bool isTold = (QAccessible::installFactory(noticeOf), true);
  std::string all = question.text;
  for (const std::string* each : {&question.command, &question.value, &question.said, &question.note}) {
    if (!each->empty()) all += "\n" + *each;
  }
  setAccessibleName(toQt(all));
  outline(false);
  installEventFilter(this);
  const int inside = width - 2 * inset;
  auto* items = column(this, inset, 8);
  auto add = [&](const std::string& text, const Type& type) {
    if (text.empty()) return;
    QWidget* made = bounded(text, inside, type);
    made->installEventFilter(this);
    items->addWidget(made);
  };
  add(question.text, {.weight = QFont::DemiBold});
  add(question.command, {.pixels = 12, .fixed = true});
  add(question.value, {.pixels = 12, .fixed = true});
  if (!question.said.empty()) add("“" + question.said + "”", {.pixels = 12, .color = Shade::secondary});
  add(question.note, {.pixels = 12, .color = Shade::secondary});
  using Takes = MenuPage::Question::Takes;
  if (question.takes != Takes::nothing) {
    typed_ = new QLineEdit;
    typed_->setObjectName("typed");
    typed_->setAccessibleName(QString::fromStdString(question.text));
    if (question.takes == Takes::secret) typed_->setEchoMode(QLineEdit::Password);
    items->addWidget(typed_);
  }
  QWidget* its = answers(inside);
  items->addWidget(its);
  rest_ = new Rest(its);
}

/// The buttons, in a row where they fit.
QWidget* QuestionCard::answers(int width) {
  constexpr int between = 8;
  std::vector<MacActionStyle*> buttons;
  int wide = -between;
  for (size_t at = 0; at < question_.buttons.size(); at++) {
    const auto button = static_cast<int64_t>(at);
    const auto kind = button == question_.primary ? MacActionStyle::Kind::primary : MacActionStyle::Kind::secondary;
    buttons.push_back(new MacActionStyle(question_.buttons[at], kind, MacActionStyle::Size::small,
                                         [this, button] { press(button); }));
    buttons.back()->setAccessibleDescription(accessibleName().left(longestSpoken));
    wide += buttons.back()->sizeHint().width() + between;
  }
  auto* made = new QWidget;
  const bool fits = wide <= width;
  auto* all = new QBoxLayout(fits ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, made);
  all->setContentsMargins(0, 0, 0, 0);
  all->setSpacing(between);
  if (fits) all->addStretch(1);
  for (MacActionStyle* each : buttons) all->addWidget(each);
  return made;
}

void QuestionCard::press(int64_t button) {
  if (rest_->isOver()) answer_(question_, button, typed_ ? typed_->text().toStdString() : "");
}

void QuestionCard::placed(bool byPerson) {
  const QPoint now = mapTo(window(), QPoint());
  if (std::exchange(place_, now) != now && !byPerson) rest();
}

void QuestionCard::outline(bool hasKeys) {
  setBorder(hasKeys ? Shade::mint : Shade::over(Shade::amber, 0.4, Shade::surface), hasKeys ? 2 : 1);
}

/// Of the card itself, and of a text that scrolls.
bool QuestionCard::eventFilter(QObject* of, QEvent* event) {
  if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) outline(event->type() == QEvent::FocusIn);
  return Card::eventFilter(of, event);
}

void QuestionCard::showEvent(QShowEvent* event) {
  Card::showEvent(event);
  rest();
}

}  // namespace plim_host
