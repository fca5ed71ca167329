#include "plim-host/Windows/Vault/WordsWindow.h"

#include <QElapsedTimer>
#include <QGridLayout>
#include <QPlainTextEdit>
#include <QTimer>
#include <cmath>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Secrets.h"
#include "plim-host/Windows/Look/Spinner.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr QSize wordsSize(600, 480);
constexpr int wordColumns = 4, longEntry = 12;  // words that need a box of several lines
constexpr Type quiet{.color = Shade::secondary};

/// For the eyes of the person alone.
QLabel* secretLabel(const std::string& text, const Type& type) {
  QLabel* made = plain(label("", type));
  keepSecret(*made);
  made->setText(toQt(text));
  return made;
}

QWidget* gridOf(const std::vector<std::string>& words, const std::string& unheard) {
  auto* card = new Card(Shade::surface, 12);
  readOut(*card, {unheard});
  auto* grid = new QGridLayout(card);
  grid->setContentsMargins(16, 16, 16, 16);
  grid->setVerticalSpacing(10);
  for (int at = 0; at < int(words.size()); at++) {
    auto* cell = new QHBoxLayout;
    cell->setSpacing(6);
    QLabel* number = secretLabel(std::to_string(at + 1), {.pixels = 12, .color = Shade::tertiary, .fixed = true});
    number->setFixedWidth(20);
    number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    cell->addWidget(number);
    cell->addWidget(secretLabel(words[size_t(at)], {.pixels = 17, .fixed = true}), 1);
    grid->addLayout(cell, at / wordColumns, at % wordColumns);
  }
  for (int at = 0; at < wordColumns; at++) grid->setColumnStretch(at, 1);
  return card;
}

/// "9:41 …", until nothing is left.
QLayout* countdown(double seconds, const std::string& text) {
  auto* line = new QHBoxLayout;
  line->setSpacing(8);
  QLabel* left = label("", {.color = Shade::secondary, .fixed = true});
  QElapsedTimer since;
  since.start();
  auto show = [left, seconds, since] {
    const int rest = std::max(0, int(std::ceil(seconds - double(since.elapsed()) / 1000)));
    left->setText(QStringLiteral("%1:%2").arg(rest / 60).arg(rest % 60, 2, 10, QLatin1Char('0')));
  };
  show();
  auto* timer = new QTimer(left);
  QObject::connect(timer, &QTimer::timeout, left, show);
  timer->start(1000);
  line->addWidget(new Spinner);
  line->addWidget(left);
  line->addWidget(label(text, quiet));
  line->addStretch();
  return line;
}

}  // namespace

WordsWindow::WordsWindow() {
  setAttribute(Qt::WA_DeleteOnClose);
  setWindowFlag(Qt::WindowStaysOnTopHint);
  hideFromPictures(*this);
  setFixedSize(wordsSize.boundedTo(largest(*this)));
  column(this, 0, 0);
}

void WordsWindow::turn(const VaultPage& page, VaultWindows::Told told) {
  leave();
  told_ = std::move(told);
  setWindowTitle(toQt(page.window));
  delete page_;
  layout()->addWidget(page_ = new ScrollPage(pageOf(page)));
  follow();
  if (QWidget* ready = first_ ? first_ : next_) ready->setFocus();
}

QWidget* WordsWindow::pageOf(const VaultPage& page) {
  wanted_ = page.typed;
  typed_.clear();
  first_ = next_ = nullptr;
  auto* widget = new QWidget;
  auto* content = column(widget, 32, 16);
  auto* heading = new QVBoxLayout;
  heading->setSpacing(8);
  heading->addWidget(wrapped(page.heading, {.pixels = 20, .weight = QFont::Bold}));
  QLabel* said = wrapped(page.said, {.pixels = 15, .color = Shade::secondary});
  if (isVisible()) readWhenShown(*said);  // as a window comes up, all of it is read anyway
  heading->addWidget(said);
  content->addLayout(heading);
  if (!page.words.empty()) content->addWidget(gridOf(page.words, page.unheard));
  addFields(*content, page);
  if (page.seconds > 0) content->addLayout(countdown(page.seconds, page.left));
  if (page.isBusy) content->addWidget(new Spinner);
  if (!page.problem.empty()) {
    QLabel* problem = wrapped(page.problem);
    readWhenShown(*problem);
    content->addWidget(problem);
  }
  content->addStretch();
  content->addLayout(bottomOf(page));
  return widget;
}

