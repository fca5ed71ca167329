#include "PlimBrowserEngine/Acting/PageClipboard.h"

#include "PlimCore/Actions/Actor.h"

namespace PlimBrowserEngine {

using Base::JSON;

namespace {

std::string agentNow() {
  const PlimCore::Actor* actor = PlimCore::Actor::current.get();
  return actor ? actor->identity().value_or("") : "";
}

}  // namespace

void PageClipboard::open() {
  const JSON made = tabs_.call("", "Target.createTarget", {{"url", "about:blank"}, {"background", true}});
  const JSON attached =
      tabs_.call("", "Target.attachToTarget", {{"targetId", made.textAt("targetId").value_or("")}, {"flatten", true}});
  session_ = attached.textAt("sessionId").value_or("");
  tabs_.call(session_, "Emulation.setFocusEmulationEnabled", {{"enabled", true}});
}

void PageClipboard::edit(const std::string& script, std::string_view command) {
  constexpr std::string_view field =
      "document.body.innerHTML = '<textarea></textarea>'; "
      "const field = document.querySelector('textarea'); field.focus(); ";
  const bool copies = command == "copy";
  const JSON::Object key = {{"type", "rawKeyDown"},
                            {"key", copies ? "c" : "v"},
                            {"code", copies ? "KeyC" : "KeyV"},
                            {"windowsVirtualKeyCode", copies ? 67 : 86},
                            {"modifiers", 2},
                            {"commands", JSON::Array{command}}};
  auto work = [&]() HOLDING(monitor_) {
    tabs_.call(session_, "Runtime.evaluate", {{"expression", "{" + std::string(field) + script + "}"}});
    tabs_.call(session_, "Input.dispatchKeyEvent", key);
  };
  try {
    if (session_.empty()) open();
    work();
  } catch (const CallRefused&) {
    open();  // the browser has started anew
    work();
  }
}

std::string PageClipboard::read() {
  try {
    edit("", "paste");
  } catch (const PlimCore::AgentError&) {
    return last_;  // nobody can tell now
  }
  const std::optional<JSON> text = tabs_.evaluate(session_, "document.querySelector('textarea').value");
  return text && text->string() ? *text->string() : "";
}

void PageClipboard::write(const std::string& text) {
  edit("field.value = " + JSON(text).encoded() + "; field.select();", "copy");
  last_ = text;
}

std::optional<std::string> PageClipboard::during(const std::function<void()>& step, bool isForAgent) {
  const std::string agent = agentNow();
  int64_t mine = 0;
  bool alone = false;
  {
    Base::Monitor::Hold hold(monitor_);
    // What another agent's page copied late is none of this one's.
    if (lastAgent_ != agent) last_ = read();
    lastAgent_ = agent;
    mine = ++steps_;
    alone = running_++ == 0;
  }
  struct Ended {
    PageClipboard& its;
    ~Ended() {
      Base::Monitor::Hold hold(its.monitor_);
      its.running_--;
    }
  };
  {
    const Ended ended{*this};
    step();
  }
  Base::Monitor::Hold hold(monitor_);
  const std::string now = read();
  const bool copied = now != last_ && !now.empty();
  last_ = now;
  // Nobody can tell whose it is when two pressed at once.
  if (!copied || !alone || steps_ != mine) return std::nullopt;
  if (isForAgent) own_[agent] = {now};
  return now;
}

void PageClipboard::keepAt(std::string site) {
  Base::Monitor::Hold hold(monitor_);
  const auto own = own_.find(agentNow());
  if (own != own_.end()) own->second.site = std::move(site);
}

void PageClipboard::paste(const std::string& site, const std::function<void()>& step) {
  Base::Monitor::Hold hold(monitor_);
  auto own = own_.find(agentNow());
  if (own == own_.end()) {
    throw PlimCore::BrowserRefused(
        "you have copied nothing in the plim browser, and a kept value is not pasted; type or set_value puts a text "
        "in");
  }
  if (own->second.site.value_or(site) != site) {
    throw PlimCore::BrowserRefused(
        "what you copied holds a value that is hidden from you, and is pasted in no page of another site: type it "
        "there with its {{secret:ID}}, which the person is asked about");
  }
  write(own->second.text);
  step();
}

void PageClipboard::give(std::optional<std::string> text) {
  Base::Monitor::Hold hold(monitor_);
  if (text) {
    own_[agentNow()] = {*std::move(text)};
  } else {
    own_.erase(agentNow());
  }
}

}  // namespace PlimBrowserEngine
