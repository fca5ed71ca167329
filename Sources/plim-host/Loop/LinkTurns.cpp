#include "plim-host/Loop/LinkTurns.h"

#include <optional>

namespace plim_host {

void LinkTurns::put(uint64_t link, Event event) {
  {
    Base::Monitor::Hold hold(turns_->monitor);
    const auto [its, isFirst] = turns_->waiting.try_emplace(link);
    if (!isFirst) return its->second.push_back(std::move(event));
  }
  turns_->post(turns_->inTurn(link, std::move(event)));
}

Event LinkTurns::Turns::inTurn(uint64_t link, Event event) {
  const std::string_view name = event.name;
  const bool isQuiet = event.isQuiet;
  return {name,
          [self = shared_from_this(), link, event = std::move(event)](Host& host) {
            self->next(link);
            event.handle(host);
          },
          isQuiet};
}

/// It gets in line behind whatever came from elsewhere meanwhile.
void LinkTurns::Turns::next(uint64_t link) {
  std::optional<Event> event;
  {
    Base::Monitor::Hold hold(monitor);
    const auto its = waiting.find(link);
    if (its->second.empty()) return void(waiting.erase(its));
    event = std::move(its->second.front());
    its->second.pop_front();
  }
  post(inTurn(link, std::move(*event)));
}

}  // namespace plim_host