/// What the next field holds already.
std::string WordsWindow::entryOf(const VaultPage& page) const {
  return typed_.size() < page.entries.size() ? page.entries[typed_.size()] : "";
}

void WordsWindow::addFields(QVBoxLayout& content, const VaultPage& page) {
  for (const std::string& each : page.fields) {
    auto* line = new QHBoxLayout;
    QLabel* name = label(each, {.pixels = 15, .color = Shade::secondary});
    name->setFixedWidth(72);
    line->addWidget(name);
    line->addWidget(field(each, entryOf(page)));
    content.addLayout(line);
  }
  if (page.typed == 0) return;
  if (page.typed < longEntry) {
    content.addWidget(field(page.heading, entryOf(page)));
    return;
  }
  auto* box = new QPlainTextEdit;
  keepSecret(*box);
  box->setAccessibleName(toQt(page.heading));
  setType(*box, {.pixels = 15, .fixed = true});
  box->setFixedHeight(140);
  box->setTabChangesFocus(true);
  box->setPlainText(toQt(entryOf(page)));
  connect(box, &QPlainTextEdit::textChanged, this, &WordsWindow::follow);
  typed_.emplace_back([box] { return box->toPlainText(); });
  content.addWidget(first_ = box);
}

QLineEdit* WordsWindow::field(const std::string& name, const std::string& text) {
  auto* field = new QLineEdit;
  keepSecret(*field);
  field->setAccessibleName(toQt(name));
  setType(*field, {.pixels = 15, .fixed = true});
  field->setText(toQt(text));
  connect(field, &QLineEdit::textChanged, this, &WordsWindow::follow);
  typed_.emplace_back([field] { return field->text(); });
  if (!first_) first_ = field;
  return field;
}

QLayout* WordsWindow::bottomOf(const VaultPage& page) {
  auto* line = new QHBoxLayout;
  line->setSpacing(10);
  if (!page.foot.empty()) line->addWidget(label(page.foot, quiet));
  line->addStretch();
  using Kind = MacActionStyle::Kind;
  auto add = [&](const std::string& title, Kind kind, std::function<void()> pressed) {
    auto* button = new MacActionStyle(title, kind, MacActionStyle::Size::regular, std::move(pressed));
    line->addWidget(button);
    return button;
  };
  // The last page has only the one.
  const bool isEnd = page.next.empty() && page.words.empty();
  if (!page.close.empty()) {
    auto* button = add(page.close, isEnd ? Kind::primary : Kind::secondary, [this] { close(); });
    if (isEnd) first_ = button;
  }
  if (!page.back.empty()) add(page.back, Kind::secondary, [this] { answer(false); });
  if (!page.next.empty()) {
    next_ = add(page.next, Kind::primary, [this] { answer(true); });
    next_->setDefault(true);
  }
  return line;
}

/// The next page waits for all words.
void WordsWindow::follow() {
  if (!next_) return;
  bool complete = true;
  for (const auto& each : typed_) {
    const auto words = size_t(each().simplified().split(' ', Qt::SkipEmptyParts).size());
    complete = complete && (wanted_ > 0 ? words == wanted_ : words > 0);
  }
  next_->setEnabled(complete);
}

void WordsWindow::answer(bool next) const {
  VaultWindows::Answer answer{next, {}};
  for (const auto& each : typed_) answer.typed.push_back(each().toStdString());
  told_(answer);
}

void WordsWindow::leave() {
  if (const VaultWindows::Told told = std::exchange(told_, {})) told(std::nullopt);
}

void WordsWindow::done(int result) {
  QDialog::done(result);
  leave();
}

}  // namespace plim_host
