#include "PlimBrowserEngine/Stops/PageAnswers.h"

#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/LeavingPage.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/IDRun.h"

namespace PlimBrowserEngine {

using PlimCore::Block;
using PlimCore::BlockKind;
using PlimCore::PageAnswer;

void PageAnswers::give(PageAnswer answer, const Stop& stop, const std::string& tab, const std::string& by) {
  const Block& block = stop.event.block;
  const std::string kind = block.word(), word(Base::textOf(answer));
  const std::optional<std::string>& handle = stop.event.handle;
  const auto whole = Base::stoppingWith(std::stop_token());  // also when the turn ends meanwhile in which it was chosen
  try {
    switch (answer) {
      case PageAnswer::deny:
        return tabs_.note(tab, kind + " \"" + block.detail + "\" denied (" + by + ")");
      case PageAnswer::save:
        if (handle) downloads_.save(*handle, block.detail, tab, by);
        return;
      case PageAnswer::follow:
        if (handle) adopt(*handle, tab, by);
        return;
      case PageAnswer::accept:
      case PageAnswer::dismiss:
        break;
    }
    const bool accepts = answer == PageAnswer::accept;
    tabs_.call(tabs_.at(tab).session, "Page.handleJavaScriptDialog",
               {{"accept", accepts}, {"promptText", stop.text.value_or("")}});
    tabs_.note(tab, "dialog \"" + PlimCore::LeavingPage::told(block) + "\" " + (accepts ? "accepted" : "dismissed") +
                        " (" + by + ")");
  } catch (const std::exception& error) {
    log_("tab " + tab + ": " + kind + ": " + word + " did not work: " + error.what());
    tabs_.note(tab, kind + " on " + block.site() + ": " + word + " did not work (" + error.what() + ")");
  }
}

void PageAnswers::adopt(const std::string& target, const std::string& opener, const std::string& by) {
  const std::string id = "w" + std::to_string(PlimCore::IDRun::shared().next());
  const std::vector<std::string> closed = tabs_.makeRoom(opener);
  std::string address = windows_.release(target);
  tabs_.take(target, id, opener);
  for (const std::string& each : closed) tabs_.note(opener, each);
  const Base::JSON info = tabs_.call("", "Target.getTargetInfo", {{"targetId", target}});
  const Base::JSON* its = info["targetInfo"];
  tabs_.with(id, [&](Tab& it) {
    if (it.url.empty()) it.url = !address.empty() || !its ? address : its->textAt("url").value_or("");
    it.asked = address = it.url;
  });
  tabs_.with(opener, [&](Tab& it) { it.window = id; });
  log_("tab " + id + ": the window tab " + opener + "'s page opened, at " + plainAddress(address));
  tabs_.note(opener,
             "the page opened a window at " + toldAddress(address) + "; it is its own tab now, " +
                 PlimCore::PlimBrowser::app(id) + " (" + by +
                 "). This tab stays as it was and gets the window's answer, as a sign-in's: act there, and when "
                 "it closes this tab's next result says so");
}

void PageAnswers::refuse(const Stop& stop, const std::string& tab) {
  const std::optional<std::string>& handle = stop.event.handle;
  try {
    switch (stop.event.block.kind) {
      case BlockKind::dialog:
        tabs_.call(tabs_.at(tab).session, "Page.handleJavaScriptDialog", {{"accept", false}});
        break;
      case BlockKind::download:
        if (handle) tabs_.call("", "Browser.cancelDownload", {{"guid", *handle}});
        break;
      case BlockKind::popup:
        if (handle) windows_.close(*handle);
        break;
      default:
        break;
    }
  } catch (const PlimCore::AgentError&) {
    // It is over already.
  }
  if (stop.event.block.kind == BlockKind::download && handle) downloads_.drop(*handle);
}

}  // namespace PlimBrowserEngine
