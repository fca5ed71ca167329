#pragma once

#include "plim-host/Host/DeviceLine.h"

namespace plim_host {

/// Something happened on a device's link. Paired devices keep theirs, and hear how long the way is; they cannot do more
/// yet.
void deviceHeard(Host& host, const DeviceLine::Link& link, const PlimLink::LinkEvent& event);

}  // namespace plim_host
