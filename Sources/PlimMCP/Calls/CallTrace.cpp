#include "PlimMCP/Calls/CallTrace.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Time/Date.h"

namespace PlimMCP {

using Base::JSON;
using PlimCore::AgentCall;

namespace {

constexpr size_t longestName = 100;

std::string named(const std::optional<std::string>& name) {
  return name ? std::string(Base::first(Base::trimmedBlanks(*name), longestName)) : "";
}

std::string distinctID(const AgentCall& call) {
  for (const auto* name : {&call.agent, &call.client}) {
    if (std::string id = named(*name); !id.empty()) return id;
  }
  return "plim." + std::string(Base::textOf(call.door));
}

int64_t waitedMs(const AgentCall& call) {
  int64_t sum = 0;
  for (const PlimCore::CallStep& step : call.steps) {
    if (step.what == PlimCore::CallStep::waited) sum += step.ms.value_or(0);
  }
  return sum;
}

std::string timeText(double since1970) { return Base::Date{since1970}.iso8601(true); }

}  // namespace

CallTrace CallTrace::of(const AgentCall& call, std::string id) {
  bool shell = call.tool == "shell";
  JSON::Object about = {{"tool", call.tool},
                        {"door", Base::textOf(call.door)},
                        {"code", call.code},
                        {"ms", call.ms},
                        {"result", call.waiting()  ? "waiting"
                                   : call.failed() ? "failed"
                                                   : "ok"}};
  auto add = [&](std::string_view key, const std::optional<std::string>& value) {
    if (value) about[key] = *value;
  };
  if (std::string client = named(call.client); !client.empty()) about["client"] = client;
  if (call.agent && !call.agent->empty()) about["agent"] = Base::first(*call.agent, longestName);
  add("via", call.way);
  add("conv", call.conv);
  add("app", call.app);
  add("site", call.site);
  if (shell) about["head"] = call.head.value_or("(other)");
  add("summary", call.summary);
  if (int64_t waited = waitedMs(call); waited > 0) about["waited_ms"] = waited;
  return {shell ? "shell.command" : "tool.call", distinctID(call), timeText(call.at), std::move(id), std::move(about)};
}

CallTrace CallTrace::of(const PlimCore::HumanTouch& touch, double at, std::string id) {
  return {"human.action",
          "plim.person",
          timeText(at),
          std::move(id),
          {{"tool", touch.action},
           {"code", touch.ok ? "ok" : "failed"},
           {"ms", touch.ms},
           {"waited_ms", touch.waitedMs},
           {"agents_busy", touch.agentsBusy}}};
}

std::string CallTrace::uuid7(uint64_t ms, std::string_view random) {
  std::string bytes;
  for (int shift = 40; shift >= 0; shift -= 8) bytes += static_cast<char>(ms >> shift);
  bytes += random.substr(0, 10);
  bytes[6] = static_cast<char>(0x70 | (bytes[6] & 0x0f));
  bytes[8] = static_cast<char>(0x80 | (bytes[8] & 0x3f));
  std::string text = Base::hex(bytes);
  for (size_t at : {8, 13, 18, 23}) text.insert(at, "-");
  return text;
}

std::string CallTrace::body(const std::vector<CallTrace>& events) {
  return JSON{{"batch", Base::toJSON(events)}}.encoded();
}

CallTrace::Reply CallTrace::reply(int status, std::string_view body) {
  if (status >= 200 && status <= 299) return {Reply::Taken{}};
  std::string note = std::to_string(status) + " " + Base::repaired(body.substr(0, 200));
  bool never = status == 400 || status == 413 || status == 422;
  return never ? Reply{Reply::Refused{std::move(note)}} : Reply{Reply::Later{std::move(note)}};
}

BASE_FIELDS(CallTrace) {
  field("event", it.event);
  field("distinct_id", it.distinct_id);
  field("timestamp", it.timestamp);
  field("uuid", it.uuid);
  field("properties", it.properties);
}

}  // namespace PlimMCP
