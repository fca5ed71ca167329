#include "plim-host/Windows/Tabs/WatchWindow.h"

#include <QCloseEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

constexpr QSize watchSize(560, 380), least(320, 220);
constexpr int fromCorner = 16;
constexpr int titleBar = 30;  ///< what a window manager puts on top, at most

QString text(const PlimWords::Phrase& phrase, PlimWords::Lang lang) {
  return QString::fromStdString(say(phrase, lang));
}

}  // namespace

WatchWindow::WatchWindow(PlimWords::Lang lang, std::function<void()> closed)
    : empty_(text(phrase("에이전트가 plim 브라우저를 쓰면 여기에 보여요"), lang)), closed_(std::move(closed)) {
  hideFromPictures(*this);
  setWindowTitle(text(phrase("에이전트 탭 지켜보기"), lang));
  setAccessibleName(windowTitle());
  setWindowFlag(Qt::WindowStaysOnTopHint);
  setAttribute(Qt::WA_ShowWithoutActivating);
  setMinimumSize(least);
  const QRect room = screen()->availableGeometry();
  resize(watchSize.boundedTo(room.size() / 2).expandedTo(least));  // it stays above all else
  move(room.right() + 1 - width() - fromCorner, room.bottom() + 1 - height() - titleBar - fromCorner);
}

void WatchWindow::draw(const PlimProtocol::BrowserView& view) {
  if (view.tab != tab_) {
    tab_ = view.tab;
    marks_.clear();
  }
  showPicture(view.jpeg);
}

void WatchWindow::point(const PlimProtocol::BrowserPointer& pointer) {
  if (hasPicture() && pointer.tab == tab_) marks_.play(pointer);
}

void WatchWindow::play(const PlimProtocol::PointerShow::Tutorial& tour) {
  tour_ = std::make_unique<QObject>();
  for (const auto& [after, step] : PlimProtocol::PointerShow::script(tour.steps)) {
    QTimer::singleShot(int(after * 1000), tour_.get(), [this, step = step]() mutable {
      step.tab = tab_;
      point(step);
    });
  }
}

void WatchWindow::paintEvent(QPaintEvent* event) {
  TabPicture::paintEvent(event);
  QPainter painter(this);
  if (hasPicture()) return marks_.draw(painter, place());
  painter.setPen(QColor(Shade::secondary));
  painter.drawText(rect().adjusted(24, 24, -24, -24), int(Qt::AlignCenter) | Qt::TextWordWrap, empty_);
}

void WatchWindow::closeEvent(QCloseEvent* event) {
  event->accept();
  closed_();
}

}  // namespace plim_host
