#pragma once

#include "Base/Files/Files.h"
#include "PlimCore/Settings/Policy.h"

/// The one way to the addresses of outside services: the file services.json over the standard settings.
namespace plim_host::ServicesFile {

struct Outside {
  PlimCore::Policy settings;
  Base::Path authorities;  ///< for the clients of web services; empty for the system's
};

/// Read once, at the start of a program.
Outside load();

}  // namespace plim_host::ServicesFile
