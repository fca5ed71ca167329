#pragma once

#include <QWidget>

#include "PlimHost/VaultDesk/VaultBrowser.h"

class QMenu;
class QPushButton;

namespace plim_host {

/// The vault as it is shown, and who hears what becomes of what is picked there.
struct VaultInHand {
  std::shared_ptr<const VaultBrowser> vault;
  std::function<Reply()> reply;  ///< for the next thing that is sent

  const VaultBrowser* operator->() const { return vault.get(); }
};

/// Opens by a click and by the keyboard; without entries it cannot.
QPushButton* menuButton(const VaultInHand& vault, const VaultPane::Menu& menu);
/// Gone once it is closed.
QMenu* menuOf(QWidget* over, const VaultInHand& vault, const VaultMenu& entries);

/// What stands at the right of the vault's window.
QWidget* detailView(const VaultInHand& vault, const VaultBrowser::Detail& detail);
QWidget* noticeView(const VaultBrowser::Notice& notice);

}  // namespace plim_host
