#include "plim-host/Windows/Panel/PinPicker.h"

#include <QCoreApplication>
#include <QCursor>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWidget>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {

/// One screen as it was, since nothing shows through a window where no program blends them.
class PinPicker::PickWindow : public QWidget {
 public:
  PickWindow(PinPicker& picker, const QScreen& screen, QPixmap behind)
      : picker_(picker), place_(screen.geometry()), scale_(screen.devicePixelRatio()), behind_(std::move(behind)) {
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::X11BypassWindowManagerHint);
    setWindowTitle("plim");
    setMouseTracking(true);
    setCursor(Qt::CrossCursor);
    setGeometry(place_);
  }

  /// Where the pointer is; missing when it is on another screen.
  std::optional<Desktop::Point> pointed() const {
    const QPoint at = QCursor::pos();
    return geometry().contains(at) ? std::optional(onDesktop(mapFromGlobal(at))) : std::nullopt;
  }

  void outline(std::optional<Desktop::Rectangle> frame) {
    outline_ = frame ? QRectF((frame->x - place_.x()) / scale_, (frame->y - place_.y()) / scale_, frame->width / scale_,
                              frame->height / scale_)
                     : QRectF();
    update();
  }

 protected:
  void mouseMoveEvent(QMouseEvent* event) override { picker_.moved(onDesktop(event->position())); }
  void mousePressEvent(QMouseEvent* event) override {
    if (event->button() == Qt::LeftButton) return picker_.finish(onDesktop(event->position()));
    picker_.finish(std::nullopt);
  }
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.drawPixmap(rect(), behind_);
    painter.fillRect(rect(), QColor(0, 0, 0, 20));
    if (outline_.isEmpty()) return;
    QColor mint(Shade::mint);
    painter.setPen(QPen(mint, 2));
    mint.setAlphaF(0.12f);
    painter.setBrush(mint);
    painter.drawRect(outline_.adjusted(-1, -1, 1, 1));
  }

 private:
  /// Screens lie where the desktop has them; what is on them is drawn larger on dense ones.
  Desktop::Point onDesktop(QPointF at) const { return {place_.x() + at.x() * scale_, place_.y() + at.y() * scale_}; }

  PinPicker& picker_;
  const QRect place_;
  const double scale_;
  const QPixmap behind_;
  QRectF outline_;
};

/// Has the keyboard for itself, and is no more than a dot that a picture may show.
class PinPicker::KeyKeeper : public QWidget {
 public:
  explicit KeyKeeper(PinPicker& picker) : picker_(picker) {
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::X11BypassWindowManagerHint);
    hideFromPictures(*this);
    readWhenShown(said_);
    setGeometry(0, 0, 1, 1);
    show();
    activateWindow();  // keys that come while the focus is on a window that hides are lost
    grabKeyboard();
  }

  void tell(const std::string& text) {
    if (said_.text() == toQt(text)) return;
    said_.hide();
    said_.setText(toQt(text));
    said_.show();
  }

  /// What was typed, and what is still on its way here.
  void give(QWidget& to) {
    to_ = &to;
    releaseKeyboard();
    for (const auto& each : std::exchange(typed_, {})) hand(*each);
  }
  bool isGiven() const { return to_; }

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    if (picker_.pick_.done) {
      picker_.pressed(*event);
    } else if (to_) {
      hand(*event);
    } else {
      typed_.emplace_back(event->clone());
    }
  }

 private:
  void hand(QKeyEvent& event) {
    if (to_) QCoreApplication::sendEvent(to_, &event);
  }

  PinPicker& picker_;
  QLabel said_{this};
  std::vector<std::unique_ptr<QKeyEvent>> typed_;
  QPointer<QWidget> to_;
};

PinPicker::PinPicker(CommentWindows::Pick pick) : pick_(std::move(pick)) {
  std::vector<QPixmap> screens;
  for (QScreen* each : QGuiApplication::screens()) screens.push_back(each->grabWindow(0));
  keys_ = std::make_unique<KeyKeeper>(*this);  // before anybody sees something to click on
  for (size_t at = 0; at < screens.size(); at++) {
    const QScreen& screen = *QGuiApplication::screens()[int(at)];
    windows_.push_back(std::make_unique<PickWindow>(*this, screen, screens[at]));
    windows_.back()->show();
  }
  keys_->tell(pick_.keys);
}

PinPicker::~PinPicker() = default;

/// Without a mouse arrows move the pointer, with Shift by little, and Return is the click.
void PinPicker::pressed(const QKeyEvent& event) {
  const int step = event.modifiers() & Qt::ShiftModifier ? 2 : 24;
  switch (event.key()) {
    case Qt::Key_Escape:
      return finish(std::nullopt);
    case Qt::Key_Left:
      return QCursor::setPos(QCursor::pos() - QPoint(step, 0));
    case Qt::Key_Right:
      return QCursor::setPos(QCursor::pos() + QPoint(step, 0));
    case Qt::Key_Up:
      return QCursor::setPos(QCursor::pos() - QPoint(0, step));
    case Qt::Key_Down:
      return QCursor::setPos(QCursor::pos() + QPoint(0, step));
    case Qt::Key_Return:
    case Qt::Key_Enter:
      break;
    default:
      return;
  }
  for (const auto& each : windows_) {
    if (const auto point = each->pointed()) return finish(point);
  }
}

void PinPicker::finish(std::optional<Desktop::Point> point) {
  const auto done = std::exchange(pick_.done, nullptr);
  if (!done) return;
  for (const auto& each : windows_) each->hide();
  done(point);
  constexpr int patience = 3000;  // for the window that was to take the keys
  point ? QTimer::singleShot(patience, this, qOverload<>(&PinPicker::giveKeys)) : deleteLater();
}

void PinPicker::giveKeys(QWidget& window, QWidget& field) {
  next_ = &field;
  window.installEventFilter(this);
  if (window.isActiveWindow()) giveKeys();
}

bool PinPicker::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::WindowActivate) giveKeys();
  return false;
}

void PinPicker::giveKeys() {
  if (keys_->isGiven()) return;
  constexpr int onTheirWay = 500;
  if (next_) keys_->give(*next_);
  QTimer::singleShot(onTheirWay, this, &QObject::deleteLater);
}

void PinPicker::moved(Desktop::Point to) {
  if (std::exchange(looking_, true)) return;
  pick_.under(to, [self = QPointer(this)](const CommentWindows::Under& under) {
    later(qApp, [=] {
      if (self) self->show(under);
    });
  });
}

void PinPicker::show(const CommentWindows::Under& under) {
  looking_ = false;
  for (const auto& each : windows_) each->outline(under.frame);
  if (!under.about.empty()) keys_->tell(under.about);
}

}  // namespace plim_host
