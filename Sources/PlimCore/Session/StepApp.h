#pragma once

#include <string>

#include "Base/Threads/Bound.h"

/// The application in which the step works about which the person is being asked; empty for a step that needs none. The
/// same key in another application is another step.
namespace PlimCore::StepApp {
extern const Base::Bound<std::string> current;
}
