#pragma once

#include "PlimCore/Actions/Action.h"

namespace plim_host {

class AXReader;
class KeyboardWatch;

/// Opens an address, and waits until its application shows what it opened: one that runs goes on showing the page
/// before for a while. Throws an AgentError when it cannot be opened.
void openAddress(AXReader& reader, const KeyboardWatch& keyboard, const PlimCore::Action::OpenURL& address);

}  // namespace plim_host
