#pragma once

#include <QWidget>

#include "plim-host/OwnWindows/GuideWindows.h"

class QVBoxLayout;

namespace plim_host {

class FittedPage;
class MacActionStyle;

/// The first steps on a new machine, one under the other. It is gone when the person closes it.
class SetupView : public QWidget {
 public:
  SetupView(GuideWindows::Pressed pressed, std::function<void()> closed);

  void show(const SetupPage& page);

 protected:
  void closeEvent(QCloseEvent*) override { closed_(); }

 private:
  QWidget* header(const SetupPage& page) const;
  QWidget* step(size_t place, const SetupPage::Step& step) const;
  MacActionStyle* button(size_t place, const SetupPage::Step& step, bool also) const;
  QWidget* note(const std::string& text) const;

  const GuideWindows::Pressed pressed_;
  const std::function<void()> closed_;
  QWidget* const content_ = new QWidget;
  FittedPage* const fitted_;
  QWidget* page_ = nullptr;
};

}  // namespace plim_host
