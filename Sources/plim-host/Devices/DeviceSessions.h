#pragma once

#include <memory>

#include "PlimLink/QUICLink.h"

namespace plim_host {

struct Host;

/// Something happened on a device's link. Paired devices keep theirs, and hear how long the way is; they cannot do more
/// yet.
void deviceHeard(Host& host, const std::shared_ptr<PlimLink::QUICLink>& link, const PlimLink::LinkEvent& event);

}  // namespace plim_host
