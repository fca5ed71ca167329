#pragma once

#include <QAbstractButton>

namespace plim_host {

/// To programs that read the screen this is a check box, or one of several radio buttons, that has its accessible name
/// and lies where the whole of it is. Of one that draws itself they would get the place where Qt's own style has the
/// mark. Before it gets a text.
void tellWhole(QAbstractButton& button);

}  // namespace plim_host
