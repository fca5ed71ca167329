#pragma once

#include "Base/Files/Files.h"

/// The folders of the person's home in which programs keep their own: where the variables XDG_CONFIG_HOME,
/// XDG_DATA_HOME and XDG_STATE_HOME put them, else in the usual places.
namespace Base::PersonFolders {

Path config();  ///< ~/.config
Path data();    ///< ~/.local/share
Path state();   ///< ~/.local/state

}  // namespace Base::PersonFolders
