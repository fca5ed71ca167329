#include "PlimHost/Reports/CallTraceOutbox.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Files/JSONFile.h"
#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {
namespace {

using PlimMCP::CallTrace;

constexpr size_t mostInOne = 1000;  // lines of an upload
constexpr double uploadSeconds = 30;
constexpr int pauseAfterFailure = 5;  // times the usual one

std::vector<std::string_view> linesOf(const std::optional<std::string>& text) {
  return text ? Base::split(*text, '\n') : std::vector<std::string_view>();
}

}  // namespace

BASE_FIELDS(TracerSettings) {
  field("url", it.url);
  field("on", it.on, Base::mayBeMissing);
}

CallTraceOutbox::CallTraceOutbox(Services services)
    : services_(std::move(services)),
      file_(services_.folder / "call-trace.jsonl"),
      due_(Base::changeDate(file_) ? std::optional(0.0) : std::nullopt),
      task_("traces", [this] { run(); }) {}

void CallTraceOutbox::add(const PlimCore::AgentCall& call) {
  add(call.at, [call](std::string id) { return CallTrace::of(call, std::move(id)); });
}

void CallTraceOutbox::add(const PlimCore::HumanTouch& touch) {
  const double at = services_.wall.since1970();
  add(at, [touch, at](std::string id) { return CallTrace::of(touch, at, std::move(id)); });
}

void CallTraceOutbox::add(double at, Made make) {
  Base::Monitor::Hold hold(monitor_);
  waiting_.push_back({at, std::move(make)});
  if (waiting_.size() == 1) writes_.post([this] { write(); });
}

std::string CallTraceOutbox::line(const Waiting& each) const {
  const auto ms = static_cast<uint64_t>(std::max(0.0, each.at) * 1000);
  CallTrace trace = each.make(CallTrace::uuid7(ms, Base::randomBytes(10)));
  const auto hidden = [this](const std::string& text) {
    return services_.filter.hide(text, PlimCore::TextSource::summary);
  };
  trace.distinct_id = hidden(trace.distinct_id);
  trace.properties = trace.properties.mappingStrings({}, hidden);
  return Base::toJSON(trace).encoded();
}

void CallTraceOutbox::write() {
  std::vector<Waiting> taken;
  {
    Base::Monitor::Hold hold(monitor_);
    taken.swap(waiting_);
  }
  const std::optional<TracerSettings> chosen = settings([](const std::string&) {});
  if (chosen && (!chosen->on || !Base::isSetUp(address(*chosen)))) return;
  try {
    std::string lines;
    for (const Waiting& each : taken) lines += (lines.empty() ? "" : "\n") + line(each);
    Base::Monitor::Hold hold(fileLock_);
    Base::appendLine(file_, lines);
  } catch (const std::exception& error) {
    return services_.line.log(std::string("call-trace.jsonl: not kept: ") + error.what());
  }
  Base::Monitor::Hold hold(monitor_);
  lines_ += taken.size();
  const double now = services_.clock.now();
  if (!due_) due_ = now + services_.policy.tracerFlushSeconds;
  if (!isHeldUp_ && lines_ >= static_cast<size_t>(services_.policy.tracerBatch)) due_ = now;
  hold.changed();
}

void CallTraceOutbox::run() {
  const PlimCore::Policy& policy = services_.policy;
  while (true) {
    {
      Base::Monitor::Hold hold(monitor_);
      // A moment that was put off can come nearer, so each change is looked at.
      while (!due_ || services_.clock.now() < *due_) {
        const std::optional<double> until = due_;
        auto isOther = [&]() HOLDING(monitor_) { return due_ != until; };
        const bool isChanged = until ? hold.wait(services_.clock, *until, isOther) : hold.wait(isOther);
        if (!isChanged && Base::currentStop().stop_requested()) return;
      }
      due_.reset();
      isHeldUp_ = false;
    }
    const std::optional<TracerSettings> chosen = settings(services_.line.log);
    const std::string url = chosen ? address(*chosen) : "";
    if (chosen && (!chosen->on || !Base::isSetUp(url))) continue;
    const Batch next = batch();
    if (next.lines == 0) continue;
    const std::optional<size_t> settled = chosen ? send(url, next) : std::nullopt;
    const std::optional<size_t> left = drop(settled.value_or(0));

    Base::Monitor::Hold hold(monitor_);
    if (left) lines_ = *left;
    if (!settled || !left) {
      due_ = services_.clock.now() + pauseAfterFailure * policy.tracerFlushSeconds;
      isHeldUp_ = true;
    } else if (lines_ >= static_cast<size_t>(policy.tracerBatch)) {
      due_ = services_.clock.now();
    }
  }
}

