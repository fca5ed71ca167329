#include "PlimBrowserEngine/Stops/OpenLists.h"

namespace PlimBrowserEngine {
namespace {

constexpr std::string_view open = R"((() => {
  const sheet = new CSSStyleSheet(), lists = 'select:not([multiple],[size],#plim-turn)';
  sheet.replaceSync(`${lists}, ${lists}::picker(select) { appearance: base-select !important }`);
  document.adoptedStyleSheets.push(sheet);
})())";

constexpr std::string_view close = R"((() => {
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter(
    sheet => !sheet.cssRules.length || !sheet.cssRules[0].cssText.includes('#plim-turn'));
})())";

}  // namespace

OpenLists::OpenLists(Tabs& tabs, const std::string& tab) : tabs_(tabs) {
  std::vector<std::string> sessions;
  tabs_.with(tab, [&](Tab& it) {
    sessions.push_back(it.session);
    for (const auto& [target, frame] : it.frames) sessions.push_back(frame.session);
  });
  for (const std::string& each : sessions) {
    try {
      // Also in pages that the person goes on to.
      const Base::JSON made =
          tabs_.call(each, "Page.addScriptToEvaluateOnNewDocument", {{"source", open}, {"runImmediately", true}});
      scripts_.emplace_back(each, made.textAt("identifier").value_or(""));
    } catch (const PlimCore::AgentError&) {
      // The frame is gone, or a dialog is open: its lists stay as they are.
    }
  }
}

OpenLists::~OpenLists() {
  for (const auto& [session, script] : scripts_) {
    try {
      tabs_.call(session, "Page.removeScriptToEvaluateOnNewDocument", {{"identifier", script}});
    } catch (const PlimCore::AgentError&) {
      // It is gone.
    }
    tabs_.evaluate(session, close);
  }
}

}  // namespace PlimBrowserEngine
