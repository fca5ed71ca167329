#include "PlimCore/Session/StepApp.h"

namespace PlimCore {

const Base::Bound<std::string> StepApp::current;

}  // namespace PlimCore
