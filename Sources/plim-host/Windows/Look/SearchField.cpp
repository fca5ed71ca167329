#include "plim-host/Windows/Look/SearchField.h"

#include <QShortcut>

#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {

SearchField::SearchField(const std::string& what) {
  setPlaceholderText(toQt(what));
  setAccessibleName(placeholderText());
  addAction(QIcon(symbol("search", 14, Shade::tertiary)), QLineEdit::LeadingPosition);
  setClearButtonEnabled(true);
  connect(new QShortcut(QKeySequence::Find, this), &QShortcut::activated, this,
          [this] { setFocus(Qt::ShortcutFocusReason); });
}

}  // namespace plim_host
