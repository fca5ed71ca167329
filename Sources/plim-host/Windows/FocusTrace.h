#pragma once

#include <QObject>
#include <QPointer>
#include <QWindow>
#include <memory>

#include "Desktop/Apps/Apps.h"
#include "plim-host/OwnWindows/HostWindows.h"

namespace plim_host {

/// Notes in the log where the keyboard goes: which application comes to the front, and which window of ours gets or
/// loses the keys.
class FocusTrace : public QObject {
 public:
  explicit FocusTrace(FocusServices services);

 private:
  void frontIs(const Desktop::App& app) const;
  void focusIs(QWindow* window);
  void note(const QWindow* window, const char* what) const;
  std::string lastPress() const;

  const FocusServices services_;
  QPointer<QWindow> focused_;
  std::unique_ptr<Desktop::Apps::Watch> front_;
};

}  // namespace plim_host
