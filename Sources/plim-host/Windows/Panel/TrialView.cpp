#include "plim-host/Windows/Panel/TrialView.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <QStyle>
#include <QVariantAnimation>

#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int target = 148;
constexpr double widest = 1.28, narrowest = 1.02;

/// A round button with a ring that grows from it and fades.
class Target : public QPushButton {
 public:
  explicit Target(const std::string& title) : QPushButton(QString::fromStdString(title)) {
    const int side = int(target * widest) + 4;
    setFixedSize(side, side);
    setAttribute(Qt::WA_Hover);
    setType(*this, {.pixels = 22, .weight = QFont::Bold});
    // Who wants no movement has turned the desktop's animations off.
    if (!style()->styleHint(QStyle::SH_Widget_Animation_Duration)) return;
    ring_.setStartValue(0.0);
    ring_.setEndValue(1.0);
    ring_.setDuration(1600);
    ring_.setEasingCurve(QEasingCurve::OutQuad);
    ring_.setLoopCount(-1);
    connect(&ring_, &QVariantAnimation::valueChanged, this, [this] { update(); });
    ring_.start();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    const bool near = underMouse() || hasFocus();
    const QPointF middle = QRectF(rect()).center();
    const double grown = ring_.state() == QAbstractAnimation::Running ? ring_.currentValue().toDouble() : 0;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (!near) {
      QColor mint(Shade::mint);
      mint.setAlphaF(float(0.6 * (1 - grown)));
      painter.setPen(QPen(mint, 2));
      const double ring = target / 2.0 * (narrowest + (widest - narrowest) * grown);
      painter.drawEllipse(middle, ring, ring);
    }
    painter.setPen(QColor(near ? Shade::mint : Shade::edge));
    painter.setBrush(QColor(near ? Shade::mint : Shade::raised));
    const double radius = target / 2.0 * (near ? 1.04 : 1);
    painter.drawEllipse(middle, radius, radius);
    painter.setPen(QColor(near ? Shade::onMint : Shade::text));
    painter.drawText(rect(), Qt::AlignCenter, text());
  }
  bool hitButton(const QPoint& at) const override {
    const QPointF from = QRectF(rect()).center() - at;
    return QPointF::dotProduct(from, from) <= target * target / 4.0;
  }

 private:
  QVariantAnimation ring_;
};

}  // namespace

TrialView::TrialView(const TrialPage& page, std::function<void()> pressed) {
  setAttribute(Qt::WA_DeleteOnClose);
  setWindowTitle("plim");
  setWindowFlags(Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint);
  if (const QScreen* screen = QGuiApplication::screens().value(0)) setGeometry(screen->geometry());
  setWindowState(Qt::WindowFullScreen);
  setFocusPolicy(Qt::StrongFocus);
  setFocus();  // and not the target, which would look as if the pointer were there

  auto* frame = new QWidget;
  frame->setFixedSize(640, 280);
  auto* items = row(frame, 40, 40);
  auto* words = new QVBoxLayout;
  words->setSpacing(14);
  words->addStretch();
  words->addWidget(wrapped(page.title, {.pixels = 28, .weight = QFont::Bold}));
  words->addWidget(wrapped(page.said, {.pixels = 15, .color = Shade::secondary}));
  words->addStretch();
  items->addLayout(words, 1);
  auto* button = new Target(page.target);
  items->addWidget(button);
  column(this, 0, 0)->addWidget(frame, 0, Qt::AlignCenter);

  connect(button, &QPushButton::clicked, this, [this, pressed = std::move(pressed)] {
    pressed();
    close();
  });
  connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &QWidget::close);
}

}  // namespace plim_host
