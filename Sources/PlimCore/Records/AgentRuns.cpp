#include "PlimCore/Records/AgentRuns.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

using Agent = std::pair<AgentDoor, std::string>;

Agent agentOf(const AgentAsk& ask) { return {ask.door, ask.client.value_or("")}; }

bool sameAsk(const AgentAsk& a, const AgentAsk& b) { return a.name == b.name && a.subject == b.subject; }

std::vector<AgentRun> cut(std::vector<AgentDeed> deeds, double gap) {
  std::ranges::stable_sort(deeds, {}, &AgentDeed::at);
  std::map<Agent, size_t> open;
  std::vector<AgentRun> runs;
  for (AgentDeed& deed : deeds) {
    Agent agent = agentOf(deed.ask);
    auto found = open.find(agent);
    if (found == open.end() || deed.at - runs[found->second].end() > gap) {
      open[agent] = runs.size();
      runs.push_back({.door = deed.ask.door, .client = deed.ask.client});
    }
    runs[open[agent]].deeds.push_back(std::move(deed));
  }
  return runs;
}

/// How far the moment lies outside of the run; 0 within.
double distance(const AgentRun& run, double at) { return std::max({run.start() - at, at - run.end(), 0.0}); }

/// The card's run: the nearest of its agent within the gap, and of equally near ones the first.
AgentRun* runOf(std::vector<AgentRun>& runs, const AgentAsk& ask, double at, double gap) {
  AgentRun* nearest = nullptr;
  for (AgentRun& run : runs) {
    if (agentOf(run.deeds.front().ask) != agentOf(ask) || distance(run, at) > gap) continue;
    if (!nearest || distance(run, at) < distance(*nearest, at)) nearest = &run;
  }
  return nearest;
}

/// The deed can be told as one more time of the step.
bool repeats(const RunStep& step, const AgentDeed& deed) {
  return !step.card && sameAsk(step.deed.ask, deed.ask) && step.deed.outcome == deed.outcome;
}

}  // namespace

std::string AgentRun::id() const {
  // Two agents may begin in the same millisecond.
  const std::string agent = client ? "." + *client : "";
  return fmt::format("run.{}.{}{}", Base::textOf(door), Base::rounded(start() * 1000), agent);
}

std::map<size_t, CardAnswer> AgentRun::cardsByDeed() const {
  std::map<size_t, CardAnswer> out;
  for (const CardAnswer& card : cards) {
    const AgentAsk* ask = card.asked.agent();
    if (!ask) continue;
    std::optional<size_t> nearest;
    auto distance = [&](size_t i) { return std::abs(deeds[i].at - card.at); };
    for (size_t i = 0; i < deeds.size(); i++) {
      if (out.contains(i) || !sameAsk(deeds[i].ask, *ask)) continue;
      if (!nearest || distance(i) < distance(*nearest)) nearest = i;
    }
    if (nearest) out.emplace(*nearest, card);
  }
  return out;
}

std::vector<RunChapter> AgentRun::chapters() const {
  std::map<size_t, CardAnswer> cardOf = cardsByDeed();
  std::vector<RunChapter> chapters(1);
  for (size_t i = 0; i < deeds.size(); i++) {
    const AgentDeed& deed = deeds[i];
    if (deed.summary && chapters.back().said != deed.summary) {
      if (!chapters.back().steps.empty()) chapters.emplace_back();
      chapters.back().said = deed.summary;
    }
    std::vector<RunStep>& steps = chapters.back().steps;
    auto card = cardOf.find(i);
    if (card != cardOf.end()) {
      steps.push_back({deed, {deed.at}, card->second});
    } else if (!steps.empty() && repeats(steps.back(), deed)) {
      steps.back().times.push_back(deed.at);
    } else {
      steps.push_back({deed, {deed.at}, std::nullopt});
    }
  }
  if (chapters.back().steps.empty()) chapters.pop_back();  // a run without deeds
  return chapters;
}

AgentRuns::Cut AgentRuns::runs(std::vector<AgentDeed> deeds, std::vector<CardAnswer> cards, double gap) {
  Cut out{cut(std::move(deeds), gap), {}};
  std::ranges::stable_sort(cards, {}, &CardAnswer::at);
  for (CardAnswer& card : cards) {
    const AgentAsk* ask = card.asked.agent();
    AgentRun* run = ask ? runOf(out.runs, *ask, card.at, gap) : nullptr;
    (run ? run->cards : out.loose).push_back(std::move(card));
  }
  std::ranges::stable_sort(out.runs, std::greater(), &AgentRun::end);
  std::ranges::reverse(out.loose);
  return out;
}

DeedKind deedKind(std::string_view name) {
  using enum DeedKind;
  static const std::map<std::string_view, DeedKind> kinds = {
      {"observe", read},
      {"find", read},
      {"screenshot", read},
      {"read_menu", read},
      {"list_apps", read},
      {"read_clipboard", read},
      {"files", read},
      {"secrets", read},
      {"vault_health", read},
      {"shell_job", read},
      {"shell", command},
      {"openApp", app},
      {"focusApp", app},
      {"quitApp", app},
      {"window", app},
      {"desktop", app},
      {"menu", app},
      {"openUrl", link},
      {"chrome_tab", pointer},
      {"click", pointer},
      {"drag", pointer},
      {"scroll", pointer},
      {"hover", pointer},
      {"type", typing},
      {"key", typing},
      {"setValue", typing},
      {"setClipboard", typing},
      {"answerPrompt", typing},
      {"pullFile", file},
      {"pushFile", file},
      {"attachFile", file},
      {"fileArrived", file},
      {"keepSecret", vault},
      {"makePassword", vault},
      {"groupSecrets", vault},
      {"forgetSecret", vault},
      {"takeSecrets", vault},
      {"giveBackSecrets", vault},
      {"setKeyNames", vault},
      {"setPlain", vault},
  };
  auto found = kinds.find(name);
  return found == kinds.end() ? other : found->second;
}

}  // namespace PlimCore
