#include "PlimMCP/Server/ClientNames.h"

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Texts/AgentText.h"

namespace PlimMCP {
namespace {

constexpr char beforeName = '.';

std::optional<std::string> nameIn(std::string_view session) {
  const size_t dot = session.find(beforeName);
  if (dot == session.npos) return std::nullopt;
  const std::optional<std::string> name = Base::fromBase64URL(session.substr(dot + 1));
  return PlimCore::AgentClient::cleaned(name, PlimCore::ToolPolicy::standard());
}

}  // namespace

std::string ClientNames::begin(const Caller& caller, const std::optional<std::string>& name) {
  const std::string id = Base::hex(Base::randomBytes(16));
  if (!name) return id;
  {
    Base::Monitor::Hold hold(monitor_);
    const auto [known, isNew] = names_.try_emplace(caller.credential, name);
    if (!isNew && known->second != name) known->second.reset();
  }
  return id + beforeName + Base::base64URL(*name);
}

std::optional<std::string> ClientNames::of(const Caller& caller) const {
  if (caller.session) return nameIn(*caller.session);
  Base::Monitor::Hold hold(monitor_);
  const auto known = names_.find(caller.credential);
  return known == names_.end() ? std::nullopt : known->second;
}

}  // namespace PlimMCP
