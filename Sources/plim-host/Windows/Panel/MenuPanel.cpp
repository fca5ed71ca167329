#include "plim-host/Windows/Panel/MenuPanel.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QShortcut>
#include <QWindow>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"
#include "plim-host/Windows/Panel/QuestionCard.h"

namespace plim_host {
namespace {

using Kind = MacActionStyle::Kind;

constexpr int panelWidth = 380;
constexpr int panelMargin = 14;
constexpr int dotSide = 8;
constexpr int edge = 8;  // between the panel and the edges of the screen
constexpr int shortestRenewal = 100;
constexpr int reopenPause = 250;
constexpr int untilManaged = 500;  // ms until a window manager has done with a new window
constexpr int untilSeen = 600;     // ms until a person has seen that something moved

QLabel* line(const std::string& text, const Type& type = {}) { return new ShortenedLabel(text, type, Qt::ElideRight); }

QLabel* lines(const std::string& text, const Type& type) { return plain(wrapped(text, type)); }

QLabel* picture(const QPixmap& pixmap) {
  auto* made = new QLabel;
  made->setPixmap(pixmap);
  return made;
}

MacActionStyle* small(const std::string& title, Kind kind, const char* name, std::function<void()> pressed) {
  auto* button = new MacActionStyle(title, kind, MacActionStyle::Size::small, std::move(pressed));
  button->setObjectName(name);
  return button;
}

/// A row of the list at the bottom.
class MenuRowStyle : public QPushButton {
 public:
  MenuRowStyle(const MenuPage::Row& row, const QString& key) : QPushButton(toQt(row.title)), key_(key) {
    setObjectName("row " + QString::number(int(row.command)));
    setAutoDefault(false);
    setFixedHeight(28);
    setEnabled(row.off.empty());
    setToolTip(toQt(row.off));
    setAccessibleDescription(toQt(row.off));
    setAttribute(Qt::WA_Hover);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (isEnabled() && (underMouse() || isDown() || hasFocus())) {
      painter.setPen(hasFocus() ? QPen(QColor(Shade::mint), 1) : QPen(Qt::NoPen));
      painter.setBrush(QColor(Shade::raised));
      painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
    }
    const QRect inside = rect().adjusted(10, 0, -10, 0);
    painter.setPen(QColor(isEnabled() ? Shade::text : Shade::tertiary));
    painter.drawText(inside, Qt::AlignVCenter | Qt::AlignLeft, QPushButton::text());
    painter.setPen(QColor(Shade::tertiary));
    painter.drawText(inside, Qt::AlignVCenter | Qt::AlignRight, key_);
  }

