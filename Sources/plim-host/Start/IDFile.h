#pragma once

#include "PlimCore/Settings/Policy.h"

/// Carries the numbers of outlines and screenshots from one run of the host to the next.
namespace plim_host::IDFile {

/// Begins this run's numbers where the last run ended, and keeps the file ahead of every number given out. Problems are
/// logged.
void startRun(const PlimCore::Policy& policy);

}  // namespace plim_host::IDFile
