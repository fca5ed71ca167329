#pragma once

#include <QApplication>
#include <QWidget>
#include <utility>

#include "PlimHost/Person/Outcome.h"

namespace plim_host {

/// The host's own windows are dark, whatever the desktop looks like, and Escape and Ctrl+W close them. Once, before the
/// first window.
void dress(QApplication& app);

/// No agent and no device sees the window, nor what opens from it: dialogs, menus, lists. Before it is shown.
void hideFromPictures(QWidget& window);

/// What the window's screen has room for.
QSize largest(const QWidget& window);

/// In the middle of the screen, and smaller than usual, or than its least size, where that is.
void placeInMiddle(QWidget& window, QSize usual);

/// Up and to the left as far as it takes for all of it to be seen.
void keepOnScreen(QWidget& window);

/// Some screen has the middle of this place: a monitor that it lay on may be gone.
bool isOnScreen(const QRect& place);

/// Shows the window, before the others and with the keyboard; in the middle of the screen the first time, unless it was
/// moved, and when it lies on none.
void bringToFront(QWidget& window);

/// Does the work on the thread of the windows, after what that is doing now; nothing once `on` is gone. From any
/// thread.
template <typename Work>
void later(QObject* on, Work work) {
  QMetaObject::invokeMethod(on, std::move(work), Qt::QueuedConnection);
}

/// Has the outcome of what a control sends told on the thread of the windows; to nobody once the control is gone.
Reply hear(QObject* control, std::function<void(const Outcome&)> told);

}  // namespace plim_host
