#include "plim-host/Windows/Panel/GuideWindow.h"

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Panel/SetupView.h"
#include "plim-host/Windows/Panel/TrialView.h"

namespace plim_host {

GuideWindow::~GuideWindow() {
  delete setup_;
  delete trial_;
}

void GuideWindow::setup(const SetupPage& page, Pressed pressed, std::function<void()> closed) {
  later(this, [=, this] {
    if (setup_) return setup_->show(page);
    setup_ = new SetupView(pressed, closed);
    setup_->show(page);
    bringToFront(*setup_);
  });
}

void GuideWindow::setupChanged(const SetupPage& page) {
  later(this, [=, this] {
    if (setup_) setup_->show(page);
  });
}

void GuideWindow::setupToFront() {
  later(this, [this] {
    if (setup_) bringToFront(*setup_);
  });
}

void GuideWindow::trial(const TrialPage& page, std::function<void()> pressed) {
  later(this, [=, this] {
    if (!trial_) trial_ = new TrialView(page, pressed);
    bringToFront(*trial_);
  });
}

}  // namespace plim_host
