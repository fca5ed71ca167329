#include "PlimHost/Service/ServicesFile.h"

#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Services.h"
#include "PlimHost/Log/Log.h"

namespace plim_host::ServicesFile {

using PlimCore::Policy;
using PlimCore::Services;

Outside load() {
  try {
    const Services services = PlimCore::PlimFolder::file<Services>("services.json").read().value_or(Services());
    return {services.over(Policy::standard(), logLine), services.authorities.value_or("")};
  } catch (const std::exception& error) {
    logLine("services.json: " + std::string(error.what()) + "; no outside service is called until the next start");
    return {Services::none(Policy::standard()), {}};
  }
}

}  // namespace plim_host::ServicesFile