 private:
  const QString key_;
};

}  // namespace

MenuPanel::MenuPanel(const MenuWindows::Picks& picks)
    : picks_(picks), page_(new FittedPage(content_, panelWidth - 2)), column_(column(content_, panelMargin - 1, 12)) {
  setWindowTitle("plim");
  setFocusPolicy(Qt::ClickFocus);
  auto* whole = column(this, 1, 0);
  whole->setSizeConstraint(QLayout::SetFixedSize);
  auto* top = column(top_, panelMargin - 1, 12);
  top->setContentsMargins(panelMargin - 1, panelMargin - 1, panelMargin - 1, 0);
  whole->addWidget(top_);
  whole->addWidget(page_);
  add(
      top, [](auto& a, auto& b) { return a.connected == b.connected && a.devices.empty() == b.devices.empty(); },
      [this](auto& page) { return header(page); });
  add(
      top, [](auto& a, auto& b) { return a.agent == b.agent; }, [this](auto& page) { return agent(page.agent); });
  column(questions_, 0, 12);
  column_->addWidget(questions_);
  add(
      column_, [](auto& a, auto& b) { return a.waiting == b.waiting && a.devices == b.devices; },
      [this](auto& page) { return cards(page); });
  add(
      column_, [](auto& a, auto& b) { return a.agent.lines == b.agent.lines && a.agent.note == b.agent.note; },
      [this](auto& page) { return acts(page.agent); });
  add(
      column_, [](auto& a, auto& b) { return a.chosenQuality == b.chosenQuality; },
      [this](auto& page) { return quality(page); });
  column_->addWidget(separator());
  add(
      column_, [](auto& a, auto& b) { return a.rows == b.rows; }, [this](auto& page) { return rows(page); });
  later_.setSingleShot(true);
  later_.setInterval(shortestRenewal);
  connect(&later_, &QTimer::timeout, this, qOverload<>(&MenuPanel::renew));
  for (const auto& [each, milliseconds] : std::initializer_list<std::pair<QTimer*, int>>{
           {&closed_, reopenPause}, {&left_, reopenPause}, {&new_, untilManaged}, {&moved_, untilSeen}}) {
    each->setSingleShot(true);
    each->setInterval(milliseconds);
  }
  connect(page_->verticalScrollBar(), &QScrollBar::valueChanged, this, [this] { cardsPlaced(true); });
  // As in a menu; the buttons' own keys would stay among neighbours.
  auto onKey = [this](const QKeySequence& key, auto work) {
    connect(new QShortcut(key, this), &QShortcut::activated, this, work);
  };
  onKey(Qt::Key_Down, [this] { focusNextChild(); });
  onKey(Qt::Key_Up, [this] { focusPreviousChild(); });
  onKey(Qt::Key_Escape, [this] { close(); });
  onKey(Qt::CTRL | Qt::Key_Comma, [this] { pick(MenuCommand::settings); });
}

void MenuPanel::add(QVBoxLayout* to, decltype(Part::same) same, decltype(Part::make) make) {
  auto* place = new QWidget;
  column(place, 0, 0);
  to->addWidget(place);
  parts_.push_back({place, std::move(same), std::move(make)});
}

void MenuPanel::show(const MenuPage& page) {
  wanted_ = page;
  // Some window managers bring a minimised window back, with the keyboard, when its size changes.
  if (isVisible() && !isMinimized()) renew();
}

void MenuPanel::renew() {
  // A button that is being pressed stays until it is let go. While a window manager takes the panel in, Qt may have it
  // in the corner of the screen, and another size would leave it there.
  if (isVisible() && (new_.isActive() || QGuiApplication::mouseButtons() != Qt::NoButton)) return later_.start();
  const MenuPage before = std::exchange(shown_, wanted_);
  for (const Part& part : parts_) {
    if (isNew_ || !part.same(before, shown_)) renew(part);
  }
  renewQuestions();
  orderKeys();
  isNew_ = false;
  page_->fit(top_->sizeHint().height());
  layout()->activate();
  cardsPlaced(false);
  rowsPlaced();
}

void MenuPanel::renew(const Part& part) {
  const QWidget* focused = part.place->isAncestorOf(focusWidget()) ? focusWidget() : nullptr;
  const QString name = focused ? focused->objectName() : QString();
  if (focused) setFocus();  // or it would go to whatever comes next
  if (QLayoutItem* old = part.place->layout()->takeAt(0)) {
    delete old->widget();
    delete old;
  }
  QWidget* made = part.make(shown_);
  part.place->setVisible(made);
  if (!made) return;
  part.place->layout()->addWidget(made);
  made->show();                      // until then it takes no room
  part.place->layout()->activate();  // or what is around it would go by its height before
  if (auto* again = name.isEmpty() ? nullptr : made->findChild<QWidget*>(name)) again->setFocus();
}

/// A card stays as long as its question does.
void MenuPanel::renewQuestions() {
  std::optional<size_t> left;  // where the one was that had the keyboard
  for (size_t at = 0; at < cards_.size();) {
    QuestionCard* card = cards_[at];
    if (std::ranges::find(shown_.questions, card->question()) != shown_.questions.end()) {
      at++;
      continue;
    }
    if (card == focusWidget() || card->isAncestorOf(focusWidget())) {
      left = at;
      setFocus();  // or it would go to whatever comes next
    }
    delete card;
    cards_.erase(cards_.begin() + ptrdiff_t(at));
  }
  auto* all = static_cast<QVBoxLayout*>(questions_->layout());
  for (size_t at = 0; at < shown_.questions.size(); at++) {
    const MenuPage::Question& question = shown_.questions[at];
    if (at < cards_.size() && cards_[at]->question() == question) continue;
    auto* card = new QuestionCard(question, panelWidth - 2 * panelMargin, picks_.answer);
    cards_.insert(cards_.begin() + ptrdiff_t(at), card);
    all->insertWidget(int(at), card);
    card->show();
  }
  questions_->setVisible(!cards_.empty());
  // The next card, and none of its buttons: an answer gets the keyboard from the person alone.
  if (left) (cards_.empty() ? this : static_cast<QWidget*>(cards_[std::min(*left, cards_.size() - 1)]))->setFocus();
}

/// Tab goes from top to bottom. What was made anew would come last.
void MenuPanel::orderKeys() {
  QWidget* last = this;
  auto follow = [&last](QWidget* next) { setTabOrder(std::exchange(last, next), next); };
  auto followIn = [&](const QWidget* in) {
    for (auto* each : in->findChildren<QWidget*>()) {
      if (each->focusPolicy() & Qt::TabFocus) follow(each);
    }
  };
  for (const Part& each : parts_) {
    if (each.place->parentWidget() == top_) followIn(each.place);
  }
  for (QuestionCard* each : cards_) {
    follow(each);
    followIn(each);
  }
  for (const Part& each : parts_) {
    if (each.place->parentWidget() != top_) followIn(each.place);
  }
}

void MenuPanel::cardsPlaced(bool byPerson) {
  for (QuestionCard* each : cards_) each->placed(byPerson);
}

/// A press on a row that has just moved was meant for its neighbour. Qt places nothing in a hidden panel.
void MenuPanel::rowsPlaced() {
  const int now = parts_.back().place->mapTo(content_, QPoint()).y();
  if (std::exchange(rowsAt_, now) != now && isVisible()) moved_.start();
}

void MenuPanel::showEvent(QShowEvent*) {
  rowsPlaced();
  moved_.stop();
}

/// Puts what is inside of the hidden panel's frame there. Where Qt takes that to be once it shows may differ by parts
/// of the frame, so only what the person moves it by is read from there.
void MenuPanel::place(const QPoint& at) {
  placedAt_ = at;
  shownAt_.reset();
  page_->verticalScrollBar()->setValue(0);  // what waits stands first
  new_.start();
  QTimer::singleShot(untilManaged, this, [this] {
    if (isVisible()) shownAt_ = pos();
  });
  setFocus();  // the first key leads to the first control; a space that was meant for a text presses none
  winId();     // makes the window
  setGeometry({at, size()});
}

void MenuPanel::openAt(const QRect& item) {
  // Not a pop-up: that would take the keys from every program, and with them those that an agent types elsewhere.
  setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
  renew();
  const QScreen* on = QGuiApplication::screenAt(item.center());
  const QRect room =
      (on ? on : QGuiApplication::primaryScreen())->availableGeometry().adjusted(edge, edge, -edge, -edge);
  const bool below = item.center().y() < room.center().y();
  const int x = item.center().x() - width() / 2, y = below ? item.bottom() + edge : item.top() - edge - height();
  place({std::clamp(x, room.left(), std::max(room.left(), room.right() - width() + 1)),
         std::clamp(y, room.top(), std::max(room.top(), room.bottom() - height() + 1))});
  bringToFront(*this);
}

/// At the edge of the screen, unless the person has it elsewhere already.
void MenuPanel::becomeWindow(Qt::WindowFlags more) {
  const bool wasWindow = windowType() == Qt::Window && !isNew_;
  if (std::exchange(more_, more) != more || !wasWindow) setWindowFlags(Qt::Window | more);
  renew();
  if (isVisible()) return;
  const QRect room = QGuiApplication::primaryScreen()->availableGeometry();
  place(wasWindow && isOnScreen({placedAt_, size()})
            ? placedAt_
            : QPoint(room.right() - width() - 3 * edge, room.top() + 5 * edge));
}

/// Whether the window, which is made by now, takes the keyboard as it comes.
void MenuPanel::activateWhenShown(bool does) {
  setAttribute(Qt::WA_ShowWithoutActivating, !does);
  windowHandle()->setProperty("_q_showWithoutActivating", !does);  // one made before does not look at the attribute
}

void MenuPanel::openAsWindow(bool quietly) {
  becomeWindow({});
  activateWhenShown(!quietly);
  if (quietly) return QWidget::show();
  bringToFront(*this);
}

void MenuPanel::comeUp() {
  if (isVisible() && !isMinimized() && isOnScreen(geometry())) {
    if (!isMenu()) picks_.keepAbove(uint32_t(winId()), above_ = true);
    return;
  }
  // Window managers give a new window the keyboard, or put it behind the one that has it, unless it takes no keys and
  // belongs above the others from the start.
  hide();
  becomeWindow(Qt::WindowStaysOnTopHint);
  activateWhenShown(false);
  windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus);
  windowHandle()->installEventFilter(this);
  showNormal();
  above_ = true;
  QTimer::singleShot(untilManaged, this, [this] {
    windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, false);
    if (above_ && isVisible()) picks_.keepAbove(uint32_t(winId()), true);
  });
}

