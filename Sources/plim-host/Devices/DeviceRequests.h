#pragma once

namespace plim_host {

struct DeviceMessage;

/// What a device asks of the host's services: options, menus, the history, an answer to a card. Dropped when it cannot
/// be read, or is of a kind that only the host sends.
void request(const DeviceMessage& message);

}  // namespace plim_host
