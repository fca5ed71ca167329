#include "PlimTrails/TrailPorts.h"

#include <fmt/format.h>

namespace PlimTrails {
namespace {

/// The trail, or why it is not run.
std::variant<Trail, TrailRefusal> taken(const std::string& name, const TrailParameters& params,
                                        const TrailShelf& shelf) {
  std::optional<Trail> trail;
  try {
    trail = shelf.trail(name);
  } catch (const std::exception& error) {
    return TrailRefusal{"failed", fmt::format("trail {} could not be read: {}", name, error.what())};
  }
  if (!trail) return TrailRefusal{"not_found", fmt::format("no trail {}; trails lists them", name)};
  if (trail->rules != TrailLocator::rules) {
    return TrailRefusal{"stale",
                        fmt::format("trail {} was kept under other rules for finding elements; do the work and "
                                    "keep it again",
                                    name)};
  }
  if (std::optional<std::string> wrong = TrailPlayer::refusal(*trail, params)) {
    return TrailRefusal{"bad_arguments", *wrong};
  }
  return std::move(*trail);
}

/// Writes how the run went into the trail as it is on the shelf now. One that was kept anew or deleted while this one
/// ran stays as it is, and a failure changes nothing for the run.
void record(const Trail& played, std::string_view outcome, Base::Date at, TrailShelf& shelf) {
  try {
    const TrailShelf::Hold held = shelf.hold();
    std::optional<Trail> trail = shelf.trail(played.name);
    if (!trail || trail->kept != played.kept) return;
    trail->runs = trail->runs.after(outcome, at);
    shelf.put(*trail);
  } catch (const std::exception&) {
  }
}

/// Waits until then; false when the call was stopped before.
bool wait(Base::Date until, const TrailPorts& ports) {
  const double seconds = until.since1970 - ports.now().since1970;
  return seconds <= 0 || ports.sleep(seconds);
}

TrailNeed answer(TrailPlayer& player, const TrailNeed::Read& read, const TrailPorts& ports) {
  if (!wait(read.at, ports)) return player.cancel();
  const TrailScreenRead screen = ports.screen.read(read.app);
  return player.read(screen, ports.now());
}

TrailNeed answer(TrailPlayer& player, const TrailNeed::Look& look, const TrailPorts& ports) {
  if (!wait(look.at, ports)) return player.cancel();
  const std::optional<TrailAfter> after = ports.screen.look(look.app);
  return player.looked(after, ports.now());
}

}  // namespace

TrailResult TrailDrive::run(const std::string& name, const TrailParameters& params, const TrailPolicy& policy,
                            TrailPorts ports) {
  std::variant<Trail, TrailRefusal> found = taken(name, params, ports.shelf);
  if (auto* refusal = std::get_if<TrailRefusal>(&found)) return {std::move(*refusal)};

  TrailPlayer player(std::move(std::get<Trail>(found)), params, policy);
  TrailNeed need = player.begin(ports.now());
  while (true) {
    if (const auto* read = std::get_if<TrailNeed::Read>(&need.value)) {
      need = answer(player, *read, ports);
    } else if (const auto* look = std::get_if<TrailNeed::Look>(&need.value)) {
      need = answer(player, *look, ports);
    } else if (const auto* call = std::get_if<TrailCall>(&need.value)) {
      TrailOutcome outcome = ports.hands.perform(*call);
      need = player.performed(outcome, ports.now());
    } else if (auto* end = std::get_if<TrailEnd>(&need.value)) {
      record(player.trail(), TrailRuns::done, ports.now(), ports.shelf);
      return {std::move(*end)};
    } else {
      auto& stop = std::get<TrailStop>(need.value);
      record(player.trail(), stop.why, ports.now(), ports.shelf);
      return {std::move(stop)};
    }
  }
}

}  // namespace PlimTrails
