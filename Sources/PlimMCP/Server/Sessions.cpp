#include "PlimMCP/Server/Sessions.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Texts/AgentText.h"
#include "System/Processes/Age.h"

namespace PlimMCP {
namespace {

// An id is the first one of its agent, with a number of its own in it where that is another session: "a1.name",
// "a1-b2.name".
constexpr char beforeName = '.', beforeOwn = '-';

size_t nameAt(const std::string& session) { return std::min(session.find(beforeName), session.size()); }

std::optional<std::string> nameIn(const std::string& session) {
  const size_t dot = nameAt(session);
  if (dot == session.size()) return std::nullopt;
  const std::optional<std::string> name = Base::fromBase64URL(std::string_view(session).substr(dot + 1));
  return PlimCore::AgentClient::cleaned(name, PlimCore::ToolPolicy::standard());
}

std::string firstOf(std::string session) {
  const size_t dot = nameAt(session), own = session.rfind(beforeOwn, dot);
  return own == session.npos ? session : session.erase(own, dot - own);
}

std::string another(std::string session, const std::string& own) {
  return session.insert(nameAt(session), beforeOwn + own);
}

std::string shared(const Caller& caller, const std::string& session) {
  return caller.credential + "\n" + caller.conversation.value_or("") + "\n" + session.substr(nameAt(session));
}

bool isGone(pid_t process) { return process != 0 && System::hasEnded(process); }

}  // namespace

bool Sessions::Agent::rests() const { return underWay == 0 && (hasEnded || calls == 1 || isGone(process)); }

/// Who is forgotten goes on as after a new start of the host.
void Sessions::forgetOld() {
  constexpr size_t most = 10'000;
  if (std::max({agents_.size(), last_.size(), processes_.size(), new_.size()}) < most) return;
  std::erase_if(agents_, [](const auto& each) { return each.second.underWay == 0; });
  std::erase_if(processes_, [](const auto& each) { return std::ranges::all_of(each.second, isGone); });
  last_.clear();
  new_.clear();
}

std::string Sessions::begin(const Caller& caller, const std::optional<std::string>& name) {
  const std::string own = Base::hex(Base::randomBytes(16));
  const std::string id = name ? own + beforeName + Base::base64URL(*name) : own;
  Base::Monitor::Hold hold(monitor_);
  forgetOld();
  if (name) {
    const auto [known, isNew] = names_.try_emplace(caller.credential, name);
    if (!isNew && known->second != name) known->second.reset();
  }
  const auto last = last_.find(shared(caller, id));
  if (last == last_.end() || !agents_[last->second].rests()) return id;
  return *new_.insert(another(last->second, own)).first;
}

void Sessions::end(const Caller& caller) {
  if (!caller.session) return;
  Base::Monitor::Hold hold(monitor_);
  for (const std::string& each : {firstOf(*caller.session), another(*caller.session, "")}) {
    const auto agent = agents_.find(each);
    if (agent != agents_.end() && agent->second.session == *caller.session) agent->second.hasEnded = true;
  }
  new_.erase(*caller.session);
}

std::optional<std::string> Sessions::nameOf(const Caller& caller) const {
  if (caller.session) return nameIn(*caller.session);
  Base::Monitor::Hold hold(monitor_);
  const auto known = names_.find(caller.credential);
  return known == names_.end() ? std::nullopt : known->second;
}

/// The agent that a process without a session is.
std::optional<std::string> Sessions::agentIn(const Caller& caller) {
  if (caller.process == 0 || !caller.client) return std::nullopt;
  const std::string name = beforeName + *caller.client;
  Base::Monitor::Hold hold(monitor_);
  forgetOld();
  std::vector<pid_t>& all = processes_[shared(caller, name)];
  auto its = std::ranges::find(all, caller.process);
  if (its == all.end()) its = std::ranges::find_if(all, isGone);
  if (its == all.end()) its = all.insert(its, caller.process);
  *its = caller.process;
  return its == all.begin() ? std::nullopt : std::optional(fmt::format("{}{}", its - all.begin(), name));
}

Sessions::Calling::Calling(Sessions& sessions, const Caller& caller) : sessions_(sessions) {
  if (!caller.session) {
    agent_ = sessions.agentIn(caller);
    return;
  }
  const std::string& session = *caller.session;
  Base::Monitor::Hold hold(sessions.monitor_);
  sessions.forgetOld();
  const bool isNew = sessions.new_.erase(session) > 0;
  agent_ = firstOf(session);
  Agent* agent = &sessions.agents_.try_emplace(*agent_, Agent{session}).first->second;
  if (agent->session != session && isNew && agent->rests()) *agent = {session};
  if (agent->session != session) {  // somebody else goes on as that one
    agent_ = another(session, "");
    agent = &sessions.agents_.try_emplace(*agent_, Agent{session, isNew ? 0 : 1}).first->second;
  }
  agent->calls++;
  agent->process = caller.process;
  agent->underWay++;
  sessions.last_[shared(caller, session)] = *agent_;
}

Sessions::Calling::~Calling() {
  if (!agent_) return;
  Base::Monitor::Hold hold(sessions_.monitor_);
  const auto agent = sessions_.agents_.find(*agent_);
  if (agent != sessions_.agents_.end()) agent->second.underWay--;
}

}  // namespace PlimMCP
