#pragma once

#include <QObject>
#include <QPointer>

#include "plim-host/OwnWindows/GuideWindows.h"

namespace plim_host {

class SetupView;
class TrialView;

class GuideWindow : public QObject, public GuideWindows {
 public:
  ~GuideWindow() override;
  void setup(const SetupPage& page, Pressed pressed, std::function<void()> closed) override;
  void setupChanged(const SetupPage& page) override;
  void setupToFront() override;
  void trial(const TrialPage& page, std::function<void()> pressed) override;

 private:
  QPointer<SetupView> setup_;
  QPointer<TrialView> trial_;
};

}  // namespace plim_host
