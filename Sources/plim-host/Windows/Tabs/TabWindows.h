#pragma once

#include <QObject>
#include <memory>

#include "PlimWords/Phrase.h"
#include "plim-host/OwnWindows/BrowserWindows.h"

namespace plim_host {

class TurnWindow;
class WatchWindow;

class TabWindows : public QObject, public BrowserWindows {
 public:
  TabWindows();
  ~TabWindows() override;
  /// Before the first window.
  void speak(PlimWords::Lang lang) { lang_ = lang; }

  void watch(std::function<void()> closed) override;
  void endWatch() override;
  void play(const PlimProtocol::PointerShow::Tutorial& tour) override;
  void turn(const PlimProtocol::TabTurn& turn, const PlimBrowserEngine::TurnAsked& asked,
            std::function<void(PlimProtocol::BrowserHand)> hand) override;
  void endTurn() override;
  void show(const PlimProtocol::BrowserView& view) override;
  void point(const PlimProtocol::BrowserPointer& pointer) override;

 private:
  PlimWords::Lang lang_ = PlimWords::Lang::ko;
  std::unique_ptr<WatchWindow> watch_;
  std::unique_ptr<TurnWindow> turn_;
};

}  // namespace plim_host
