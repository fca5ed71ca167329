#include "PlimHost/Browser/ChromeDesk.h"

#include "Base/Random.h"

namespace plim_host {

std::optional<std::string> ChromeDesk::run(const std::string& tab, const Base::JSON& op, double wait) {
  const std::string id = Base::randomUUID();
  auto answer = std::make_shared<Base::Answer<std::string>>();
  {
    Base::Monitor::Hold hold(monitor_);
    open_[id] = answer;
  }
  feed_.add(Base::JSON{{"plimDo", Base::JSON{{"id", id}, {"tab", tab}, {"op", op}}}}.encoded());
  std::optional<std::string> result = answer->wait(clock_, clock_.now() + wait);
  Base::Monitor::Hold hold(monitor_);
  open_.erase(id);
  return result;
}

void ChromeDesk::settle(std::string_view text) {
  Base::JSON answer;
  try {
    answer = Base::JSON::parse(text);
  } catch (const Base::JSONError&) {
    return;
  }
  const Base::JSON *id = answer["id"], *result = answer["result"];
  if (!id || !id->string() || !result) return;
  Base::Monitor::Hold hold(monitor_);
  if (auto open = open_.find(*id->string()); open != open_.end()) open->second->settle(result->encoded());
}

}  // namespace plim_host