/// Of its window. Who clicks into one that takes no keys yet goes on typing there.
bool MenuPanel::eventFilter(QObject* of, QEvent* event) {
  if (event->type() == QEvent::MouseButtonPress && !takesKeys()) {
    windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, false);
    activateWindow();
  }
  return QWidget::eventFilter(of, event);
}

void MenuPanel::rest() {
  if (std::exchange(above_, false) && isVisible() && !isMenu()) picks_.keepAbove(uint32_t(winId()), false);
}

void MenuPanel::hideEvent(QHideEvent*) {
  closed_.start();
  if (shownAt_) placedAt_ += pos() - *std::exchange(shownAt_, std::nullopt);
}

void MenuPanel::changeEvent(QEvent* event) {
  if (event->type() == QEvent::ActivationChange && !isActiveWindow()) {
    left_.start();
    if (isMenu()) hide();
  }
  if (event->type() == QEvent::WindowStateChange && isVisible() && !isMinimized()) renew();
  QWidget::changeEvent(event);
}

void MenuPanel::moveEvent(QMoveEvent* event) {
  if (event->pos() == event->oldPos()) return;
  for (QuestionCard* each : cards_) each->rest();
}

void MenuPanel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setPen(QColor(Shade::strongLine));
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void MenuPanel::pick(MenuCommand command) {
  const bool stays = command == MenuCommand::watchTab || command == MenuCommand::watchDemo;
  if (isMenu() && !stays) hide();
  rest();  // or it would cover what opens
  picks_.command(command);
}

