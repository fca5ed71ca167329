#include "plim-host/Windows/Tabs/TurnWindow.h"

#include <QClipboard>
#include <QCloseEvent>
#include <QGuiApplication>
#include <QPainter>
#include <algorithm>

#include "Base/Text/URL.h"
#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using PlimProtocol::BrowserHand;
using PlimWords::phrase;
using Kind = BrowserHand::Kind;

constexpr QSize turnSize(960, 660);
constexpr double pixelsOfNotch = 60;  ///< one step of a wheel

const char* nameOf(int key) {
  switch (key) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
      return "return";
    case Qt::Key_Backspace:
      return "delete";
    case Qt::Key_Tab:
      return "tab";
    case Qt::Key_Escape:
      return "escape";
    case Qt::Key_Left:
      return "left";
    case Qt::Key_Right:
      return "right";
    case Qt::Key_Down:
      return "down";
    case Qt::Key_Up:
      return "up";
    default:
      return nullptr;
  }
}

/// Copied text as a field takes it. A line break or tab in it would be pressed as a key, and could send the form.
QString inOneLine(QString text) {
  while (!text.isEmpty() && text.back().category() == QChar::Other_Control) text.chop(1);
  for (QChar& each : text) {
    if (each.category() == QChar::Other_Control) each = ' ';
  }
  return text;
}

/// What the person is to do there, as the agent says.
QWidget* wishOf(const PlimBrowserEngine::TurnAsked& asked, PlimWords::Lang lang) {
  constexpr int mostLines = 4;
  auto* made = new QWidget;
  auto* items = column(made, 0, 2);
  items->setContentsMargins(12, 8, 12, 8);
  items->addWidget(plain(wrapped(say(phrase("%@의 부탁이에요", asked.who), lang), {.weight = QFont::DemiBold})));
  items->addWidget(plain(wrapped("“" + asked.said + "”", {.color = Shade::secondary}, mostLines)));
  return made;
}

}  // namespace

TabHands::TabHands(std::string tab, Hand hand) : tab_(std::move(tab)), hand_(std::move(hand)) {
  setFocusPolicy(Qt::StrongFocus);
  setAttribute(Qt::WA_InputMethodEnabled);
}

void TabHands::paintEvent(QPaintEvent* event) {
  TabPicture::paintEvent(event);
  if (!hasFocus()) return;
  QPainter painter(this);
  painter.setPen(QPen(QColor(Shade::mint), 2));
  painter.drawRect(rect().adjusted(1, 1, -1, -1));
}

std::optional<QPointF> TabHands::share(QPointF at) const {
  const QRectF picture = place();
  if (!hasPicture() || !picture.contains(at)) return std::nullopt;  // nobody presses what they do not see
  return QPointF((at.x() - picture.left()) / picture.width(), (at.y() - picture.top()) / picture.height());
}

void TabHands::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  const std::optional<QPointF> at = share(event->position());
  down_ = at ? std::optional(Down{*at, ulong(event->timestamp())}) : std::nullopt;
}

void TabHands::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !down_) return;
  const Down down = *std::exchange(down_, std::nullopt);
  const double held = (double(event->timestamp()) - double(down.time)) / 1000;
  hand_({.tab = tab_, .kind = Kind::tap, .x = down.at.x(), .y = down.at.y(), .held = std::max(0.0, held)});
}

void TabHands::wheelEvent(QWheelEvent* event) {
  const QPointF moved =
      event->pixelDelta().isNull() ? QPointF(event->angleDelta()) * pixelsOfNotch / 120 : QPointF(event->pixelDelta());
  const QRectF picture = place();
  if (moved.isNull() || picture.height() <= 0) return;
  BrowserHand hand{.tab = tab_, .kind = Kind::scroll};
  if (const std::optional<QPointF> at = share(event->position())) {
    hand.x = at->x();
    hand.y = at->y();
  }
  hand.dx = -moved.x() / picture.width();
  hand.dy = -moved.y() / picture.height();
  hand_(hand);
}

