#pragma once

#include <QWidget>

#include "PlimHost/VaultDesk/VaultBrowser.h"

class QMenu;
class QPushButton;

namespace plim_host {

/// Does what was picked, once the person agreed or typed a name where it asks for that.
void carryOut(QWidget* over, const VaultBrowser& vault, const VaultCommand& command);

/// Opens by a click and by the keyboard; without entries it cannot.
QPushButton* menuButton(const std::shared_ptr<const VaultBrowser>& vault, const VaultPane::Menu& menu);
/// Gone once it is closed.
QMenu* menuOf(QWidget* over, const std::shared_ptr<const VaultBrowser>& vault, const VaultMenu& entries);

/// What stands at the right of the vault's window.
QWidget* detailView(const std::shared_ptr<const VaultBrowser>& vault, const VaultBrowser::Detail& detail);
QWidget* noticeView(const VaultBrowser::Notice& notice);

}  // namespace plim_host
