#include "plim-host/Windows/Panel/AgentPill.h"

#include <QBitmap>
#include <QCursor>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QStyle>
#include <algorithm>

#include "PlimHost/Windows/HiddenWindows.h"
#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int textWidth = 320;
constexpr int fromTop = 8;
constexpr int fadeIn = 180, fadeOut = 250;
constexpr int everyTick = 100;

}  // namespace

/// What goes on: a dot that breathes, an eye, or the time that is left of a wait.
class AgentPill::Mark : public QWidget {
 public:
  explicit Mark(const AgentPill& pill) : pill_(pill) {
    setFixedSize(22, 22);
    breath_.setKeyValues({{0, 1.0}, {0.5, 0.35}, {1, 1.0}});
    breath_.setDuration(1600);
    breath_.setLoopCount(-1);
    connect(&breath_, &QVariantAnimation::valueChanged, this, [this] { update(); });
  }

  void breathe(bool on) {
    breath_.stop();
    // Who wants no movement has turned the desktop's animations off.
    if (on && style()->styleHint(QStyle::SH_Widget_Animation_Duration)) breath_.start();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    if (!pill_.look_) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    auto drawing = [&](const char* name, int side, QRgb color) {
      painter.drawPixmap((width() - side) / 2, (height() - side) / 2, symbol(name, side, color));
    };
    switch (pill_.look_->mark) {
      case PillLook::Mark::acting:
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(Shade::amber));
        if (breath_.state() == QAbstractAnimation::Running) painter.setOpacity(breath_.currentValue().toDouble());
        painter.drawEllipse(QPointF(11, 11), 4, 4);
        break;
      case PillLook::Mark::reading:
        return drawing("eye", 16, Shade::secondary);
      case PillLook::Mark::stopped:
        painter.fillRect(7, 7, 8, 8, QColor(Shade::secondary));
        break;
      case PillLook::Mark::waiting: {
        constexpr int whole = 360 * 16, top = 90 * 16;
        const QRectF ring(2.5, 2.5, 17, 17);
        painter.setPen(QPen(QColor(Shade::raised), 2.5));
        painter.drawEllipse(ring);
        painter.setPen(QPen(QColor(Shade::amber), 2.5, Qt::SolidLine, Qt::RoundCap));
        painter.drawArc(ring, top, -int(whole * std::min(1.0, pill_.left() / pill_.look_->total)));
        return drawing("pause", 10, Shade::amber);
      }
    }
  }

 private:
  const AgentPill& pill_;
  QVariantAnimation breath_;
};

AgentPill::AgentPill(std::function<void(bool)> stop)
    : mark_(new Mark(*this)),
      title_(new ShortenedLabel("", {.weight = QFont::DemiBold}, Qt::ElideRight)),
      detail_(new ShortenedLabel("", {.pixels = 12, .color = Shade::secondary}, Qt::ElideRight)),
      button_(new MacActionStyle("", MacActionStyle::Kind::warning, MacActionStyle::Size::small,
                                 [this, stop = std::move(stop)] {
                                   if (look_) stop(look_->mark != PillLook::Mark::stopped);
                                 })),
      fade_(this, "windowOpacity") {
  hideFromPictures(*this);
  setWindowTitle(toQt(HiddenWindows::pillTitle));
  setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus |
                 Qt::X11BypassWindowManagerHint);
  setAttribute(Qt::WA_ShowWithoutActivating);
  button_->setFocusPolicy(Qt::NoFocus);
  auto* items = row(this, 6, 12);
  items->setContentsMargins(12, 6, 6, 6);
  auto* words = new QVBoxLayout;
  words->setSpacing(1);
  for (QLabel* each : {title_, detail_}) {
    each->setMaximumWidth(textWidth);
    words->addWidget(each);
  }
  items->addWidget(mark_);
  items->addLayout(words);
  items->addWidget(button_);
  connect(&ticks_, &QTimer::timeout, this, &AgentPill::tick);
  end_.setSingleShot(true);
  connect(&end_, &QTimer::timeout, this, &AgentPill::leave);
  connect(&fade_, &QPropertyAnimation::finished, this, [this] {
    if (windowOpacity() != 0) return;
    mark_->breathe(false);
    hide();
  });
}

double AgentPill::left() const { return std::max(0.0, look_->seconds - double(since_.elapsed()) / 1000); }

void AgentPill::show(const std::optional<PillLook>& look) {
  ticks_.stop();
  end_.stop();
  if (!look) return leave();
  look_ = look;
  since_.start();
  title_->setText(QString::fromStdString(look->title));
  button_->setText(QString::fromStdString(look->button));
  button_->setKind(look->mark == PillLook::Mark::stopped ? MacActionStyle::Kind::secondary
                                                         : MacActionStyle::Kind::warning);
  button_->updateGeometry();
  tick();
  mark_->breathe(look->mark == PillLook::Mark::acting);
  place();
  if (look->mark == PillLook::Mark::waiting) ticks_.start(everyTick);
  end_.start(std::max(50, int(look->seconds * 1000)));
}

void AgentPill::tick() {
  detail_->setText(QString::fromStdString(look_->detail(left())));
  update();
}

/// As large as its words need, at the top of the screen with the pointer.
void AgentPill::fit() {
  const QScreen* on = QGuiApplication::screenAt(QCursor::pos());
  if (!on) on = QGuiApplication::primaryScreen();
  if (!on) return;
  layout()->activate();
  const QSize size = sizeHint();
  const QRect room = on->availableGeometry();
  setGeometry({QPoint(room.center().x() - size.width() / 2, room.top() + fromTop), size});
}

/// The desktop's own font may come after the words, which then need more room.
bool AgentPill::event(QEvent* event) {
  const bool isDone = QWidget::event(event);
  if (event->type() == QEvent::LayoutRequest && isVisible() && sizeHint().width() > width()) fit();
  return isDone;
}

void AgentPill::resizeEvent(QResizeEvent*) {
  QBitmap shape(size());
  shape.clear();
  QPainter painter(&shape);
  painter.setBrush(Qt::color1);
  painter.drawRoundedRect(rect().adjusted(0, 0, -1, -1), height() / 2.0, height() / 2.0);
  painter.end();
  setMask(shape);
}

void AgentPill::place() {
  fit();
  if (!isVisible()) {
    setWindowOpacity(0);
    QWidget::show();
  }
  raise();
  fade_.stop();
  fade_.setDuration(fadeIn);
  fade_.setEndValue(1.0);
  fade_.start();
}

void AgentPill::leave() {
  if (!isVisible()) return;
  fade_.stop();
  fade_.setDuration(fadeOut);
  fade_.setEndValue(0.0);
  fade_.start();
}

void AgentPill::paintEvent(QPaintEvent*) {
  if (!look_) return;
  const bool lit = look_->mark == PillLook::Mark::acting || look_->mark == PillLook::Mark::waiting;
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  // The shape of the window cuts off what is smooth: its edge is one full line.
  painter.fillRect(rect(), QColor(lit ? Shade::over(Shade::amber, 0.5, Shade::surface) : Shade::raised));
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(Shade::surface));
  const QRectF inside = QRectF(rect()).adjusted(1, 1, -1, -1);
  painter.drawRoundedRect(inside, inside.height() / 2, inside.height() / 2);
}

}  // namespace plim_host