QWidget* MenuPanel::header(const MenuPage& page) const {
  auto* made = new QWidget;
  auto* items = row(made, 0, 8);
  items->addWidget(line("plim", {.pixels = 16, .weight = QFont::Bold}), 1);
  items->addWidget(picture(dot(dotSide, page.devices.empty() ? Shade::tertiary : Shade::mint)));
  items->addWidget(line(page.connected, {.color = Shade::secondary}));
  return made;
}

QWidget* MenuPanel::cards(const MenuPage& page) const {
  if (page.waiting.empty() && page.devices.empty()) return nullptr;
  auto* made = new QWidget;
  auto* all = column(made, 0, 12);
  for (const MenuPage::Waiting& each : page.waiting) {
    auto* card = new Card;
    auto* items = row(card, 12, 10);
    items->addWidget(picture(symbol("circle-alert", 16, Shade::amber)), 0, Qt::AlignTop);
    auto* words = new QVBoxLayout;
    words->setSpacing(2);
    words->addWidget(lines(each.title, {.weight = QFont::DemiBold}));
    if (each.action && each.action->detail) {
      words->addWidget(lines(*each.action->detail, {.pixels = 12, .color = Shade::secondary}));
    }
    items->addLayout(words, 1);
    if (each.action) {
      auto* settle = small(each.action->title, Kind::primary, each.id.c_str(), [this, each] { picks_.settle(each); });
      items->addWidget(settle, 0, Qt::AlignTop);
    }
    nameControls(*card, {each.title}, each.action ? each.action->detail.value_or("") : "");
    all->addWidget(card);
  }
  for (const MenuPage::Device& each : page.devices) all->addWidget(device(page, each));
  return made;
}

