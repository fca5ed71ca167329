#pragma once

#include <QAbstractButton>

namespace plim_host {

/// Programs that read the screen are told the place of the whole control. Of a check box or radio button that draws
/// itself they would get the place where Qt's own style has the mark.
void tellWhole(QAbstractButton& button);

}  // namespace plim_host
