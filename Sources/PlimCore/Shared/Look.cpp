#include "PlimCore/Shared/Look.h"

#include <fmt/format.h>

namespace PlimCore::Look {

std::string Color::hex(uint32_t color) { return fmt::format("#{:06X}", color & 0xFFFFFF); }

}  // namespace PlimCore::Look
