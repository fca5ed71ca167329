#pragma once

#include "PlimBrowserEngine/Stops/BrowserPerson.h"
#include "PlimProtocol/Messages/Browser.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Windows/Look/Rest.h"
#include "plim-host/Windows/Tabs/TabPicture.h"

class QLabel;

namespace plim_host {

/// What the person does on the picture is done in the tab.
class TabHands : public TabPicture {
 public:
  using Hand = std::function<void(PlimProtocol::BrowserHand)>;
  TabHands(std::string tab, Hand hand);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  void focusInEvent(QFocusEvent*) override { update(); }
  void focusOutEvent(QFocusEvent*) override { update(); }
  /// Tab goes to the tab; with Shift it leaves for the buttons.
  bool focusNextPrevChild(bool next) override { return !next && TabPicture::focusNextPrevChild(next); }

 private:
  struct Down {
    QPointF at;  ///< in shares of the picture
    ulong time;
  };

  std::optional<QPointF> share(QPointF at) const;
  void type(const QString& text);

  const std::string tab_;
  const Hand hand_;
  std::optional<Down> down_;
};

/// A tab of the agents' browser that is the person's turn, until they say that it is done. Only the host closes it: who
/// tries to declines.
class TurnWindow : public QWidget {
 public:
  TurnWindow(const PlimProtocol::TabTurn& turn, const PlimBrowserEngine::TurnAsked& asked, PlimWords::Lang lang,
             const TabHands::Hand& hand);

  const std::string& tab() const { return tab_; }
  /// The picture comes with the address that it shows.
  void draw(const PlimProtocol::BrowserView& view);

 protected:
  void showEvent(QShowEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  /// Says whose page it is: the person may be about to type a password there.
  void name(const std::string& site);

  const std::string tab_;
  const PlimWords::Lang lang_;
  const std::function<void()> decline_;
  TabHands* const hands_;
  QLabel* line_;
  Rest* rest_;
};

}  // namespace plim_host
