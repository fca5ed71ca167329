#include "PlimCore/Remote/PlimScreenRule.h"

#include <utility>

namespace PlimCore {

using Effect = PlimScreenRule::Effect;

Effect PlimScreenRule::make() { return std::exchange(made_, true) ? Effect::none : Effect::make; }

Effect PlimScreenRule::settle() {
  if (wanted()) return make();
  if (!monitors_) return Effect::none;
  return std::exchange(made_, false) ? Effect::remove : Effect::none;
}

Effect PlimScreenRule::ask(bool on) {
  asked_ = on;
  failed_.reset();
  return settle();
}

Effect PlimScreenRule::setAutomatic(bool on) {
  automatic_ = on;
  failed_.reset();
  return settle();
}

Effect PlimScreenRule::counted(int64_t monitors) {
  monitors_ = monitors;
  return wanted() && failed_ ? Effect::none : settle();
}

void PlimScreenRule::makeFailed(const std::string& why) {
  made_ = false;
  failed_ = why;
}

Effect PlimScreenRule::ended() {
  made_ = false;
  return wanted() && !failed_ ? make() : Effect::none;
}

}  // namespace PlimCore
