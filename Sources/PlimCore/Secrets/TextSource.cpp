#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

const TextSource TextSource::result = {Kind::result};
const TextSource TextSource::summary = {Kind::summary};
const TextSource TextSource::screenText = {Kind::screenText};

}  // namespace PlimCore
