#include "PlimBrowserEngine/Looking/SignInForms.h"

namespace PlimBrowserEngine {

using Base::JSON;

namespace {

/// Whether a password can be typed, whether the field or its form says that what it holds is wrong, and what the page
/// warns of.
constexpr std::string_view script = R"((() => {
  const shown = e => {
    const box = e.getBoundingClientRect(), style = getComputedStyle(e);
    return box.width > 0 && box.height > 0 && style.visibility !== 'hidden' && style.display !== 'none';
  };
  const fields = Array.from(document.querySelectorAll('input[type=password]')).filter(shown);
  const bad = e => e.getAttribute('aria-invalid') === 'true';
  return {password: fields.length > 0,
          invalid: fields.some(f => bad(f) || (f.form && Array.from(f.form.querySelectorAll('input')).some(bad))),
          alerts: Array.from(document.querySelectorAll('[role=alert],[aria-live=assertive]')).filter(shown)
            .map(e => (e.innerText || '').trim().slice(0, 200)).filter(Boolean).slice(0, 10)};
})())";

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
