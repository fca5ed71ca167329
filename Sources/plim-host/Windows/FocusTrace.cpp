#include "plim-host/Windows/FocusTrace.h"

#include <fmt/format.h>
#include <unistd.h>

#include <QApplication>
#include <QWidget>
#include <cmath>

namespace plim_host {
namespace {

/// The name of the window's class, without its namespace.
std::string kind(const QWindow* window) {
  std::string name = window->metaObject()->className();
  for (const QWidget* each : QApplication::topLevelWidgets()) {
    if (each->windowHandle() == window) name = each->metaObject()->className();
  }
  return name.substr(name.rfind(':') + 1);
}

bool hasTitleBar(const QWindow* window) {
  return (window->type() == Qt::Window || window->type() == Qt::Dialog) && !(window->flags() & Qt::FramelessWindowHint);
}

}  // namespace

FocusTrace::FocusTrace(FocusServices services)
    : services_(std::move(services)), front_(services_.apps.onFront([this](const Desktop::App& app) {
        QMetaObject::invokeMethod(
            this, [this, app] { frontIs(app); }, Qt::QueuedConnection);
      })) {
  connect(qApp, &QGuiApplication::focusWindowChanged, this, &FocusTrace::focusIs);
}

void FocusTrace::frontIs(const Desktop::App& app) const {
  services_.log(fmt::format("focus: front is {}{}; {}", app.id, app.pid == getpid() ? " (plim)" : "", lastPress()));
}

void FocusTrace::focusIs(QWindow* window) {
  if (focused_) note(focused_, "lost key");
  if (window) note(window, "became key");
  focused_ = window;
}

void FocusTrace::note(const QWindow* window, const char* what) const {
  if (!hasTitleBar(window)) return;
  const auto front = services_.apps.front();
  services_.log(fmt::format("focus: plim window {} ({}, app active {}, front {}, modal {})", what, kind(window),
                            QGuiApplication::applicationState() == Qt::ApplicationActive, front ? front->id : "none",
                            QApplication::activeModalWidget() != nullptr));
}

std::string FocusTrace::lastPress() const {
  const std::optional<FocusServices::Press> press = services_.lastPress();
  if (!press) return "no phone press yet";
  std::string on = "on no plim window";
  for (const QWindow* each : QGuiApplication::topLevelWindows()) {
    if (!each->isVisible() || !QRectF(each->frameGeometry()).contains(press->x, press->y)) continue;
    on = "on a plim window (" + kind(each) + ")";
    break;
  }
  return fmt::format("phone press {:.1f} s ago at {:.0f},{:.0f} {}", press->ago, std::trunc(press->x) + 0.0,
                     std::trunc(press->y) + 0.0, on);
}

}  // namespace plim_host
