#include "PlimBrowserEngine/Looking/SignInForms.h"

#include "PlimBrowserEngine/Scripts/Scripts.h"

namespace PlimBrowserEngine {

using Base::JSON;

namespace {

/// False when the frame's script gave no answer.
bool add(const std::optional<JSON>& seen, PlimCore::SignInLook& look) {
  if (!seen || !seen->object()) return false;
  look.passwordShown |= seen->isTrue("password");
  look.invalid |= seen->isTrue("invalid");
  const JSON* alerts = (*seen)["alerts"];
  for (const JSON& each : alerts && alerts->array() ? *alerts->array() : JSON::Array()) {
    if (each.string()) look.alerts.insert(*each.string());
  }
  return true;
}

/// Nothing while the page is changing.
std::vector<Tabs::Frame> framesIn(Tabs& tabs, const std::string& page) {
  try {
    return tabs.frames(page);
  } catch (const PlimCore::AgentError&) {
    return {};
  }
}

}  // namespace

std::optional<PlimCore::SignInLook> lookAtSignIn(Tabs& tabs, const std::string& tab, int64_t frames) {
  std::string page;
  std::vector<std::string> apart;  // frames in processes of their own
  tabs.with(tab, [&](Tab& it) {
    page = it.session;
    for (const auto& [target, frame] : it.frames) apart.push_back(frame.session);
  });
  const std::string script = called(Scripts::signInForms);
  PlimCore::SignInLook look;
  if (!add(tabs.evaluate(page, script), look)) return std::nullopt;
  int64_t left = frames;
  for (size_t i = 0; i < apart.size() && left > 0; i++) left -= add(tabs.evaluate(apart[i], script), look);
  const std::vector<Tabs::Frame> together = framesIn(tabs, page);
  for (size_t i = 1; i < together.size() && left > 0; i++) {
    if (const std::optional<int64_t> world = tabs.worldIn(page, together[i].id)) {
      left -= add(tabs.evaluate(page, script, world), look);
    }
  }
  return look;
}

}  // namespace PlimBrowserEngine
