#pragma once

class QDialog;

namespace plim_host {

struct RevealedItem;

/// Shows a kept value to its owner. The dialog goes when it is closed, and its texts with it.
QDialog* revealDialog(const RevealedItem& item);

}  // namespace plim_host
