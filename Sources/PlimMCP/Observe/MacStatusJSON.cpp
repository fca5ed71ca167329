#include "PlimMCP/Observe/MacStatusJSON.h"

#include <algorithm>

#include "Base/JSON/Record.h"
#include "PlimMCP/Observe/AnswerParts.h"

namespace PlimMCP {
namespace {

JSON json(const MacStatus::Display& display) {
  JSON::Object json = *frameJSON(display.frame).object();
  json["id"] = display.id;
  json["name"] = display.name;
  json["scale"] = display.scale;
  if (display.main) json["main"] = true;
  if (display.plim) json["plim"] = true;
  return json;
}

JSON json(const RunningApp::Window& window) {
  return {
      {"id", window.id}, {"title", window.title}, {"frame", frameJSON(window.frame)}, {"on_screen", window.onScreen}};
}

JSON::Object common(const RunningApp& app) {
  JSON::Object json = {{"bundle_id", app.bundleID}, {"name", app.name}, {"pid", app.pid}};
  if (app.scriptable) json["scriptable"] = true;
  return json;
}

JSON full(const RunningApp& app) {
  JSON::Array windows;
  for (const RunningApp::Window& each : app.windows) windows.push_back(json(each));
  JSON::Object json = common(app);
  json["windows"] = std::move(windows);
  return json;
}

JSON brief(const RunningApp& app) {
  JSON::Object json = common(app);
  json["windows"] = app.windows.size();
  json["on_screen"] = std::ranges::count(app.windows, true, &RunningApp::Window::onScreen);
  return json;
}

}  // namespace

JSON::Object statusJSON(const MacStatus& status) {
  JSON::Array displays, devices, prompts;
  for (const MacStatus::Display& each : status.displays) displays.push_back(json(each));
  for (const MacStatus::PairedDevice& each : status.pairedDevices) {
    devices.push_back(
        JSON{{"name", each.name}, {"last_seen", each.lastSeen ? JSON(each.lastSeen->iso8601()) : JSON()}});
  }
  for (const PlimCore::PersonPrompt& each : status.prompts) {
    prompts.push_back(JSON{
        {"app", each.app}, {"text", each.text}, {"buttons", Base::toJSON(each.buttons)}, {"needs_typing", each.field}});
  }

  JSON::Object answer = {{"accessibility", status.accessibility},
                         {"post_events", status.postEvents},
                         {"screen_recording", status.screenRecording},
                         {"frontmost", JSON()},
                         {"displays", std::move(displays)},
                         {"paired_devices", std::move(devices)}};
  if (const auto& front = status.frontmost)
    answer["frontmost"] = {{"name", front->name}, {"bundle_id", front->bundleID}};
  if (status.locked) answer["screen_locked"] = true;
  if (!prompts.empty()) {
    answer["waiting_for_person"] = std::move(prompts);
    // What a command of an agent asks for gets no value of the vault.
    const bool takesValue = std::ranges::any_of(status.prompts, [](const auto& each) { return !each.isAgents; });
    answer["note"] =
        std::string(
            "a prompt only the person answers is open and may hold the keyboard; plim will not press "
            "it for you. Tell the person") +
        (takesValue ? ", or answer_prompt with a {{vault:name}} password and one of its buttons, which the "
                      "person approves"
                    : "");
  }
  return answer;
}

std::optional<JSON> appsJSON(const std::vector<RunningApp>& apps, const std::optional<std::string>& only) {
  JSON::Array list;
  if (only) {
    for (const RunningApp& each : apps) {
      if (each.bundleID == *only) list.push_back(full(each));
    }
    if (list.empty()) return std::nullopt;
    return JSON{{"apps", std::move(list)}};
  }
  for (const RunningApp& each : apps) list.push_back(brief(each));
  return JSON{{"apps", std::move(list)}, {"hint", "list_apps with app (a bundle id) for its window ids and titles"}};
}

}  // namespace PlimMCP
