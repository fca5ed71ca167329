#include "PlimBrowserEngine/Stops/Captchas.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Scripts/Scripts.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Person/TypedCaptcha.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using Base::JSON;
using PlimCore::BrowserHands::Box;
namespace BlockRule = PlimCore::BlockRule;
namespace TypedCaptcha = PlimCore::TypedCaptcha;

namespace {

template <class Texts>
JSON list(const Texts& texts) {
  return JSON::Array(texts.begin(), texts.end());
}

const JSON::Array& itemsOf(const JSON* json) {
  static const JSON::Array none;
  return json && json->array() ? *json->array() : none;
}

Box boxOf(const JSON* json) {
  Box box;
  for (const JSON& each : itemsOf(json)) box.push_back(each.number().value_or(0));
  return box;
}

std::vector<TypedCaptcha::Seen> seen(const JSON* list) {
  std::vector<TypedCaptcha::Seen> all;
  for (const JSON& each : itemsOf(list)) {
    all.push_back({each.textAt("words").value_or(""), boxOf(each["box"]), each.isTrue("filled")});
  }
  return all;
}

}  // namespace

void Captchas::event(const Connection::Event& event) {
  const bool isLoaded = event.method == "Page.loadEventFired";
  if (!isLoaded && event.method != "Target.attachedToTarget" && event.method != "Target.targetInfoChanged") return;
  const JSON* info = event.params["targetInfo"];
  const std::string target = info ? info->textAt("targetId").value_or("") : "";
  const auto tab = services_.tabs.find([&](const Tab& it) {
    return (!event.session.empty() && it.session == event.session) || (!isLoaded && it.frames.contains(target));
  });
  if (!tab) return;
  bool begins = false;
  services_.tabs.with(*tab, [&](Tab& it) {
    begins = !it.captcha.looking && it.stops.empty() && !it.turn && !it.captcha.declined.contains(it.url);
    it.captcha.again = it.captcha.looking;
    it.captcha.looking |= begins;
  });
  if (begins) work_.start([this, tab = *tab] { look(tab); });
}

void Captchas::look(const std::string& tab) {
  Tabs& tabs = services_.tabs;
  struct Looked {
    Tabs& tabs;
    const std::string& tab;
    ~Looked() {
      tabs.with(tab, [](Tab& it) { it.captcha.looking = false; });
    }
  } looked{tabs, tab};

  std::string session, url;
  for (bool again = true; again;) {
    again = false;
    tabs.with(tab, [&](Tab& it) {
      session = it.session;
      url = it.url;
      it.captcha.again = false;
    });
    if (shows(tab) == true) break;
    if (!tabs.with(tab, [&](Tab& it) { again = it.captcha.again; }) || !again) return;
  }
  const double settle = services_.policy.browserCaptchaSettle;
  Base::pause(Base::bootClock(), settle);
  const auto isStill = [&](const Tab& it) {
    return it.session == session && it.stops.empty() && !it.turn && !it.captcha.declined.contains(it.url);
  };
  bool still = false;
  tabs.with(tab, [&](Tab& it) { still = isStill(it); });
  const std::optional<bool> shown = still ? shows(tab) : std::nullopt;
  if (shown == false) services_.log("tab " + tab + ": a captcha on " + plainAddress(url) + " passed by itself");
  if (shown != true) return;
  const std::optional<JSON> title = tabs.evaluate(session, "document.title");
  PlimCore::Block block{PlimCore::BlockKind::captcha, {}, title && title->string() ? *title->string() : ""};
  still = false;
  tabs.with(tab, [&](Tab& it) {
    still = isStill(it);
    block.url = it.url;
  });
  if (still) services_.found(tab, block);
}

std::optional<bool> Captchas::shows(const std::string& tab) {
  std::optional<bool> shown = showsWidget(tab);
  if (!shown) return std::nullopt;
  std::string session;
  services_.tabs.with(tab, [&](Tab& it) { session = it.session; });
  const bool typed = !*shown && mark(session);
  services_.tabs.with(tab, [&](Tab& it) { it.captcha.typed = typed; });
  return *shown || typed;
}

