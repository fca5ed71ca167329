#pragma once

#include "plim-host/Loop/Event.h"

namespace plim_host {

/// The programs that fill forms are answered from now on.
Event fillLineOpened();
/// The extension in the person's browser has asked for something.
Event browserFills();
/// Brings what programs may suggest in step with the vault, as far as the person wants that. Returns at once.
void refreshFillIDs(Host& host);

}  // namespace plim_host
