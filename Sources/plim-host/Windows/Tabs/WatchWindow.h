#pragma once

#include "PlimWords/Phrase.h"
#include "plim-host/Windows/Tabs/PointerMarks.h"
#include "plim-host/Windows/Tabs/TabPicture.h"

namespace plim_host {

/// Shows the agents' tab with what their pointer does there.
class WatchWindow : public TabPicture {
 public:
  WatchWindow(PlimWords::Lang lang, std::function<void()> closed);

  /// A picture of another tab begins anew.
  void draw(const PlimProtocol::BrowserView& view);
  /// Only for the tab that is shown.
  void point(const PlimProtocol::BrowserPointer& pointer);
  /// In place of a tour that still goes on.
  void play(const PlimProtocol::PointerShow::Tutorial& tour);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  const QString empty_;
  const std::function<void()> closed_;
  std::string tab_;
  PointerMarks marks_{[this] { update(); }};
  std::unique_ptr<QObject> tour_;
};

}  // namespace plim_host
