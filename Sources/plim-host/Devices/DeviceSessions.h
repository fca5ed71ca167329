#pragma once

#include "plim-host/Host/DeviceLine.h"

namespace plim_host {

/// Something happened on a device's link.
void deviceHeard(Host& host, const DeviceLine::Link& link, const PlimLink::LinkEvent& event);

}  // namespace plim_host
