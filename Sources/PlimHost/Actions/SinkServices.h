#pragma once

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Shared/Errors.h"

namespace Desktop {
class Apps;
class Clipboard;
class Windows;
}  // namespace Desktop
namespace PlimCore {
struct Policy;
class SecretFilter;
class SecretStore;
}  // namespace PlimCore

namespace plim_host {

class AXReader;
class InputPoster;
class KeyboardOwner;
class KeyboardWatch;

/// What the sink and its parts work with. All of it outlives them.
struct SinkServices {
  const PlimCore::Policy& policy;
  PlimCore::SecretFilter& filter;
  AXReader& reader;
  InputPoster& input;
  KeyboardOwner& owner;
  Desktop::Apps& apps;
  Desktop::Windows& windows;
  Desktop::Clipboard& clipboard;
  KeyboardWatch& keyboard;
  PlimCore::SecretStore* vault = nullptr;  ///< missing where there is none
};

/// What one of the desktop's services could not do.
struct ActionFailed : PlimCore::AgentError {
  using AgentError::AgentError;
};

}  // namespace plim_host
