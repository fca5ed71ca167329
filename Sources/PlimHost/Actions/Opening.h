#pragma once

#include "PlimCore/Actions/Action.h"

namespace Desktop {
class Apps;
class Windows;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Opens an address, and waits until its application shows what it opened: one that runs goes on showing the page
/// before for a while. Throws an AgentError when it cannot be opened.
void openAddress(Desktop::Apps& apps, Desktop::Windows& windows, const PlimCore::Action::OpenURL& address,
                 const PlimCore::Policy& policy);

}  // namespace plim_host