std::optional<size_t> CallTraceOutbox::send(const std::string& url, const Batch& batch) {
  const ReportLine& line = services_.line;
  const std::string& item = services_.policy.tracerKeyItem;
  std::optional<PlimCore::BearerKey> key;
  try {
    key = line.key(item);
  } catch (const std::exception& error) {
    line.log(fmt::format("tracer: key \"{}\" not read ({}); {} calls wait on this computer", item, error.what(),
                         batch.lines));
    return std::nullopt;
  }
  CallTrace::Reply reply;
  try {
    const auto answer = line.post({.url = url, .body = CallTrace::body(batch.traces), .seconds = uploadSeconds}, *key);
    reply = CallTrace::reply(answer.status, answer.body);
  } catch (const System::HTTPS::Error& error) {
    reply = {CallTrace::Reply::Later{error.what()}};
  }
  if (const auto* later = std::get_if<CallTrace::Reply::Later>(&reply.value)) {
    line.log(fmt::format("tracer: {} calls kept for later: {}", batch.lines, later->note));
    return std::nullopt;
  }
  if (const auto* refused = std::get_if<CallTrace::Reply::Refused>(&reply.value)) {
    line.log(fmt::format("tracer: {} calls refused and let go: {}", batch.lines, refused->note));
  }
  return batch.lines;
}

CallTraceOutbox::Batch CallTraceOutbox::batch() const {
  std::optional<std::string> text;
  {
    Base::Monitor::Hold hold(fileLock_);
    try {
      text = Base::readFile(file_);
    } catch (const Base::FileError&) {
      return {};
    }
  }
  Batch batch;
  for (std::string_view each : linesOf(text)) {
    if (batch.lines == mostInOne) break;
    batch.lines++;
    try {
      batch.traces.push_back(Base::fromJSON<CallTrace>(Base::JSON::parse(each)));
    } catch (const Base::JSONError&) {  // it goes with the others
    }
  }
  return batch;
}

std::optional<size_t> CallTraceOutbox::drop(size_t count) {
  Base::Monitor::Hold hold(fileLock_);
  try {
    const std::optional<std::string> text = Base::readFile(file_);
    std::vector<std::string_view> lines = linesOf(text);
    const size_t kept =
        std::min(lines.size() - std::min(count, lines.size()), static_cast<size_t>(services_.policy.tracerOutboxKept));
    if (kept == lines.size()) return kept;
    lines.erase(lines.begin(), lines.end() - static_cast<std::ptrdiff_t>(kept));
    Base::writeFile(file_, lines.empty() ? "" : Base::joined(lines, "\n") + "\n");
    return kept;
  } catch (const std::exception&) {
    services_.line.log("call-trace.jsonl: not trimmed");
    return std::nullopt;
  }
}

std::optional<TracerSettings> CallTraceOutbox::settings(const std::function<void(const std::string&)>& log) const {
  const Base::JSONFile<TracerSettings> file(services_.folder / "tracer.json");
  try {
    return file.read().value_or(TracerSettings());
  } catch (const std::exception& error) {
    log(std::string("tracer.json: ") + error.what() + "; calls wait on this computer");
    return std::nullopt;
  }
}

std::string CallTraceOutbox::address(const TracerSettings& settings) const {
  return settings.url.value_or(services_.policy.tracerURL) + "/v1/ingest.events";
}

}  // namespace plim_host
