#pragma once

#include "PlimWords/Phrase.h"

namespace plim_host {

/// In which the person at this machine reads.
PlimWords::Lang ownLanguage();

}  // namespace plim_host