QWidget* MenuPanel::device(const MenuPage& page, const MenuPage::Device& device) const {
  auto* card = new Card;
  auto* items = column(card, 12, 8);
  auto* name = new QHBoxLayout;
  name->setSpacing(10);
  name->addWidget(picture(symbol("smartphone", 16, Shade::text)));
  name->addWidget(line(device.name, {.weight = QFont::DemiBold}), 1);
  auto* drop = small(page.drop, Kind::outlined, ("drop " + std::to_string(device.link)).c_str(),
                     [this, link = device.link] { picks_.drop(link); });
  name->addWidget(drop);
  items->addLayout(name);
  auto* numbers = new QHBoxLayout;
  numbers->setSpacing(14);
  numbers->addWidget(line(device.route, {.pixels = 12, .color = Shade::secondary}));
  numbers->addWidget(line(device.numbers, {.pixels = 12, .fixed = true}), 1);
  items->addLayout(numbers);
  items->addWidget(line(device.showing, {.pixels = 12, .color = Shade::secondary}));
  nameControls(*card, {device.name});
  return card;
}

/// As high when nobody works: what is below would move under the pointer with each agent that looks.
QWidget* MenuPanel::agent(const MenuPage::Agent& agent) const {
  const bool lit = agent.stopped || agent.atWork;
  auto* card = new Card;
  card->setBorder(lit ? Shade::over(Shade::amber, 0.4, Shade::surface) : Shade::line, 1);
  auto* items = column(card, 12, 10);
  auto* status = new QHBoxLayout;
  status->setSpacing(8);
  status->addWidget(picture(dot(dotSide, lit ? Shade::amber : Shade::tertiary)));
  status->addWidget(line(agent.status, {.weight = QFont::DemiBold}), 1);
  status->addWidget(small(agent.button, agent.atWork ? Kind::warning : Kind::outlined, "stop",
                          [this, stop = !agent.stopped] { picks_.stopAgents(stop); }));
  items->addLayout(status);
  items->addWidget(line(agent.who.empty() ? " " : agent.who, {.pixels = 12, .color = Shade::secondary}));
  nameControls(*card, {}, agent.who.empty() ? agent.status : agent.status + ". " + agent.who);
  return card;
}

QWidget* MenuPanel::acts(const MenuPage::Agent& agent) const {
  if (agent.lines.empty() && agent.note.empty()) return nullptr;
  auto* card = new Card;
  auto* items = column(card, 12, 6);
  for (const MenuPage::Line& each : agent.lines) {
    auto* act = new QHBoxLayout;
    act->setSpacing(8);
    act->addWidget(line(each.time, {.pixels = 12, .color = Shade::secondary, .fixed = true}));
    act->addWidget(line(each.text, {.pixels = 12}), 1);
    if (!each.risk.empty()) {
      auto* badge = new Card(Shade::surface, 9);
      badge->setBorder(Shade::line, 1);
      auto* inside = row(badge, 1, 0);
      inside->setContentsMargins(7, 1, 7, 1);
      inside->addWidget(line(each.risk, {.pixels = 11, .color = Shade::secondary}));
      act->addWidget(badge);
    }
    items->addLayout(act);
  }
  if (!agent.note.empty()) items->addWidget(lines(agent.note, {.pixels = 11, .color = Shade::tertiary}));
  return card;
}

QWidget* MenuPanel::quality(const MenuPage& page) const {
  auto* made = new QWidget;
  auto* items = row(made, 0, 8);
  items->setContentsMargins(10, 0, 10, 0);
  items->addWidget(line(page.quality, {.pixels = 12, .color = Shade::secondary}), 1);
  auto* choices = new Segments(page.quality, page.qualities, page.chosenQuality, picks_.quality);
  choices->setFixedWidth(220);
  setType(*choices, {.pixels = 12});
  items->addWidget(choices);
  return made;
}

QWidget* MenuPanel::rows(const MenuPage& page) {
  auto* made = new QWidget;
  auto* all = column(made, 0, 0);
  for (const MenuPage::Row& each : page.rows) {
    auto* button = new MenuRowStyle(each, each.command == MenuCommand::settings ? "Ctrl+," : "");
    connect(button, &QPushButton::clicked, this, [this, command = each.command] {
      if (!moved_.isActive()) pick(command);
    });
    all->addWidget(button);
  }
  return made;
}

}  // namespace plim_host
