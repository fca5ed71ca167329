#include "PlimBrowserEngine/Stops/OpenLists.h"

#include "PlimBrowserEngine/Scripts/Scripts.h"

namespace PlimBrowserEngine {
OpenLists::OpenLists(Tabs& tabs, const std::string& tab) : tabs_(tabs) {
  std::vector<std::string> sessions;
  tabs_.with(tab, [&](Tab& it) {
    sessions.push_back(it.session);
    for (const auto& [target, frame] : it.frames) sessions.push_back(frame.session);
  });
  for (const std::string& each : sessions) {
    try {
      // Also in pages that the person goes on to.
      const Base::JSON made = tabs_.call(each, "Page.addScriptToEvaluateOnNewDocument",
                                         {{"source", called(Scripts::openLists)}, {"runImmediately", true}});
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
    tabs_.evaluate(session, called(Scripts::closeLists));
  }
}

}  // namespace PlimBrowserEngine