std::optional<bool> Captchas::showsWidget(const std::string& tab) {
  std::string session;
  std::vector<std::string> addresses;
  bool isThere = false;
  services_.tabs.with(tab, [&](Tab& it) {
    isThere = !it.arriving && it.ready;
    session = it.session;
    for (const auto& [target, frame] : it.frames) addresses.push_back(frame.url);
  });
  if (!isThere) return std::nullopt;
  try {
    for (const Tabs::Frame& frame : services_.tabs.frames(session)) addresses.push_back(frame.url);
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;
  }
  const std::optional<JSON> about =
      services_.tabs.evaluate(session, called(Scripts::captchaAnswers, {list(BlockRule::captchaAnswers())}));
  if (!about) return std::nullopt;
  std::vector<std::string> answers;
  for (const JSON& each : itemsOf((*about)["answers"])) answers.push_back(each.string() ? *each.string() : "");
  return BlockRule::isCaptcha(about->textAt("title").value_or(""), addresses, answers);
}

bool Captchas::mark(const std::string& session) {
  const std::optional<JSON> page = services_.tabs.evaluate(
      session, called(Scripts::captchaCandidates,
                      {list(TypedCaptcha::words()), JSON::Array{TypedCaptcha::fieldMark, TypedCaptcha::pictureMark}}));
  if (!page) return false;
  const auto pair = TypedCaptcha::pick(seen((*page)["fields"]), seen((*page)["pictures"]));
  if (!pair) return false;
  const JSON::Array field = {"f" + std::to_string(pair->field), TypedCaptcha::fieldMark},
                    picture = {"p" + std::to_string(pair->picture), TypedCaptcha::pictureMark};
  const std::optional<JSON> marked =
      services_.tabs.evaluate(session, called(Scripts::markCaptcha, {JSON(JSON::Array{field, picture})}));
  return marked && marked->boolean() == true;
}

std::set<std::string> Captchas::frames(const std::string& tab) {
  std::set<std::string> all;
  services_.tabs.with(tab, [&](Tab& it) {
    for (const auto& [target, frame] : it.frames) {
      if (BlockRule::isCaptcha("", {frame.url}, {})) all.insert(target);
    }
  });
  return all;
}

std::optional<Box> Captchas::place(const std::string& tab, const PlimCore::BrowserHands::Viewport& in) {
  std::string session;
  if (!services_.tabs.with(tab, [&](Tab& it) { session = it.session; })) return std::nullopt;
  const std::optional<JSON> found =
      services_.tabs.evaluate(session, called(Scripts::captchaBoxes, {list(BlockRule::captchaBoxes())}));
  std::vector<Box> boxes;
  for (const JSON& each : itemsOf(found ? &*found : nullptr)) boxes.push_back(boxOf(&each));
  const std::optional<Box> around = PlimCore::BrowserHands::around(boxes);
  const PlimCore::BrowserPolicy& policy = services_.policy;
  if (!around) return std::nullopt;
  return PlimCore::BrowserHands::focus(*around, in, {policy.browserCardFocusWidth, policy.browserCardFocusAspect});
}

bool Captchas::write(const std::string& tab, const std::string& letters) {
  std::string session;
  services_.tabs.with(tab, [&](Tab& it) { session = it.session; });
  const std::optional<JSON> ready =
      services_.tabs.evaluate(session, called(Scripts::focusCaptcha, {TypedCaptcha::fieldMark}));
  if (!ready || ready->boolean() != true) return false;
  try {
    services_.tabs.call(session, "Input.insertText", {{"text", letters}});
  } catch (const PlimCore::AgentError&) {
    return false;
  }
  services_.log("tab " + tab + ": the person's captcha letters went into its field");
  return true;
}

}  // namespace PlimBrowserEngine