void TabHands::keyPressEvent(QKeyEvent* event) {
  if (event->matches(QKeySequence::Paste)) return type(inOneLine(QGuiApplication::clipboard()->text()));
  if (const char* name = nameOf(event->key())) return hand_({.tab = tab_, .kind = Kind::key, .text = name});
  if (event->modifiers() & (Qt::ControlModifier | Qt::MetaModifier)) return event->ignore();
  type(event->text());
}

void TabHands::inputMethodEvent(QInputMethodEvent* event) { type(event->commitString()); }

void TabHands::type(const QString& text) {
  // Keys such as Delete bring characters that are no text.
  if (text.isEmpty() || std::ranges::any_of(text, [](QChar each) { return each.category() == QChar::Other_Control; })) {
    return;
  }
  hand_({.tab = tab_, .kind = Kind::text, .text = text.toStdString()});
}

TurnWindow::TurnWindow(const PlimProtocol::TabTurn& turn, const PlimBrowserEngine::TurnAsked& asked,
                       PlimWords::Lang lang, const TabHands::Hand& hand)
    : tab_(*turn.tab),
      lang_(lang),
      decline_([hand, tab = tab_] { hand({.tab = tab, .kind = Kind::decline}); }),
      hands_(new TabHands(tab_, hand)),
      line_(wrapped("", {.pixels = 12, .color = Shade::secondary})) {
  hideFromPictures(*this);
  setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint);
  setAttribute(Qt::WA_ShowWithoutActivating);
  placeInMiddle(*this, turnSize);
  name(turn.site.value_or(""));
  hands_->setAccessibleDescription(
      toQt(say(phrase("페이지의 그림이라 읽어 드리지 못해요. Shift+Tab을 누르면 버튼으로 가요"), lang)));

  auto* bar = new QHBoxLayout;
  bar->setContentsMargins(12, 8, 12, 8);
  bar->setSpacing(10);
  bar->addWidget(line_, 1);
  auto* buttons = new QWidget;
  auto* row = new QHBoxLayout(buttons);
  row->setContentsMargins(0, 0, 0, 0);
  row->setSpacing(10);
  auto add = [&](const PlimWords::Phrase& title, MacActionStyle::Kind kind, std::function<void()> end) {
    row->addWidget(
        new MacActionStyle(say(title, lang), kind, MacActionStyle::Size::regular, [this, end = std::move(end)] {
          if (rest_->isOver()) end();
        }));
  };
  add(asked.isWindow ? phrase("앞 페이지로 돌아가기") : phrase("거절"), MacActionStyle::Kind::secondary, decline_);
  add(phrase("다 했어요"), MacActionStyle::Kind::primary,
      [hand, tab = tab_] { hand({.tab = tab, .kind = Kind::done}); });
  rest_ = new Rest(buttons);
  bar->addWidget(buttons);
  QVBoxLayout* all = column(this, 0, 0);
  if (!asked.said.empty()) all->addWidget(wishOf(asked, lang));
  all->addWidget(hands_, 1);
  all->addLayout(bar);
  hands_->setFocus();
}

void TurnWindow::name(const std::string& site) {
  setWindowTitle(QString::fromStdString(say(phrase("에이전트 탭 · %@", site), lang_)));
  hands_->setAccessibleName(windowTitle());
  line_->setText(toQt(say(phrase("%@ · 에이전트 탭이에요. 여기서 누르고 입력하면 그 탭에 들어가요.", site), lang_)));
}

void TurnWindow::draw(const PlimProtocol::BrowserView& view) {
  const std::optional<Base::URL> address = Base::URL::parse(view.url);
  const std::string host = address ? address->host.value_or("") : "";
  if (!view.url.empty()) name(host.empty() ? view.url : host);
  hands_->showPicture(view.jpeg);
}

void TurnWindow::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  rest_->begin();
}

void TurnWindow::closeEvent(QCloseEvent* event) {
  // There is no button for it, but some window managers have one all the same.
  event->ignore();
  decline_();
}

}  // namespace plim_host
