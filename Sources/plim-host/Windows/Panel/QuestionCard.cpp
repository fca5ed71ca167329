#include "plim-host/Windows/Panel/QuestionCard.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScreen>
#include <QScrollBar>
#include <algorithm>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int inset = 12;
constexpr int leastText = 160;      // what is longer scrolls, where the screen has no more room
constexpr int besideTexts = 440;    // what else there is between the edges of the screen
constexpr int longestSpoken = 200;  // letters of the question that are heard with each of its buttons

}  // namespace

/// A text that is longer than the room for it: the buttons below stay in sight.
class QuestionCard::LongText : public ScrollPage {
 public:
  LongText(QLabel* label, int height, const std::string& unread, std::function<void()> read) : ScrollPage(label) {
    label->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    setFixedHeight(height);
    setFocusPolicy(Qt::StrongFocus);  // its keys scroll
    setAccessibleName(label->text());
    setAccessibleDescription(toQt(unread));
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this, read = std::move(read)](int now) {
      if (now < verticalScrollBar()->maximum() || std::exchange(isRead_, true)) return;
      setAccessibleDescription("");
      read();
    });
  }
  bool isRead() const { return isRead_; }
  void showEnd() const { verticalScrollBar()->setValue(verticalScrollBar()->maximum()); }

 private:
  bool isRead_ = false;  ///< its end was in sight
};

QuestionCard::QuestionCard(const MenuPage::Question& question, int width, Answer answer)
    : question_(question), answer_(std::move(answer)) {
  readWhenShown(*this);
  std::string all = question.text;
  for (const std::string* each : {&question.command, &question.value, &question.said, &question.note}) {
    if (!each->empty()) all += "\n" + *each;
  }
  setAccessibleName(toQt(all));
  outline(false);
  installEventFilter(this);
  const int inside = width - 2 * inset;
  auto* items = column(this, inset, 8);
  addTexts(*items, inside);
  using Takes = MenuPage::Question::Takes;
  if (question.takes != Takes::nothing) {
    typed_ = new QLineEdit;
    typed_->setObjectName("typed");
    typed_->setPlaceholderText(toQt(question.hint));
    typed_->setAccessibleName(typed_->placeholderText());
    typed_->setAccessibleDescription(toQt(question.text));
    if (question.takes == Takes::secret) keepPassword(*typed_);
    items->addWidget(typed_);
  }
  if (!long_.empty()) {
    unread_ = plain(wrapped(question.unread, {.pixels = 12, .color = Shade::amber}));
    items->addWidget(unread_);
  }
  QWidget* its = answers(inside);
  items->addWidget(its);
  const auto primary = static_cast<size_t>(question.primary);
  if (typed_ && primary < buttons_.size()) {
    connect(typed_, &QLineEdit::returnPressed, buttons_[primary], &QPushButton::click);
  }
  rest_ = new Rest(its);
  allowOnceRead();
}

/// As high as the screen lets the card be, the first of the long ones before the others.
void QuestionCard::addTexts(QVBoxLayout& to, int width) {
  std::vector<QLabel*> texts;
  int spare = QGuiApplication::primaryScreen()->availableGeometry().height() - besideTexts;
  for (const auto& [text, type] : std::initializer_list<std::pair<const std::string&, Type>>{
           {question_.text, {.weight = QFont::DemiBold}},
           {question_.command, {.pixels = 12, .fixed = true}},
           {question_.value, {.pixels = 12, .fixed = true}},
           {question_.said, {.pixels = 12, .color = Shade::secondary}},
           {question_.note, {.pixels = 12, .color = Shade::secondary}}}) {
    if (text.empty()) continue;
    texts.push_back(wrapped(text, type));
    spare -= std::min(texts.back()->heightForWidth(width), leastText);
  }
  for (QLabel* each : texts) {
    const int high = each->heightForWidth(width), more = std::clamp(high - leastText, 0, std::max(0, spare));
    QWidget* made = plain(each);
    if (high > leastText + more) {
      long_.push_back(new LongText(each, leastText + more, question_.unread, [this] { allowOnceRead(); }));
      made = long_.back();
    }
    spare -= more;
    made->installEventFilter(this);
    to.addWidget(made);
  }
}

/// Whoever has not seen the end of a text can only decline.
void QuestionCard::allowOnceRead() {
  const bool isRead = std::ranges::all_of(long_, &LongText::isRead);
  for (size_t at = 1; at < buttons_.size(); at++) buttons_[at]->setEnabled(isRead);
  if (unread_) unread_->setVisible(!isRead);
}

/// The buttons, in a row where they fit.
QWidget* QuestionCard::answers(int width) {
  constexpr int between = 8;
  int wide = -between;
  for (size_t at = 0; at < question_.buttons.size(); at++) {
    const auto button = static_cast<int64_t>(at);
    const auto kind = button == question_.primary ? MacActionStyle::Kind::primary : MacActionStyle::Kind::secondary;
    buttons_.push_back(new MacActionStyle(question_.buttons[at], kind, MacActionStyle::Size::small,
                                          [this, button] { press(button); }));
    buttons_.back()->setAccessibleDescription(accessibleName().left(longestSpoken));
    buttons_.back()->installEventFilter(this);
    wide += buttons_.back()->sizeHint().width() + between;
  }
  auto* made = new QWidget;
  const bool fits = wide <= width;
  auto* all = new QBoxLayout(fits ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, made);
  all->setContentsMargins(0, 0, 0, 0);
  all->setSpacing(between);
  if (fits) all->addStretch(1);
  for (MacActionStyle* each : buttons_) all->addWidget(each);
  return made;
}

void QuestionCard::press(int64_t button) {
  if (!rest_->isOver()) return;
  const std::string typed = typed_ ? typed_->text().toStdString() : "";
  if (typed.empty() && std::ranges::find(question_.typed, button) != question_.typed.end()) return typed_->setFocus();
  answer_(question_, button, typed);
}

void QuestionCard::placed(bool byPerson) {
  const QPoint now = mapTo(window(), QPoint());
  if (std::exchange(place_, now) != now && !byPerson) rest();
}

void QuestionCard::outline(bool hasKeys) {
  setBorder(hasKeys ? Shade::mint : Shade::over(Shade::amber, 0.4, Shade::surface), hasKeys ? 2 : 1);
}

/// Of the card itself, a text that scrolls, and the buttons. Letters that are typed on a button are meant for the
/// field: a blank among them would press it, and what follows go into whatever lies behind the panel.
bool QuestionCard::eventFilter(QObject* of, QEvent* event) {
  if (typed_ && of != typed_ && event->type() == QEvent::KeyPress) {
    const QString letters = static_cast<QKeyEvent*>(event)->text();
    if (!letters.trimmed().isEmpty() && letters.front().isPrint()) {
      typed_->setFocus();
      return QApplication::sendEvent(typed_, event);
    }
  }
  if (std::ranges::find(buttons_, of) != buttons_.end()) return false;
  if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) outline(event->type() == QEvent::FocusIn);
  return Card::eventFilter(of, event);
}

/// Wherever in it the keyboard is.
void QuestionCard::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_End) return Card::keyPressEvent(event);
  for (const LongText* each : long_) each->showEnd();
}

void QuestionCard::showEvent(QShowEvent* event) {
  Card::showEvent(event);
  rest();
}

}  // namespace plim_host
